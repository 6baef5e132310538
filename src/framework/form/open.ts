import { data } from '@/core/data';
import { today } from '@/core/days';
import type { StartOfWork } from '@/core/fiscalPeriod';
import { infoPanel } from '@/core/infoPanel';
import { toJson } from '@/core/json';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { checkForNewDay, hasDayChanged } from '@/core/newDay';
import { Observable } from '@/core/observable';
import { savedChanges } from '@/core/savedChanges';
import { isRegistered } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import {
  type CallOutcome,
  collectTexts,
  failureReason,
  resultOf,
  UNREADABLE_REPLY,
  type WsReply,
} from '@/core/webservice';
import { type AppServices, servicesForPeriod } from '@/framework/io';
import {
  failureText,
  newsOf,
  type SearchResult,
  type SendResult,
  sendOnce,
} from '@/framework/sending/sendOnce';
import { nextNumber } from '@/ui/lookup/NuvKeyEdit';
import { Draft, type State } from '../kept/draft';
import { offerDrafts, settleDraftOnClose, showMayBeSaved, showStorageState } from '../kept/offer';
import { SAVE_QUESTION, SaveConfirmation } from '../question/consent';
import { type ConfirmationLine, collectConfirmationLines, confirmationTexts } from '../question/rules';
import { bodyOf } from './body';
import { askWhichRecord, askWhoseCounts, nameOf, tellTwins } from './doubts';
import {
  confirmLeave,
  findInvalidField,
  findSaveBlocker,
  runSave,
  servicesForForm,
  showSaveBlocker,
} from './formSteps';
import { bringBack, goOn, type KeptForm, stateOf } from './kept';
import { FormModel } from './model';
import { factsOf } from './said';
import { doubles, findSent, isUnchangedSinceSent, type SentForm, sentOf, sinceThen, stemOf } from './sent';
import { type Page, seriesOf, valueName } from './template';
import type { FormApi, FormDefinition, FormTarget, Maybe, Values, WriteCall } from './types';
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
  onRecoveredRecord?: (key: unknown) => void;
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
export async function showWhenLoaded(
  stage: Observable<Stage>,
  load: Promise<void>,
  released: () => void,
): Promise<void> {
  try {
    await load;
  } catch (error) {
    infoPanel.addToLog(`${UNREADABLE_REPLY} ${error}`);
    if (stage.get().at !== 'loading') return;
    released();
    stage.set({ at: 'failed', reasons: [translate._(UNREADABLE_REPLY)] });
  }
}

const methodsOf = ({ api }: FormDefinition): FormApi =>
  typeof api === 'string' ? { read: `${api}_getir`, add: `${api}_ekle`, change: `${api}_guncelle` } : api;

const NO_SCREEN = 'Ekran açılamadı. Bağlantınızı kontrol edip tekrar deneyin.';
const NO_RECORD = 'Kayıt okunamadı. Boş bir form kaydedilemeyeceği için tekrar deneyin.';
export const CURRENT_STATE_UNREADABLE =
  'Kaydın son durumu okunamadı, hiçbir şey gönderilmedi. Girdikleriniz duruyor; tekrar kaydedin.';
const LET_GO = 'Değişikliğiniz kaydedilmedi, sunucudaki kaldı.';
export const AFTER_SAVE_FAILED = 'Kaydedildi, ancak sonrası tamamlanamadı:';
const FOUND = 'Yanıt gelmemişti, ama kayıt yapılmış:';
const CLOSED =
  'Önceki denemeniz kaydedilmiş, ama artık değiştirilemiyor: son değişiklikleriniz içinde değil.';
export const SINCE = 'Önceki denemeniz kaydedilmiş; son değişiklikleriniz şimdi ona ekleniyor.';

/** An answer that needed no server: for forms whose opener does the rest, or whose record is at hand. */
export const done = (result?: unknown): CallOutcome => ({ state: 'done', reply: { code: 200, result } });

/**
 * Saves whose answer is still to come although the user has stopped waiting, by the kind of their draft. They may
 * still be stored: until they have ended, looking for the record on the server proves nothing, even if the form was
 * left and opened again.
 */
const underWay = new Map<string, Promise<unknown>>();

