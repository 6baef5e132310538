import { Cell } from '@/core/cell';
import { changes } from '@/core/changes';
import { data } from '@/core/data';
import { today } from '@/core/days';
import { infoPanel } from '@/core/info';
import { toJson } from '@/core/json';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { followDay, isDayOver } from '@/core/newDay';
import type { Begun } from '@/core/period';
import { isRegistered } from '@/core/registry';
import { translate } from '@/core/translate';
import { type Outcome, reasonOf, resultOf, textsOf, UNREADABLE, type WsReply } from '@/core/webservice';
import { type Io, inPeriod } from '@/framework/io';
import { nextNumber } from '@/ui/lookup/NuvKeyEdit';
import { deliver, type Fate, newsOf, type Traces, whyNot } from '../delivery/deliver';
import { Draft, type State } from '../kept/draft';
import { leaveBehind, offerKept, sayUnsure, tellRoom } from '../kept/offer';
import { APPROVE, Consent } from '../question/consent';
import { type Fact, factsBy, linesOf } from '../question/rules';
import { bodyOf } from './body';
import { askWhoseCounts, isItThere, nameOf, tellTwins } from './doubts';
import { duringSave, firstStop, ioOf, mayLeave, refusal, showStop } from './formSteps';
import { bringBack, goOn, type KeptForm, stateOf } from './kept';
import { FormModel } from './model';
import { factsOf } from './said';
import { doubles, findSent, isAsSent, type SentForm, sentOf, sinceThen, stemOf } from './sent';
import { type Page, seriesOf, valueName } from './template';
import type { Api, FormDef, Maybe, Opening, Values, Write } from './types';
import { Waits } from './waits';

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
  /**
   * Called with the key of a record that an earlier visit has stored without getting the answer: its opener may have
   * something left to do for it. This form stays open.
   */
  onFound?: (key: unknown) => void;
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

/**
 * Shows a form, or what keeps one from it: nobody waits for an answer that can't be fitted into one. What was typed before
 * is `released`, to be offered at the next try.
 */
export async function shown(stage: Cell<Stage>, load: Promise<void>, released: () => void): Promise<void> {
  try {
    await load;
  } catch (error) {
    infoPanel.note(`${UNREADABLE} ${error}`);
    if (stage.get().at !== 'loading') return;
    released();
    stage.set({ at: 'failed', reasons: [translate._(UNREADABLE)] });
  }
}

const methodsOf = ({ api }: FormDef): Api =>
  typeof api === 'string' ? { get: `${api}_getir`, add: `${api}_ekle`, change: `${api}_guncelle` } : api;

const NO_SCREEN = 'Ekran açılamadı. Bağlantınızı kontrol edip tekrar deneyin.';
const NO_RECORD = 'Kayıt okunamadı. Boş bir form kaydedilemeyeceği için tekrar deneyin.';
export const OLD =
  'Kaydın son durumu okunamadı, hiçbir şey gönderilmedi. Girdikleriniz duruyor; tekrar kaydedin.';
const LET_GO = 'Değişikliğiniz kaydedilmedi, sunucudaki kaldı.';
export const AFTER = 'Kaydedildi, ancak sonrası tamamlanamadı:';
const FOUND = 'Yanıt gelmemişti, ama kayıt yapılmış:';
const CLOSED =
  'Önceki denemeniz kaydedilmiş, ama artık değiştirilemiyor: son değişiklikleriniz içinde değil.';
export const SINCE = 'Önceki denemeniz kaydedilmiş; son değişiklikleriniz şimdi ona ekleniyor.';

/** An answer that needed no server: for forms whose opener does the rest, or whose record is at hand. */
export const done = (result?: unknown): Outcome => ({ state: 'done', reply: { code: 200, result } });

/**
 * Saves whose answer is still to come although the user has stopped waiting, by the kind of their draft. They may
 * still be stored: until they have ended, looking for the record on the server proves nothing, even if the form was
 * left and opened again.
 */
const underWay = new Map<string, Promise<unknown>>();

