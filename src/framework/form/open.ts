import { Cell } from '@/core/cell';
import { changes } from '@/core/changes';
import { hasKey, keyOf } from '@/core/keys';
import { isRegistered } from '@/core/registry';
import { translate } from '@/core/translate';
import { type Outcome, reasonOf, textsOf, type WsReply } from '@/core/webservice';
import type { Io } from '@/framework/io';
import { bodyOf } from './body';
import { duringSave, firstStop, ioOf, mayLeave, refusal, showStop } from './formRoad';
import { FormModel } from './model';
import type { Page } from './template';
import type { Api, FormDef, Maybe, Opening, Values, Write } from './types';

/** What a list, the menu or another form hands over. */
export interface FormOpenProps {
  mod?: 'New' | 'Modify' | 'View' | 'Copy' | 'Unknown';
  /** The row that was pressed; its `_key` names the record. */
  data?: Values;
  parameters?: Values;
  title?: string;
  isDataCopy?: boolean;
  isAuthView?: boolean;
  isAuthListTabChange?: boolean;
  [more: string]: any;
}

/** What the opener gets after a success. */
export interface Saved {
  key: unknown;
  values: Values;
  /** What was sent. */
  body: Values;
  msg?: string;
}

export type Stage =
  { at: 'loading' } | { at: 'failed'; reasons: readonly string[] } | { at: 'ready'; form: FormModel };

const methodsOf = ({ api }: FormDef): Api =>
  typeof api === 'string' ? { get: `${api}_getir`, add: `${api}_ekle`, change: `${api}_guncelle` } : api;

const NO_SCREEN = 'Ekran açılamadı. Bağlantınızı kontrol edip tekrar deneyin.';
const NO_RECORD = 'Kayıt okunamadı. Boş bir form kaydedilemeyeceği için tekrar deneyin.';
const NO_ANSWER =
  'Sunucudan yanıt alınamadı, kaydın yapıldığı kesin değil. Girdiğiniz bilgiler duruyor; tekrar kaydetmeden önce listeyi kontrol edin.';
const NOT_SENT =
  'Bağlantı yok, kayıt gönderilmedi. Girdiğiniz bilgiler duruyor; bağlantı gelince tekrar kaydedin.';

const TWICE =
  'Önceki denemeye yanıt gelmedi, kayıt yapılmış olabilir. Tekrar gönderilirse aynı kayıt iki kez oluşabilir.';
const AGAIN = 'Tekrar Gönder';

/** An answer that needed no server: for forms whose opener does the rest, or whose record is at hand. */
export const done = (result?: unknown): Outcome => ({ state: 'done', reply: { code: 200, result } });

/** One opened form on its whole way: template and record, one save at a time, and out. */
export class OpenForm {
  readonly stage = new Cell<Stage>({ at: 'loading' });
  readonly saving = new Cell(false);
  /** Why the last save didn't succeed; stays in view until the next try. */
  readonly problem = new Cell<string>('');
  /** The page to show: the user's choice, or the one that something is missing on. */
  readonly page = new Cell<string | undefined>(undefined);
  /** The last save may have gone through unheard: the list that tells, where there is one. */
  readonly doubt = new Cell<string | undefined>(undefined);
  /** The record is only looked at, by somebody who may change it. */
  readonly changeable = new Cell(false);
  private asking = false;
  /** It is on its way out: a last touch of "Kaydet" must not store it again. */
  private stored = false;
  /** A new record was sent and no answer came: sending it again could store it twice. */
  private perhapsAdded = false;
  /** The problem was found here, not by the server: a change can have solved it. */
  private stopped = false;
  private mode: FormModel['mode'];
  private copy: boolean;
  private row: Values;

  constructor(
    readonly def: FormDef,
    readonly props: FormOpenProps,
    private readonly io: Io,
    /** `stays`: the opener is answered, and something is still to be asked here. */
    private readonly close: (answer?: Saved, stays?: boolean) => void,
  ) {
    const { isDataCopy = false } = props;
    const mod = def.viewOnly ? 'View' : (props.mod ?? 'New');
    this.copy = mod === 'Copy' || (isDataCopy && mod === 'Modify');
    this.mode = this.copy ? 'Modify' : mod === 'New' || mod === 'Modify' ? mod : 'View';
    this.row = props.data ?? {};
  }