/** One opened form on its whole way: template and record, one save at a time, and out. */
export class OpenForm {
  readonly stage = new Observable<Stage>({ at: 'loading' });
  readonly saving = new Observable(false);
  /** Why the last save didn't succeed; stays in view until the next try. */
  readonly problem = new Observable<string>('');
  /** The page to show: the user's choice, or the one that something is missing on. */
  readonly page = new Observable<string | undefined>(undefined);
  /** What was sent to be saved, as long as we don't know whether it is stored. Until then its copy stays. */
  readonly sent = new Observable<SentForm | undefined>(undefined);
  /** The record is only looked at, by somebody who may change it. */
  readonly changeable = new Observable(false);
  readonly waits = new Waits();
  private app: AppServices;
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
  private place: StartOfWork;
  /** As the server or the definition gave them. */
  private pages: Page[] = [];
  private mode: FormModel['mode'];
  private copy: boolean;
  private row: Values;

  constructor(
    readonly def: FormDefinition,
    readonly props: FormOpenProps,
    private outside: AppServices,
    /** `stays`: the opener is answered, and something is still to be asked here. */
    private readonly close: (answer?: Saved, stays?: boolean) => void,
  ) {
    this.app = this.waits.on(outside);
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
    const { template, otherTemplates, code } = this.def;
    const { templateType } = this.props;
    if (otherTemplates?.includes(templateType)) return templateType;
    return isServers(template) ? template[0] : code;
  }

  private get opening(): FormTarget {
    const screenParams = this.props.parameters ?? {};
    const key = this.def.recordKey ? this.def.recordKey(this.row, screenParams) : this.row._key;
    return { key: keyOf(key), row: this.row, screenParams, isCopy: this.copy };
  }