/** One opened form on its whole way: template and record, one save at a time, and out. */
export class OpenForm {
  readonly stage = new Cell<Stage>({ at: 'loading' });
  readonly saving = new Cell(false);
  /** Why the last save didn't succeed; stays in view until the next try. */
  readonly problem = new Cell<string>('');
  /** The page to show: the user's choice, or the one that something is missing on. */
  readonly page = new Cell<string | undefined>(undefined);
  /** What was sent to be saved, as long as we don't know whether it is stored. Until then its copy stays. */
  readonly sent = new Cell<SentForm | undefined>(undefined);
  /** The record is only looked at, by somebody who may change it. */
  readonly changeable = new Cell(false);
  readonly waits = new Waits();
  private io: Io;
  /** Counts the loads: only the latest one may show its form. */
  private loads = 0;
  private isReading = false;
  /** What is to be added to the record as soon as it is there. */
  private since?: (stored: Values) => State<KeptForm>;
  private asking = false;
  /** The record is stored and the form is about to close: another tap on "Kaydet" must not store it again. */
  isClosed = false;
  private draft?: Draft<KeptForm>;
  /** The books that it belongs to, and the day on which something was first entered in a new one. */
  private place: Begun;
  /** As the server or the definition gave them. */
  private pages: Page[] = [];
  private mode: FormModel['mode'];
  private copy: boolean;
  private row: Values;