  get title(): string {
    return this.props.title ?? this.def.title;
  }

  private get screen(): string {
    const { template, variants, code } = this.def;
    const { templateType } = this.props;
    if (variants?.includes(templateType)) return templateType;
    return isServers(template) ? template[0] : code;
  }

  private get opening(): Opening {
    const opener = this.props.parameters ?? {};
    const key = this.def.key ? this.def.key(this.row, opener) : this.row._key;
    return { key: keyOf(key), row: this.row, opener, copy: this.copy };
  }

  private async readPages(): Promise<Outcome> {
    const { template } = this.def;
    if (isServers(template)) {
      const args = { screen_name: this.screen, screen_type: template[1], params: {} };
      return this.io.call('sis_dinamik_ekran_getir', args);
    }
    if (typeof template !== 'function') return done(template);
    const made = await template(this.opening, this.io);
    return made && 'state' in made ? made : done(made);
  }

  get form(): FormModel | undefined {
    const stage = this.stage.get();
    return stage.at === 'ready' ? stage.form : undefined;
  }

  async load(): Promise<void> {
    this.stage.set({ at: 'loading' });
    const { io } = this;
    if (this.props.isAuthView === false && this.mode === 'Modify') {
      const text = `${translate._('Yetki ya da yetkileriniz yok, ')}${translate._(this.title)}`;
      await io.ask('Yetki Hatası', text, ['Tamam'], 'Information');
      return this.close();
    }
    const [template, record] = await Promise.all([
      this.readPages(),
      this.mode === 'New' ? undefined : this.readRecord(),
    ]);
    const failed = [template, record].find(outcome => outcome && !hasResult(outcome));
    if (failed || template.state !== 'done') {
      const reason = reasonOf(failed ?? template, failed === record ? NO_RECORD : NO_SCREEN);
      return this.stage.set({ at: 'failed', reasons: [reason] });
    }
    const read = record?.state === 'done' ? (record.reply.result as Values) : {};
    await this.show(template.reply.result as Page[], read);
  }

  private readRecord(): Promise<Outcome> {
    const { get } = methodsOf(this.def);
    if (!get) return Promise.resolve(done(this.row));
    return typeof get === 'string'
      ? this.io.call(get, { key: this.opening.key })
      : get(this.opening, this.io.call);
  }

  private write(form: FormModel, body: Values): Promise<Outcome> {
    const { add, change = add, copy = add } = methodsOf(this.def);
    const way: Write = form.copy ? copy : form.isNew ? add : change;
    return typeof way === 'string' ? this.io.call(way, { kart: body }) : way(body, form, this.io.call);
  }

  private async show(pages: Page[], read: Values): Promise<void> {
    const { def, io, copy, mode } = this;
    const fitted = def.fit ? await def.fit(read, io) : read;
    const emptied = copy ? Object.fromEntries((def.clears ?? []).map(name => [name, undefined])) : {};
    const form = new FormModel(
      def,
      {
        mode,
        copy,
        record: { ...fitted, ...emptied },
        row: this.row,
        opener: this.props.parameters ?? {},
        screen: this.screen,
        linesLocked: this.props.isAuthListTabChange === false,
        pages,
      },
      io.session(),
      model => ioOf(io, model),
    );
    const lock =
      mode === 'Modify' && def.locks?.find(([when, , , copies]) => (!copy || copies) && when(form));
    if (lock) form.lookOnly();
    form.wish.watch(() => this.follow(form));
    form.revision.watch(() => {
      if (this.stopped && !form.missing().length) this.problem.set('');
    });
    this.changeable.set(mode === 'View' && !def.viewOnly && this.props.isAuthChange === true);
    this.stage.set({ at: 'ready', form });
    if (lock) void io.ask(lock[1], lock[2], ['Tamam'], 'Warning');
    await form.begin();
  }

  /** Reads the record again, to be changed: what keeps one from that counts here too. */
  edit(): Promise<void> {
    this.mode = 'Modify';
    return this.load();
  }

  private follow(form: FormModel): void {
    const wish = form.wish.get();
    if (wish?.close) this.close();
    else if (wish?.load) {
      this.row = wish.load;
      if (this.mode === 'New') this.mode = 'Modify';
      void this.load();
    }
  }