  private async readPages(): Promise<CallOutcome> {
    const { template } = this.def;
    if (isServers(template)) {
      const args = { screen_name: this.screen, screen_type: template[1], params: {} };
      return this.app.callServer('sis_dinamik_ekran_getir', args);
    }
    if (typeof template !== 'function') return done(template);
    const made = await template(this.opening, this.app);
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
    return showWhenLoaded(this.stage, this.read(since), () => {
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
    if (!since) void this.draft?.delete();
    const { app } = this;
    if (this.props.isAuthView === false && this.mode === 'Modify') {
      const text = `${translate._('Yetki ya da yetkileriniz yok, ')}${translate._(this.title)}`;
      await app.askUser('Yetki Hatası', text, ['Tamam'], 'Information');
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
      const reason = failureReason(failed ?? template, failed === record ? NO_RECORD : NO_SCREEN);
      return this.stage.set({ at: 'failed', reasons: [reason] });
    }
    let twins: Values[] = [];
    const left = since
      ? undefined
      : this.isKept
        ? await offerDrafts<KeptForm>(app, this.kind, {
            period: Number(this.place.period),
            isHere: head => this.isHere(head),
            isOnce: this.def.isOnce,
            // Whoever is at the next customer doesn't wait for the answer that the one before is still owed.
            find: async (sent, head) =>
              this.isHere(head) || !underWay.has(head.purpose!)
                ? this.find(sent, this.opening, false, servicesForPeriod(app, head.period).callServer)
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
    await this.draft?.waitUntilWritten();
    await draft?.delete();
  }

  /** What may be stored in other books is looked for there, and goes on there. */
  private workIn(period: number | undefined): void {
    if (period === this.place.period) return;
    this.place.period = period;
    this.outside = servicesForPeriod(this.outside, period);
    this.app = this.waits.on(this.outside);
  }

  private async readRecord(get = methodsOf(this.def).read): Promise<CallOutcome> {
    if (!get) return done(this.row);
    const outcome = await (typeof get === 'string'
      ? this.app.callServer(get, { key: this.opening.key })
      : get(this.opening, this.app.callServer));
    // Somebody may have deleted it: the list below reads its rows again.
    if (outcome.state === 'refused') savedChanges.reloadLists();
    return outcome;
  }

  private write(form: FormModel, body: Values): Promise<CallOutcome> {
    const { add, change = add, copy = add } = methodsOf(this.def);
    const way: WriteCall = form.isCopy ? copy : form.isNew ? add : change;
    if (this.waits.isStopped) return Promise.resolve({ state: 'unknown', unsent: true });
    const { callServer } = this.outside;
    const answer = typeof way === 'string' ? callServer(way, { kart: body }) : way(body, form, callServer);
    const { purpose } = this;
    const end = () => underWay.get(purpose) === answer && underWay.delete(purpose);
    underWay.set(purpose, answer);
    answer.then(end, end);
    return this.waits.until(answer, { state: 'unknown' });
  }

  /** Looks for what was sent, after the call that sent it has ended. */
  private async find(
    sent: SentForm,
    opening: FormTarget,
    isStored?: boolean,
    call = this.app.callServer,
  ): Promise<SearchResult | undefined> {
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
    const { findSent: find } = methodsOf(this.def);
    return find || hasKey(this.opening.key) ? this.purpose : toJson([this.def.code, this.screen]);
  }

  /** The copy belongs to the same record, or to a new one for the same purpose. */
  private get purpose(): string {
    const { key, screenParams, isCopy } = this.opening;
    const purpose = Object.entries(screenParams).map(
      ([name, value]) => [name, keyText(keyOf(value))] as const,
    );
    // Dates are left out: the copy shall be found again on the next day.
    const lasting = purpose.filter(([, text]) => text && !/^\d{4}-\d\d-\d\d/.test(text));
    const record = hasKey(key) ? [keyText(key), isCopy] : lasting.sort();
    return toJson([this.def.code, this.screen, record]);
  }

  private isHere = ({ purpose }: KeptForm): boolean => purpose === this.purpose;

  private keepIn(draft = this.isKept ? Draft.start<KeptForm>(this.kind) : undefined): void {
    this.draft = draft;
    if (draft) draft.onState = isKept => showStorageState(this.app, isKept);
  }

  private keep = (): void => {
    const { form } = this;
    if (!form) return;
    if (form.isNew && form.hasUnsavedChanges) this.place.begun ??= today();
    this.draft?.save(() => {
      const sent = this.sent.get();
      if (!sent && !form.hasUnsavedChanges) return undefined;
      const { head, list } = stateOf(form, sent);
      const { place, purpose } = this;
      return {
        head: { ...head, ...place, purpose, isAhead: !!sent && !isUnchangedSinceSent(form, sent) },
        list,
      };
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
    const text = [translate._(FOUND), head.about, this.def.describeUnfinished?.(head.typed.values)]
      .filter(Boolean)
      .join('\n');
    await this.app.askUser('Kaydet', text, ['Tamam'], 'Success');
    if (this.isHere(head)) this.props.onRecoveredRecord?.(found._key);
  };

  /** Called when the form's screen is gone: all screens were closed at once, or this one broke. */
  vanish(componentId: string): void {
    // Answers that come after the form was closed are ignored: there is no screen to ask the user.
    if (!navigation.isOpen(componentId)) {
      this.loads++;
      // What an earlier visit has left is free again for the next one, which else would find nothing.
      if (!this.form) this.waits.leave();
    }
    if (this.draft) settleDraftOnClose(this.draft, componentId, this.staysKept);
  }

  private async show(read: Values, left?: State<KeptForm>): Promise<void> {
    const { def, app, copy, mode, pages } = this;
    const fitted = def.convertRecord ? await def.convertRecord(read, app) : read;
    const emptied = copy ? Object.fromEntries((def.emptiedInCopy ?? []).map(name => [name, undefined])) : {};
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
      app.userSettings(),
      model => servicesForForm(app, model),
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
    form.editCount.watch(this.keep);
    if (def.leave === 'asks' && form.isNew) form.touch();
    this.stage.set({ at: 'ready', form });
    if (goesOn) void goOn(app, form, left, this.page);
    if (lock) void app.askUser(lock[1], lock[2], ['Tamam'], 'Warning');
    if (goesOn) return;
    form.leaveSourceDay();
    await form.begin();
  }

  /** A new day has begun. A new record is of that day if nothing was entered in it before. */
  newDay = async (): Promise<void> => {
    const { form, place } = this;
    const isOlder = () => !form?.isNew || (form.hasUnsavedChanges && place.begun !== today());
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
    if (this.def.followsClock && this.form?.isNew && !this.sent.get()) this.form.beginAnew();
  };

  private lockOf = (form: FormModel) =>
    this.def.locks?.find(([when, , , copies]) => (!this.copy || copies) && when(form));

  /** Reads the record again, to be changed: what keeps one from that counts here too. */
  edit(): Promise<void> {
    this.mode = 'Modify';
    return this.load();
  }

  private async follow(form: FormModel): Promise<void> {
    const { closeForm, recordToLoad, valuesToStay } = form.wish.get()!;
    if (closeForm) return this.close();
    await this.saving.until(isSaving => !isSaving);
    // Once it is stored, the next one has taken its place.
    const back = form === this.form && (await valuesToStay?.());
    if (back) for (const [name, value] of Object.entries(back)) form.receive(name, value);
    else {
      this.row = recordToLoad!;
      if (this.mode === 'New') this.mode = 'Modify';
      await this.load();
    }
  }

  /** One save at a time, until the server has answered. Only its yes closes the form and forgets the input. */
  async save(pressed?: string): Promise<void> {
    const { form, app, def } = this;
    if (!form || this.isClosed || this.saving.get() || this.asking || form.viewOnly.get()) return;
    this.consent.confirmed = undefined;
    await runSave(app, this, async () => {
      // Opened yesterday and filled in before anybody has told it of the new day.
      if (hasDayChanged()) await checkForNewDay().then(this.newDay);
      this.tick();
      // After a save without an answer we first look whether the record is stored. The checks come later: they would
      // find the stored record and refuse this one as a duplicate.
      const isChecked = !this.sent.get();
      const stop = isChecked
        ? await findSaveBlocker(form, def, servicesForForm(app, form))
        : findInvalidField(form);
      if (stop) showSaveBlocker(app, this, stop);
      else if (!isChecked || (await this.confirmed(form))) await this.store(form, isChecked, pressed);
    });
  }

  /** `drawn`: it goes for the second time, with this new number. */
  private async store(form: FormModel, isChecked: boolean, pressed?: string, drawn?: string): Promise<void> {
    const fate = await this.deliver(form, isChecked);
    if (fate.state === 'stored') {
      const { reply, recoveredRecord, isEarlierTry, refused } = fate;
      const isChanged = isEarlierTry && !isUnchangedSinceSent(form, this.sent.get()!);
      // Without a call that changes it, what has just been added would be added once more.
      const mayChange = !form.isNew || !!methodsOf(this.def).change;
      if (isChanged && mayChange) return this.addTo(form, reply.result, pressed);
      const name = recoveredRecord && nameOf(form, recoveredRecord);
      if (isChanged)
        await this.app.askUser('Uyarı!', `${translate._(CLOSED)}\n${name}`, ['Tamam'], 'Warning');
      const told = recoveredRecord && `${translate._(FOUND)} ${name}`;
      return this.finish(form, { ...reply, refused, msg: told ?? reply.msg }, pressed, drawn);
    }
    // Nothing was sent, and the user has been told why.
    if (fate.state === 'stopped') return;
    // It may be stored, or was refused for what a colleague has done: lists read their rows again.
    if (fate.state !== 'unsent') savedChanges.reloadLists();
    const isRefused = fate.state === 'refused' && form.key === undefined;
    const number = (isRefused && (await this.drawAnew(form))) || drawn;
    // Only once: the refusal may have another reason, and some servers give a new number to every call. A copy may have had the
    // number of its source, which its user has to hear of first.
    if (number && !drawn && form.isNew && !this.sent.get()) return this.store(form, true, pressed, number);
    this.problem.set([failureText(fate), number].filter(Boolean).join(' '));
  }

  /**
   * The number that was drawn when the form opened may be what is refused, because a colleague has used it since. One that the
   * user has typed stays. Answers what there is to say of a new one.
   */
  private async drawAnew(form: FormModel): Promise<string> {
    const news: string[] = [];
    const drawn = form.shownFields.filter(
      ({ widgettype, fieldname }) =>
        widgettype === 'keyedit' &&
        form.values[valueName(fieldname)] &&
        !form.lastSetByUser(valueName(fieldname)),
    );
    for (const field of drawn) {
      const number = await nextNumber(seriesOf(field), field.oneki, this.app.callServer);
      if (!number || number === form.values[valueName(field.fieldname)]) continue;
      form.receive(field.fieldname, number);
      news.push(`${translate._('Yeni numara')}: ${number}`);
    }
    return news.join(' ');
  }

  private body: Values = {};

  private deliver(form: FormModel, isChecked: boolean): Promise<SendResult> {
    const { app, def } = this;
    const isNew = form.key === undefined;
    return sendOnce<SentForm>({
      earlierTry: this.sent.get(),
      prepare: async () => {
        // Before others' changes are looked for: more of them can come while this asks.
        if ((await def.confirmStillValid?.(form, servicesForForm(app, form))) === false) return undefined;
        for (let isDue = !isChecked; ; isDue = false) {
          const news = isNew ? 'none' : await this.catchUp(form);
          if (!news) return undefined;
          if (!isDue && news === 'none') break;
          // A colleague's changes can alter prices and what may be stored, so the checks run again. While they ask
          // the user something, more can change: hence the loop.
          const stop = await findSaveBlocker(form, def, servicesForForm(app, form));
          if (stop) {
            showSaveBlocker(app, this, stop);
            return undefined;
          }
          // The total may differ from the one that the user has agreed to.
          if (!(await this.confirmed(form))) return undefined;
        }
        this.body = bodyOf(form);
        return sentOf(form, this.body);
      },
      notePending: async sent => {
        this.sent.set(sent);
        this.keep();
        await this.draft?.waitUntilWritten();
      },
      send: () => this.write(form, this.body),
      find: (sent, isStored) => this.find(sent, { ...this.opening, key: form.key }, isStored),
      listMethod: `${stemOf(def.api)}_listele`,
      askWhichRecord: like => askWhichRecord(app, like, record => nameOf(form, record)),
      isStoredTwice: doubles,
      onDuplicates: made => void this.showTwins(form, made),
    });
  }

  /**
   * Reads the stored record again and takes over what colleagues have changed since the form was opened. Undefined:
   * nothing can be sent now.
   */
  private async catchUp(form: FormModel): Promise<'some' | 'none' | undefined> {
    const { app, def } = this;
    const { read: get, readLatest = get === `${stemOf(def.api)}_getir` && get } = methodsOf(def);
    // Without a call that reads the stored record as it is, there is nothing to compare.
    if (!readLatest) return 'none';
    const outcome = await this.readRecord(readLatest);
    const read = resultOf(outcome) as Values | undefined;
    const isUnsent = outcome.state === 'unknown' && outcome.unsent;
    if (!read)
      this.problem.set(
        isUnsent ? failureText({ state: 'unsent' }) : failureReason(outcome, CURRENT_STATE_UNREADABLE),
      );
    const now = read && def.convertRecord ? await def.convertRecord(read, app) : read;
    const theirs = now && (await askWhoseCounts(app, form, now));
    if (!theirs) return undefined;
    const changed = form.rebase(now, theirs) ? 'some' : 'none';
    // Asked again whether to save, he would take it for a yes to what he has just let go, such as an approval.
    if (theirs.size && !form.isChanged) {
      app.showMessage(LET_GO, 'Warning');
      await this.draft?.delete();
      savedChanges.reloadLists();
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
    await this.draft?.waitUntilWritten();
    this.row = record;
    this.mode = 'Modify';
    this.copy = false;
    await this.load(stored => sinceThen(form, isWhole ? record : stored, sent));
    if (this.form?.viewOnly.get()) this.problem.set(translate._(CLOSED));
    else if (this.form) {
      this.app.showMessage(SINCE, 'Warning');
      await this.store(this.form, false, pressed);
    }
  }

  private async showTwins(form: FormModel, made: readonly Values[]): Promise<void> {
    savedChanges.reloadLists();
    if (await tellTwins(this.app, form, made)) this.check(form);
  }

  /** What the user reads before it goes out. */
  confirmationLines = (): Promise<ConfirmationLine[]> =>
    factsOf(this.form!, this.title, this.def.confirmationRules, this.place.period);

  private readonly consent = new SaveConfirmation(
    () => this.app,
    async () => ({ lines: await this.confirmationLines() }),
    // An amount that a colleague has taken out isn't named any more.
    (read, now) => (now.lines.length < read.lines.length ? [] : undefined),
  );
  private async confirmed(form: FormModel): Promise<boolean> {
    const { alertApproveParams: given } = this.props.alertParams ?? {};
    const { saveQuestion: own } = this.def;
    const question = typeof own === 'function' ? await own(form, this.app) : undefined;
    if (own === false || question === false || given?.shouldPopUp === false) return true;
    return this.consent.confirm(
      question ?? [given?.title ?? SAVE_QUESTION.title, given?.subject ?? SAVE_QUESTION.subject],
      own === 'unusual',
    );
  }

  /** Where the user can see whether it is stored. */
  listOf(form: FormModel): string | undefined {
    const { listScreen = this.def.code.replace(/1$/, '0'), code } = this.def;
    const name = typeof listScreen === 'function' ? listScreen(form) : listScreen;
    return name !== code && isRegistered(name) ? name : undefined;
  }

  /**
   * Opens the list of such records above the form, the newest first, with the amount that tells them apart. The form
   * keeps what was typed.
   */
  check(form = this.form!): void {
    const screen = this.listOf(form);
    const newest = ['_cdate', ...form.amounts.slice(0, 1)];
    if (screen)
      void this.app.openScreen(screen, { screenName: screen, newest, ...this.def.listProps?.(form) });
  }

  private async finish(form: FormModel, reply: WsReply, pressed?: string, drawn?: string): Promise<void> {
    const { body } = this;
    this.sent.set(undefined);
    await this.draft?.delete();
    const warnings = collectTexts(reply.warnings);
    if (warnings.length) this.app.showMessage(warnings, 'Warning');
    // What he has just agreed to tells it best.
    const own = (await collectConfirmationLines(this.def.confirmationRules ?? [], form)).filter(
      ({ kind }) => kind !== 'warning',
    );
    const isTold = own.some(({ kind }) => kind === 'large');
    const name = isTold ? confirmationTexts(own).slice(0, 2).join(' · ') : nameOf(form, form.values);
    const news = reply.msg && newsOf(reply.msg, name && `${translate._('Kaydedildi')}: ${name}`);
    if (news || drawn) this.app.showMessage([news, drawn].filter(Boolean).join('\n'), 'Success');
    const key = reply.key ?? keyOf(reply.result) ?? form.key;
    const saved: Saved = { key: hasKey(key) ? key : undefined, values: form.values, body, msg: reply.msg };
    savedChanges.reloadLists(form.key === undefined ? saved.key : undefined);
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
      return await this.def.afterSave?.(reply, form, servicesForForm(this.app, form), pressed);
    } catch (error) {
      console.error(this.def.code, error);
      this.app.showMessage(`${translate._(AFTER_SAVE_FAILED)} ${(error as Error).message}`, 'Error');
    }
  }

  private async mayLeave(): Promise<boolean> {
    const free =
      this.def.leave === 'free' || this.props.alertParams?.alertCancelParams?.shouldPopUp === false;
    this.asking = true;
    const leaves = await confirmLeave(this.app, this.form, free);
    this.asking = false;
    return leaves;
  }

  /** Back key, back button and close button are one request. */
  async leave(): Promise<void> {
    if (this.asking || this.saving.get()) return;
    const isUnsure = this.sent.get() && this.draft;
    if (!isUnsure && !(await this.mayLeave())) return;
    if (isUnsure) showMayBeSaved(this.app);
    this.waits.leave();
    if (this.staysKept) this.draft?.release();
    else await this.draft?.delete();
    this.close();
  }
}

const isServers = (template: FormDefinition['template']): template is [string, string] =>
  Array.isArray(template) && typeof template[0] === 'string';

const hasResult = (outcome: CallOutcome): boolean =>
  outcome.state === 'done' && typeof outcome.reply.result === 'object' && outcome.reply.result !== null;