  constructor(
    readonly def: FormDef,
    readonly props: FormOpenProps,
    private outside: Io,
    /** `stays`: the opener is answered, and something is still to be asked here. */
    private readonly close: (answer?: Saved, stays?: boolean) => void,
  ) {
    this.io = this.waits.on(outside);
    this.place = { period: props.donem_kodu ?? Number(data.donem_kodu) };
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

  /** After a failure, or when an answer is overdue. */
  again = (): void => {
    if (this.isReading || this.stage.get().at === 'failed') return void this.load(this.since);
    // The form has come, and only what an earlier visit has left is still looked for.
    this.waits.stop();
    this.waits.goOn();
  };

  load(since?: typeof this.since): Promise<void> {
    return shown(this.stage, this.read(since), () => {
      // What is to be added to the record is still in hand.
      if (since) return;
      this.draft?.release();
      this.draft = undefined;
    });
  }

  private async read(since?: typeof this.since): Promise<void> {
    const mine = ++this.loads;
    this.since = since;
    this.stage.set({ at: 'loading' });
    if (!since) void this.draft?.forget();
    const { io } = this;
    if (this.props.isAuthView === false && this.mode === 'Modify') {
      const text = `${translate._('Yetki ya da yetkileriniz yok, ')}${translate._(this.title)}`;
      await io.ask('Yetki Hatası', text, ['Tamam'], 'Information');
      return this.close();
    }
    this.isReading = true;
    const [template, record] = await Promise.all([
      this.readPages(),
      this.mode === 'New' ? undefined : this.readRecord(),
    ]);
    if (mine !== this.loads) return;
    this.isReading = false;
    const failed = [template, record].find(outcome => outcome && !hasResult(outcome));
    if (failed || template.state !== 'done') {
      const reason = reasonOf(failed ?? template, failed === record ? NO_RECORD : NO_SCREEN);
      return this.stage.set({ at: 'failed', reasons: [reason] });
    }
    let twins: Values[] = [];
    const left = since
      ? undefined
      : this.isKept
        ? await offerKept<KeptForm>(io, this.kind, {
            period: Number(this.place.period),
            isHere: head => this.isHere(head),
            isOnce: this.def.isOnce,
            // Whoever is at the next customer doesn't wait for the answer that the one before is still owed.
            find: async (sent, head) =>
              this.isHere(head) || !underWay.has(head.purpose!)
                ? this.find(sent, this.opening, false, inPeriod(io, head.period).call)
                : undefined,
            tell: this.tellFound,
            twins: made => {
              twins = made;
            },
          })
        : undefined;
    if (left === 'left') return this.close();
    const { draft } = this;
    this.keepIn(left?.draft);
    this.sent.set(left?.head.sent);
    this.place.begun = left?.head.begun;
    if (left?.head.sent) this.workIn(left.head.period);
    this.pages = template.reply.result as Page[];
    const stored = resultOf(record) ?? {};
    await this.show(stored, since?.(stored) ?? left);
    if (twins.length) void this.showTwins(this.form!, twins);
    if (!since) return;
    // Until the changes are kept with the record that they belong to, the copy stays with which they were begun.
    this.keep();
    await this.draft?.settled();
    await draft?.forget();
  }

  /** What may be stored in other books is looked for there, and goes on there. */
  private workIn(period: number | undefined): void {
    if (period === this.place.period) return;
    this.place.period = period;
    this.outside = inPeriod(this.outside, period);
    this.io = this.waits.on(this.outside);
  }

  private async readRecord(get = methodsOf(this.def).get): Promise<Outcome> {
    if (!get) return done(this.row);
    const outcome = await (typeof get === 'string'
      ? this.io.call(get, { key: this.opening.key })
      : get(this.opening, this.io.call));
    // Somebody may have deleted it: the list below reads its rows again.
    if (outcome.state === 'refused') changes.note();
    return outcome;
  }

  private write(form: FormModel, body: Values): Promise<Outcome> {
    const { add, change = add, copy = add } = methodsOf(this.def);
    const way: Write = form.copy ? copy : form.isNew ? add : change;
    if (this.waits.isStopped) return Promise.resolve({ state: 'unknown', unsent: true });
    const { call } = this.outside;
    const answer = typeof way === 'string' ? call(way, { kart: body }) : way(body, form, call);
    const { purpose } = this;
    const end = () => underWay.get(purpose) === answer && underWay.delete(purpose);
    underWay.set(purpose, answer);
    answer.then(end, end);
    return this.waits.until(answer, { state: 'unknown' });
  }

  /** Looks for what was sent, after the call that sent it has ended. */
  private async find(
    sent: SentForm,
    opening: Opening,
    isStored?: boolean,
    call = this.io.call,
  ): Promise<Traces | undefined> {
    const ended = Promise.allSettled([underWay.get(this.purpose)]).then(() => {});
    await this.waits.until(ended, undefined);
    return findSent(call, this.def.api, opening, sent, isStored);
  }

  // ---- the copy on the device ----------------------------------------------------------------------

  /** Reports and the like are asked for anew. */
  private get isKept(): boolean {
    return this.mode !== 'View' && this.def.leave !== 'free';
  }

  /**
   * Copies of new records stand together: what was sent for one customer is looked for at the next one, too. What only its own
   * opener can look for stands alone.
   */
  private get kind(): string {
    const { find } = methodsOf(this.def);
    return find || hasKey(this.opening.key) ? this.purpose : toJson([this.def.code, this.screen]);
  }

  /** The copy belongs to the same record, or to a new one for the same purpose. */
  private get purpose(): string {
    const { key, opener, copy } = this.opening;
    const purpose = Object.entries(opener).map(([name, value]) => [name, keyText(keyOf(value))] as const);
    // Dates are left out: the copy shall be found again on the next day.
    const lasting = purpose.filter(([, text]) => text && !/^\d{4}-\d\d-\d\d/.test(text));
    const record = hasKey(key) ? [keyText(key), copy] : lasting.sort();
    return toJson([this.def.code, this.screen, record]);
  }

  private isHere = ({ purpose }: KeptForm): boolean => purpose === this.purpose;

  private keepIn(draft = this.isKept ? Draft.start<KeptForm>(this.kind) : undefined): void {
    this.draft = draft;
    if (draft) draft.onState = isKept => tellRoom(this.io, isKept);
  }

  private keep = (): void => {
    const { form } = this;
    if (!form) return;
    if (form.isNew && form.isTouched) this.place.begun ??= today();
    this.draft?.keep(() => {
      const sent = this.sent.get();
      if (!sent && !form.isTouched) return undefined;
      const { head, list } = stateOf(form, sent);
      const { place, purpose } = this;
      return { head: { ...head, ...place, purpose, isAhead: !!sent && !isAsSent(form, sent) }, list };
    });
  };

  /**
   * Whether the copy on the device stays when the form is left: the record may be stored, or the copy was still being
   * brought back.
   */
  private get staysKept(): boolean {
    return !!this.sent.get() || !this.form;
  }

  private tellFound = async (found: Values, head: KeptForm): Promise<void> => {
    const text = [translate._(FOUND), head.about, this.def.left?.(head.typed.values)]
      .filter(Boolean)
      .join('\n');
    await this.io.ask('Kaydet', text, ['Tamam'], 'Success');
    if (this.isHere(head)) this.props.onFound?.(found._key);
  };

  /** Called when the form's screen is gone: all screens were closed at once, or this one broke. */
  vanish(componentId: string): void {
    // Answers that come after the form was closed are ignored: there is no screen to ask the user.
    if (!navigation.isOpen(componentId)) {
      this.loads++;
      // What an earlier visit has left is free again for the next one, which else would find nothing.
      if (!this.form) this.waits.leave();
    }
    if (this.draft) leaveBehind(this.draft, componentId, this.staysKept);
  }

  private async show(read: Values, left?: State<KeptForm>): Promise<void> {
    const { def, io, copy, mode, pages } = this;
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
    const lock = mode === 'Modify' && this.lockOf(form);
    if (lock) form.lookOnly();
    form.wish.watch(() => void this.follow(form));
    this.changeable.set(mode === 'View' && !def.viewOnly && this.props.isAuthChange === true);
    // First the form does what it does for every new record, then the user's own values are put back over that.
    const goesOn = left && !lock;
    if (goesOn) {
      await form.begin();
      await bringBack(form, left);
    }
    form.revision.watch(this.keep);
    form.edited.watch(this.keep);
    if (def.leave === 'asks' && form.isNew) form.touch();
    this.stage.set({ at: 'ready', form });
    if (goesOn) void goOn(io, form, left, this.page);
    if (lock) void io.ask(lock[1], lock[2], ['Tamam'], 'Warning');
    if (goesOn) return;
    form.leaveSourceDay();
    await form.begin();
  }

  /** A new day has begun. A new record is of that day if nothing was entered in it before. */
  newDay = async (): Promise<void> => {
    const { form, place } = this;
    const isOlder = () => !form?.isNew || (form.isTouched && place.begun !== today());
    if (isOlder()) return;
    const pages = resultOf(await this.readPages()) as Page[] | undefined;
    if (form !== this.form || isOlder()) return;
    const given = (pages ?? []).flatMap(({ alanlar }) =>
      alanlar.map(field => [valueName(field.fieldname), field.default]),
    );
    form!.newDay(Object.fromEntries(given));
  };

  /** What has gone out is looked for as it was, so its time stands still. */
  tick = (): void => {
    if (this.def.ticks && this.form?.isNew && !this.sent.get()) this.form.beginAnew();
  };

  private lockOf = (form: FormModel) =>
    this.def.locks?.find(([when, , , copies]) => (!this.copy || copies) && when(form));

  /** Reads the record again, to be changed: what keeps one from that counts here too. */
  edit(): Promise<void> {
    this.mode = 'Modify';
    return this.load();
  }

  private async follow(form: FormModel): Promise<void> {
    const { close, load, stay } = form.wish.get()!;
    if (close) return this.close();
    await this.saving.until(isSaving => !isSaving);
    // Once it is stored, the next one has taken its place.
    const back = form === this.form && (await stay?.());
    if (back) for (const [name, value] of Object.entries(back)) form.receive(name, value);
    else {
      this.row = load!;
      if (this.mode === 'New') this.mode = 'Modify';
      await this.load();
    }
  }

  /** One save at a time, until the server has answered. Only its yes closes the form and forgets the input. */
  async save(pressed?: string): Promise<void> {
    const { form, io, def } = this;
    if (!form || this.isClosed || this.saving.get() || this.asking || form.viewOnly.get()) return;
    this.consent.given = undefined;
    await duringSave(io, this, async () => {
      // Opened yesterday and filled in before anybody has told it of the new day.
      if (isDayOver()) await followDay().then(this.newDay);
      this.tick();
      // After a save without an answer we first look whether the record is stored. The checks come later: they would
      // find the stored record and refuse this one as a duplicate.
      const isChecked = !this.sent.get();
      const stop = isChecked ? await firstStop(form, def, ioOf(io, form)) : refusal(form);
      if (stop) showStop(io, this, stop);
      else if (!isChecked || (await this.confirmed(form))) await this.store(form, isChecked, pressed);
    });
  }

  /** `drawn`: it goes for the second time, with this new number. */
  private async store(form: FormModel, isChecked: boolean, pressed?: string, drawn?: string): Promise<void> {
    const fate = await this.deliver(form, isChecked);
    if (fate.state === 'stored') {
      const { reply, unheard, earlier, refused } = fate;
      const isChanged = earlier && !isAsSent(form, this.sent.get()!);
      // Without a call that changes it, what has just been added would be added once more.
      const mayChange = !form.isNew || !!methodsOf(this.def).change;
      if (isChanged && mayChange) return this.addTo(form, reply.result, pressed);
      const name = unheard && nameOf(form, unheard);
      if (isChanged) await this.io.ask('Uyarı!', `${translate._(CLOSED)}\n${name}`, ['Tamam'], 'Warning');
      const told = unheard && `${translate._(FOUND)} ${name}`;
      return this.finish(form, { ...reply, refused, msg: told ?? reply.msg }, pressed, drawn);
    }
    // Nothing was sent, and the user has been told why.
    if (fate.state === 'stopped') return;
    // It may be stored, or was refused for what a colleague has done: lists read their rows again.
    if (fate.state !== 'unsent') changes.note();
    const isRefused = fate.state === 'refused' && form.key === undefined;
    const number = (isRefused && (await this.drawAnew(form))) || drawn;
    // Only once: the refusal may have another reason, and some servers give a new number to every call. A copy may have had the
    // number of its source, which its user has to hear of first.
    if (number && !drawn && form.isNew && !this.sent.get()) return this.store(form, true, pressed, number);
    this.problem.set([whyNot(fate), number].filter(Boolean).join(' '));
  }

  /**
   * The number that was drawn when the form opened may be what is refused, because a colleague has used it since. One that the
   * user has typed stays. Answers what there is to say of a new one.
   */
  private async drawAnew(form: FormModel): Promise<string> {
    const news: string[] = [];
    const drawn = form.shownFields.filter(
      ({ widgettype, fieldname }) =>
        widgettype === 'keyedit' && form.v[valueName(fieldname)] && !form.typed(valueName(fieldname)),
    );
    for (const field of drawn) {
      const number = await nextNumber(seriesOf(field), field.oneki, this.io.call);
      if (!number || number === form.v[valueName(field.fieldname)]) continue;
      form.receive(field.fieldname, number);
      news.push(`${translate._('Yeni numara')}: ${number}`);
    }
    return news.join(' ');
  }

  private body: Values = {};

  private deliver(form: FormModel, isChecked: boolean): Promise<Fate> {
    const { io, def } = this;
    const isNew = form.key === undefined;
    return deliver<SentForm>({
      before: this.sent.get(),
      now: async () => {
        // Before others' changes are looked for: more of them can come while this asks.
        if ((await def.lastLook?.(form, ioOf(io, form))) === false) return undefined;
        for (let isDue = !isChecked; ; isDue = false) {
          const news = isNew ? 'none' : await this.catchUp(form);
          if (!news) return undefined;
          if (!isDue && news === 'none') break;
          // A colleague's changes can alter prices and what may be stored, so the checks run again. While they ask
          // the user something, more can change: hence the loop.
          const stop = await firstStop(form, def, ioOf(io, form));
          if (stop) {
            showStop(io, this, stop);
            return undefined;
          }
          // The total may differ from the one that the user has agreed to.
          if (!(await this.confirmed(form))) return undefined;
        }
        this.body = bodyOf(form);
        return sentOf(form, this.body);
      },
      mark: async sent => {
        this.sent.set(sent);
        this.keep();
        await this.draft?.settled();
      },
      send: () => this.write(form, this.body),
      find: (sent, isStored) => this.find(sent, { ...this.opening, key: form.key }, isStored),
      list: `${stemOf(def.api)}_listele`,
      ask: like => isItThere(io, like, record => nameOf(form, record)),
      doubles,
      twins: made => void this.showTwins(form, made),
    });
  }

  /**
   * Reads the stored record again and takes over what colleagues have changed since the form was opened. Undefined:
   * nothing can be sent now.
   */
  private async catchUp(form: FormModel): Promise<'some' | 'none' | undefined> {
    const { io, def } = this;
    const { get, latest = get === `${stemOf(def.api)}_getir` && get } = methodsOf(def);
    // Without a call that reads the stored record as it is, there is nothing to compare.
    if (!latest) return 'none';
    const outcome = await this.readRecord(latest);
    const read = resultOf(outcome) as Values | undefined;
    const isUnsent = outcome.state === 'unknown' && outcome.unsent;
    if (!read) this.problem.set(isUnsent ? whyNot({ state: 'unsent' }) : reasonOf(outcome, OLD));
    const now = read && def.fit ? await def.fit(read, io) : read;
    const theirs = now && (await askWhoseCounts(io, form, now));
    if (!theirs) return undefined;
    const changed = form.rebase(now, theirs) ? 'some' : 'none';
    // Asked again whether to save, he would take it for a yes to what he has just let go, such as an approval.
    if (theirs.size && !form.isChanged) {
      io.say(LET_GO, 'Warning');
      await this.draft?.forget();
      changes.note();
      this.close();
      return undefined;
    }
    // Meanwhile the record may have become one that can't be changed, such as by being booked.
    const lock = this.lockOf(form);
    if (lock) this.problem.set(translate._(lock[2]));
    return lock ? undefined : changed;
  }

  /**
   * An earlier try turns out to be stored, and the user has changed something since: stores that as a change of the
   * record.
   */
  private async addTo(form: FormModel, record: Values, pressed?: string): Promise<void> {
    const sent = this.sent.get()!;
    // One that its user has recognised by its row in the list came without its lines: they would be added once more.
    const isWhole = form.tags.every(tag => tag in record);
    await this.draft?.settled();
    this.row = record;
    this.mode = 'Modify';
    this.copy = false;
    await this.load(stored => sinceThen(form, isWhole ? record : stored, sent));
    if (this.form?.viewOnly.get()) this.problem.set(translate._(CLOSED));
    else if (this.form) {
      this.io.say(SINCE, 'Warning');
      await this.store(this.form, false, pressed);
    }
  }

  private async showTwins(form: FormModel, made: readonly Values[]): Promise<void> {
    changes.note();
    if (await tellTwins(this.io, form, made)) this.check(form);
  }

  /** What the user reads before it goes out. */
  facts = (): Promise<Fact[]> => factsOf(this.form!, this.title, this.def.facts, this.place.period);

  private readonly consent = new Consent(
    () => this.io,
    async () => ({ facts: await this.facts() }),
    // An amount that a colleague has taken out isn't named any more.
    (read, now) => (now.facts.length < read.facts.length ? [] : undefined),
  );
  private async confirmed(form: FormModel): Promise<boolean> {
    const { alertApproveParams: given } = this.props.alertParams ?? {};
    const { question: own } = this.def;
    const question = typeof own === 'function' ? await own(form, this.io) : undefined;
    if (own === false || question === false || given?.shouldPopUp === false) return true;
    return this.consent.isGiven(
      question ?? [given?.title ?? APPROVE.title, given?.subject ?? APPROVE.subject],
      own === 'unusual',
    );
  }

  /** Where the user can see whether it is stored. */
  listOf(form: FormModel): string | undefined {
    const { list = this.def.code.replace(/1$/, '0'), code } = this.def;
    const name = typeof list === 'function' ? list(form) : list;
    return name !== code && isRegistered(name) ? name : undefined;
  }

  /**
   * Opens the list of such records above the form, the newest first, with the amount that tells them apart. The form
   * keeps what was typed.
   */
  check(form = this.form!): void {
    const screen = this.listOf(form);
    const newest = ['_cdate', ...form.amounts.slice(0, 1)];
    if (screen) void this.io.open(screen, { screenName: screen, newest, ...this.def.listProps?.(form) });
  }

  private async finish(form: FormModel, reply: WsReply, pressed?: string, drawn?: string): Promise<void> {
    const { body } = this;
    this.sent.set(undefined);
    await this.draft?.forget();
    const warnings = textsOf(reply.warnings);
    if (warnings.length) this.io.say(warnings, 'Warning');
    // What he has just agreed to tells it best.
    const own = (await factsBy(this.def.facts ?? [], form)).filter(({ is }) => is !== 'unusual');
    const isTold = own.some(({ is }) => is === 'large');
    const name = isTold ? linesOf(own).slice(0, 2).join(' · ') : nameOf(form, form.v);
    const news = reply.msg && newsOf(reply.msg, name && `${translate._('Kaydedildi')}: ${name}`);
    if (news || drawn) this.io.say([news, drawn].filter(Boolean).join('\n'), 'Success');
    const key = reply.key ?? keyOf(reply.result) ?? form.key;
    const saved: Saved = { key: hasKey(key) ? key : undefined, values: form.v, body, msg: reply.msg };
    changes.note(form.key === undefined ? saved.key : undefined);
    if (this.props.parameters?.isCallbackActive) this.close(saved, true);
    // The record is stored: whatever happens from here on, the form must not offer to store it again.
    this.isClosed = true;
    const next = await this.followUp(form, reply, pressed);
    if (!next) return this.close(saved);
    this.isClosed = false;
    this.mode = 'New';
    this.copy = false;
    if (next === 'next') await this.load();
    else await this.storeAlike(form, next, pressed);
  }

  /**
   * Stores one more record like the last, with other values. It goes the same way as a single one, so it is as safe.
   */
  private async storeAlike(form: FormModel, others: Values, pressed?: string): Promise<void> {
    const alike = stateOf(form);
    Object.assign(alike.head.typed.values, others);
    this.row = this.props.data ?? {};
    this.keepIn();
    await this.show({}, alike);
    await this.store(this.form!, true, pressed);
  }

  private async followUp(form: FormModel, reply: WsReply, pressed?: string): Promise<Maybe<'next' | Values>> {
    try {
      return await this.def.after?.(reply, form, ioOf(this.io, form), pressed);
    } catch (error) {
      console.error(this.def.code, error);
      this.io.say(`${translate._(AFTER)} ${(error as Error).message}`, 'Error');
    }
  }

  private async mayLeave(): Promise<boolean> {
    const free =
      this.def.leave === 'free' || this.props.alertParams?.alertCancelParams?.shouldPopUp === false;
    this.asking = true;
    const leaves = await mayLeave(this.io, this.form, free);
    this.asking = false;
    return leaves;
  }

  /** Back key, back button and close button are one request. */
  async leave(): Promise<void> {
    if (this.asking || this.saving.get()) return;
    const isUnsure = this.sent.get() && this.draft;
    if (!isUnsure && !(await this.mayLeave())) return;
    if (isUnsure) sayUnsure(this.io);
    this.waits.leave();
    if (this.staysKept) this.draft?.release();
    else await this.draft?.forget();
    this.close();
  }
}

const isServers = (template: FormDef['template']): template is [string, string] =>
  Array.isArray(template) && typeof template[0] === 'string';

const hasResult = (outcome: Outcome): boolean =>
  outcome.state === 'done' && typeof outcome.reply.result === 'object' && outcome.reply.result !== null;