  /** One save at a time, until the server has answered. Only its yes closes the form and forgets the input. */
  async save(pressed?: string): Promise<void> {
    const { form, io, def } = this;
    if (!form || this.stored || this.saving.get() || this.asking || form.viewOnly.get()) return;
    this.doubt.set(undefined);
    await duringSave(io, this, async () => {
      let stop = refusal(form);
      if (!stop) {
        if (!(await this.confirmed())) return;
        stop = await firstStop(form, def, ioOf(io, form));
      }
      this.stopped = !!stop;
      if (stop) return showStop(io, this, stop);
      const adds = form.isNew || form.copy;
      if (this.perhapsAdded && (await io.ask('Uyarı!', TWICE, [AGAIN, 'Vazgeç'], 'Warning')) !== AGAIN) {
        // The way to the list stays.
        this.problem.set(translate._(NO_ANSWER));
        this.doubt.set(this.list);
        return;
      }
      const body = bodyOf(form);
      const outcome = await this.write(form, body);
      if (outcome.state === 'done') return await this.finish(form, body, outcome.reply, pressed);
      if (outcome.state === 'refused') return this.problem.set(outcome.reasons.join('\n'));
      this.problem.set(translate._(outcome.unsent ? NOT_SENT : NO_ANSWER));
      if (outcome.unsent) return;
      // It may be stored: the lists show what is true.
      this.perhapsAdded ||= adds;
      changes.note();
      this.doubt.set(this.list);
    });
  }

  private async confirmed(): Promise<boolean> {
    const { alertApproveParams: given } = this.props.alertParams ?? {};
    const { question: own } = this.def;
    const question = typeof own === 'function' ? own(this.form!) : own;
    if (question === false || given?.shouldPopUp === false) return true;
    const [title = 'Kaydet', text = 'Kaydetme işlemini onaylıyor musunuz?'] = question ?? [
      given?.title,
      given?.subject,
    ];
    return (await this.io.ask(title, text, ['Tamam', 'Vazgeç'])) === 'Tamam';
  }

  private get list(): string | undefined {
    const { list = this.def.code.replace(/1$/, '0'), code } = this.def;
    const name = typeof list === 'function' ? list(this.form!) : list;
    return name !== code && isRegistered(name) ? name : undefined;
  }

  /** The list above the form, which keeps what was typed. */
  check(): void {
    const screen = this.doubt.get();
    const props = this.form && this.def.listProps?.(this.form);
    if (screen) void this.io.open(screen, { screenName: screen, ...props });
  }

  private async finish(form: FormModel, body: Values, reply: WsReply, pressed?: string): Promise<void> {
    changes.note();
    const warnings = textsOf(reply.warnings);
    if (warnings.length) this.io.say(warnings, 'Warning');
    if (reply.msg) this.io.say(reply.msg, 'Success');
    const key = reply.key ?? keyOf(reply.result) ?? form.key;
    const saved: Saved = { key: hasKey(key) ? key : undefined, values: form.v, body, msg: reply.msg };
    if (this.props.parameters?.isCallbackActive) this.close(saved, true);
    let next: Maybe<'next'>;
    try {
      next = await this.def.after?.(reply, form, ioOf(this.io, form), pressed);
    } finally {
      // The record is stored: whatever happened since, the form must not offer to store it again.
      if (next !== 'next') {
        this.stored = true;
        this.close(saved);
      }
    }
    if (next !== 'next') return;
    this.perhapsAdded = false;
    this.mode = 'New';
    this.copy = false;
    await this.load();
  }

  /** Back key, back button and close button are one request. */
  async leave(): Promise<void> {
    if (this.asking || this.saving.get()) return;
    this.asking = true;
    const free =
      this.def.leave === 'free' || this.props.alertParams?.alertCancelParams?.shouldPopUp === false;
    const leaves = await mayLeave(this.io, this.form, free);
    this.asking = false;
    if (leaves) this.close();
  }
}

const isServers = (template: FormDef['template']): template is [string, string] =>
  Array.isArray(template) && typeof template[0] === 'string';

const hasResult = (outcome: Outcome): boolean =>
  outcome.state === 'done' && typeof outcome.reply.result === 'object' && outcome.reply.result !== null;
