import { Cell } from '@/core/cell';
import { changes } from '@/core/changes';
import { data } from '@/core/data';
import { type Day, today } from '@/core/days';
import { hasKey, type Key, keyOf, keyText } from '@/core/keys';
import { moment } from '@/core/moment';
import { navigation } from '@/core/navigation';
import { followDay, isDayOver } from '@/core/newDay';
import { translate } from '@/core/translate';
import { type Call, type Outcome, reasonOf, resultOf, type WsReply } from '@/core/webservice';
import { BARCODE, entryOf } from '../barcode/modes';
import { type LoggedRead, type NotTaken, type Scan, type ScanEntry, ScanQueue } from '../barcode/queue';
import { deliver, type Fate, type Sent, type Traces, whyNot } from '../delivery/deliver';
import { same } from '../delivery/same';
import { tracesOf } from '../delivery/traces';
import { isItThere } from '../form/doubts';
import { duringSave, firstStop, ioOf, refusal, showStop, untilFilled } from '../form/formSteps';
import type { FormModel } from '../form/model';
import { AFTER, OLD, type Stage, shown } from '../form/open';
import { isAsSent, type SentForm } from '../form/sent';
import type { Page } from '../form/template';
import type { Values } from '../form/types';
import { type Io, inPeriod } from '../io';
import { Draft } from '../kept/draft';
import { type About, leaveBehind, offerKept, sayUnsure, tellRoom } from '../kept/offer';
import { APPROVE, Consent, type Reading } from '../question/consent';
import type { Fact } from '../question/rules';
import { type Changed, changedSince, goodsOf, pricedOf, tracesOfChange } from './changed';
import { Clashes } from './clashes';
import { Doubled } from './doubled';
import { EditingSession, type LineId, type Missing, type Row } from './editingSession';
import { Gathering, type KeptGathering } from './gathering';
import { HalfItem, type KeptItem } from './halfItem';
import { entriesOf, type Journal, journalOf, type Step } from './journal';
import { allScanned, tellMissing } from './lateCodes';
import { newsSince } from './news';
import { Order } from './order';
import { correctRead } from './reads';
import { confirm, type OpenRecord, type SessionRoad, sayRefusal } from './road';
import type { SessionNames } from './sessionNames';

/** Opened by its session: undefined. Else why not, or that its screen closes again. */
export type Opened = readonly string[] | 'left' | undefined;

interface Question {
  title: string;
  subject: string;
  shouldPopUp?: boolean;
}

/** A record as its user has read it. */
interface Read extends Reading {
  document: Row;
  version: string;
}

export interface RecordProps {
  componentId: string;
  donem_kodu?: number;
  parameters?: Row;
  /**
   * Called with the key of a record that an earlier visit has stored without getting the answer: its opener may have
   * something left to do for it. The present record stays open.
   */
  onFound?: (key: unknown) => void;
  alertParams?: { alertApproveParams?: Partial<Question>; alertCancelParams?: Partial<Question> };
}

/** A record as it went out. */
export interface SentRecord extends Sent {
  /** The books that it went to. */
  period: number;
  /** The session that it stood in. */
  session: string;
  /** Of a new record: by what it is recognised. */
  body?: Row;
  /** Of a stored one: what it looked like before, and what was changed. */
  stamp?: string;
  changed?: Changed;
  /** The form's own values, for kinds of records that keep more in the form than in the session. */
  form?: Omit<SentForm, 'at'>;
}

/** What the device keeps beside the session's journal. */
export interface KeptRecord extends About, KeptGathering {
  /** What it was begun from, where that is another record. */
  source?: string;
  /** Values of fields that the user was still typing in: the server hears of them only when the field is left. */
  halfTyped?: Values;
  /** The same of the line, or the item below the lines, that was open in its editor. */
  halfItem?: KeptItem;
  /** What fields couldn't take, in words: it is typed anew. */
  unfit?: readonly string[];
  /** Codes that were still on their way. */
  waiting: Omit<Scan<any>, 'id'>[];
  sent?: SentRecord;
}

const CANCEL: Question = { title: 'Değişiklik Kaydedilmedi', subject: 'sis00250' };
const DOUBTFUL = 'Son kaydınıza yanıt gelmemişti. Devam etmeden "Kaydet"e basın: önce sunucuda aranır.';
const TRIES = 3;

/**
 * A record that the server holds while it is edited, on its whole way: opened, offered again after the app was closed,
 * built up again when the server has dropped it, kept on the device, saved and left. What kinds of records have of
 * their own is abstract here.
 */
export abstract class SessionRecord<P extends RecordProps, H extends KeptRecord, Kind extends string = string>
  implements OpenRecord
{
  readonly stage = new Cell<Stage>({ at: 'loading' });
  readonly saving = new Cell(false);
  readonly problem = new Cell('');
  /** What was sent to be saved, as long as we don't know whether it is stored. Until then its copy stays. */
  readonly sent = new Cell<SentRecord | undefined>(undefined);
  readonly page = new Cell<string | undefined>(undefined);
  /** The line that a scan or a choice touched last. */
  readonly marked = new Cell<LineId | undefined>(undefined);
  /** The outside, in the record's own period. */
  readonly io: Io;
  readonly session: EditingSession;
  abstract readonly road: SessionRoad;
  /** Codes on their way into the record. */
  readonly scans: ScanQueue<Kind> = new ScanQueue<Kind>(async (kind, rows, at) => {
    const [{ corrects, miktar }] = rows as [ScanEntry];
    if (corrects) return this.correct(corrects, miktar!);
    await this.order.before(at);
    return this.enter(kind, rows);
  });
  readonly order = new Order(this.scans);
  /** Goods that are read while another page still stands before the lines. */
  readonly addNext = (code: string): void => {
    const entry = entryOf(BARCODE, code, '1');
    if (entry) this.scans.add(BARCODE.kind as Kind, entry);
  };
  pages: Page[] = [];
  protected draft?: Draft<H>;
  isClosed = false;
  /** The record is open for changes, and the device keeps a copy of them. */
  private isReady = false;
  /** Until it is built up again. */
  restoring?: Promise<boolean>;
  private wasEnded = false;
  /**
   * How many steps the record began with: only later ones are the user's work. -1 if it was brought back from the
   * device, where all of it is.
   */
  private begun = -1;
  /** The day on which something was first entered in a new one. */
  private begunOn?: Day;
  private readonly clashes = new Clashes(this);
  readonly consent = new Consent<Read>(
    () => this.road.io,
    async () => {
      const facts = await this.facts();
      const { version, document = {} } = this.session;
      return { facts, version, document };
    },
    ({ document }) => newsSince(document, this.session, this.form!),
  );
  readonly gathering = new Gathering(this);
  readonly halfItem = new HalfItem(this);
  private readonly doubled: Doubled;

  constructor(
    names: SessionNames,
    public props: P,
    io: Io,
    call: Call,
  ) {
    this.io = inPeriod(io, props.donem_kodu);
    this.session = new EditingSession(names, inPeriod({ ...io, call }, props.donem_kodu).call);
    this.session.shown.watch(() => this.follow());
    this.doubled = new Doubled(this);
    this.scans.scans.watch(() => this.keep());
  }

  /** So much was meant of a code that was read before. */
  protected correct(read: LoggedRead, meant: string): Promise<true | NotTaken> {
    return correctRead(this, read, meant);
  }

  /** Name under which the device keeps copies of such a record. */
  protected abstract readonly kind: string;
  abstract readonly isViewed: boolean;
  /** Key of the stored record that is changed; none for a new one. */
  protected abstract readonly storedKey: Key | undefined;
  /** Differs as soon as a stored record was changed, whoever did it. */
  protected abstract stampOf(document: Row): string;
  /** Reads what belongs to it and opens its session. */
  protected abstract open(): Promise<Opened>;
  /**
   * Sets what a new record starts with, beside the server's own defaults. False: the record that it was to be made
   * from isn't there.
   */
  protected abstract preset(): Promise<boolean>;
  /** Makes the form, and puts back what an earlier visit has left of it. */
  protected abstract draw(left?: H): Promise<void> | void;
  protected abstract about(): Omit<H, Exclude<keyof KeptRecord, 'about'>>;
  /**
   * Says what could not be built up again, or what others have changed; false: the user wants to look at it before going on.
   */
  protected abstract differs(missing: Missing, before: H, isOthers: boolean): Promise<boolean>;
  protected abstract readonly unopened: string;
  abstract readonly withoutCodes: string;
  /** What the user has to know before he adds codes late. */
  get ifAdded(): string {
    return '';
  }
  /** Codes of any kind; false or the reason when they should stay where they were entered. */
  abstract enter(kind: Kind, rows: Row[], line?: LineId): Promise<boolean | string | Pick<Scan, 'reason'>>;

  /** What was picked in a list, and how that was opened. */
  abstract addRows(rows: Row[], opening?: Row): Promise<void>;

  /**
   * Checks the record, also by `isUpToDate`, and answers what is sent with the save. Undefined: something is in the way, and the user
   * has been told.
   */
  protected abstract prepare(form: FormModel): Promise<Row | undefined>;
  protected abstract send(prepared: Row): Promise<Outcome<any>>;
  /** Name of the method that lists such records. `trace`: the values by which a new one is recognised there. */
  protected abstract readonly listed: string;
  protected abstract trace(): Row;
  /** Of a stored one that is changed: the values that go out. */
  protected abstract changed(prepared: Row): Row;
  protected typed(_form: FormModel): SentRecord['form'] {
    return undefined;
  }
  /**
   * When an earlier try turns out to be stored: true if the user has changed something since, and that is now being
   * stored as a change of the record.
   */
  protected async goesOn(_form: FormModel, _record: Row): Promise<boolean> {
    return false;
  }
  /** The list that shows it, and the amount that tells it from others there. */
  abstract readonly list: [screen: string, amount: string] | undefined;
  protected abstract nameOf(found: Row): string;
  /** Said when the answer to a save was lost, but the record is found on the server. */
  protected abstract readonly found: string;
  /** It is stored, and its screen is about to close. */
  protected abstract finished(form: FormModel, reply: WsReply<any>, key: unknown): Promise<void>;

  /**
   * The other record that this one is made from, if any: a copy is only offered again to one that is made from the
   * same.
   */
  protected get source(): string | undefined {
    return undefined;
  }
  /** Whether a copy was begun in this place. */
  protected isHere({ source }: H): boolean {
    return source === this.source;
  }
  /** The user doesn't want what an earlier visit has left. */
  protected async declined(_left: H): Promise<void> {}
  /** The user has given it up. */
  protected async forgotten(): Promise<void> {}
  protected async refused(_reply: Row, reasons: readonly string[]): Promise<void> {
    if (reasons.length) this.io.say([...reasons], 'Error');
  }
  showHeader(): void {}
  /** What somebody has to know who leaves now. */
  warning = async (): Promise<string | undefined> => undefined;

  /** The books that it belongs to. */
  protected get period(): number {
    return this.props.donem_kodu ?? Number(data.donem_kodu);
  }

  /** The page of its lines. */
  get linePage(): Page | undefined {
    return this.pages.find(({ tagname }) => tagname === this.session.names.lines);
  }

  get form(): FormModel | undefined {
    const stage = this.stage.get();
    return stage.at === 'ready' ? stage.form : undefined;
  }

  // ---- opening ------------------------------------------------------------------------------------

  /** @param since what is to be added to the record at once */
  load(since?: (record: Row) => H): Promise<void> {
    return shown(this.stage, this.read(since), () => this.draft?.release());
  }

  protected async begin(fields: Row): Promise<Outcome<any>> {
    const opened = await this.session.open(fields);
    // Somebody may have deleted it: the list below reads its rows again.
    if (opened.state === 'refused') changes.note();
    return opened;
  }

  private async read(since?: (record: Row) => H): Promise<void> {
    this.stage.set({ at: 'loading' });
    // When the record is opened anew, the old session ends. Don't build that one up again.
    this.isReady = false;
    const opened = await this.open();
    // The user has left meanwhile: don't ask him about copies of it.
    if (opened === 'left' || this.isClosed) return this.leaveNow();
    if (opened) return this.stage.set({ at: 'failed', reasons: opened });
    const left =
      since || this.isViewed
        ? undefined
        : await offerKept<H>(this.io, this.kind, {
            period: this.period,
            isHere: head => this.isHere(head),
            find: this.find,
            tell: async (found, head) => {
              await this.tellFound(found, head.sent!);
              await this.foundLater(found);
              if (this.isHere(head)) this.props.onFound?.(found._key);
            },
            declined: head => this.declined(head),
          });
    if (left === 'left') return this.leaveNow();
    const picks: Row[] = left?.list.splice(0, left.head.picked?.many ?? 0) ?? [];
    if (left && (!(await this.buildUp(left.head, this.decided(left))) || this.isClosed)) {
      // What can't be built up again now stays on the device, and is offered the next time.
      left.draft.release();
      return this.leaveNow();
    }
    if (!left && !(await this.preset())) {
      changes.note();
      return this.leaveNow();
    }
    if (this.isClosed) return;
    if (!this.isViewed) this.draft = left?.draft ?? Draft.start(this.kind);
    if (this.draft) this.draft.onState = isKept => tellRoom(this.io, isKept);
    this.sent.set(left?.head.sent);
    this.begunOn = left?.head.begun;
    const reopen = this.gathering.bring(left?.head ?? {}, picks);
    await this.draw(since?.(this.session.document!) ?? left?.head);
    if (this.isClosed) return;
    this.form?.edited.watch(this.keep);
    this.form?.unheard.watch(this.keep);
    this.isReady = !this.isViewed;
    this.begun = left || since ? -1 : this.steps;
    for (const [name, value] of Object.entries(left?.head.halfTyped ?? {})) this.form?.choose(name, value);
    const { unfit = [] } = left?.head ?? {};
    if (unfit.length) this.io.say([...unfit, translate._('Yazılmadı, yeniden girin.')], 'Warning');
    this.scans.bring(left?.head.waiting ?? []);
    if (left?.head.halfItem) this.halfItem.bring(left.head.halfItem);
    if (left) this.keep();
    await this.clashesDecided();
    reopen();
  }

  /**
   * What the device has kept, without changes whose questions were still open, such as whether a new day brings its rates:
   * these are made anew, and ask again.
   */
  private decided({ head: { halfTyped = {} }, list }: { head: H; list: any[] }): Journal {
    const { steps, ...journal } = journalOf(list);
    const isOpen = ({ method, quiet, fields: { veri_key: name, deger } }: Step) =>
      method === this.session.names.change && !quiet && name in halfTyped && same(deger, halfTyped[name]);
    return { ...journal, steps: steps.filter(step => !isOpen(step)) };
  }

  /** Does what comes after a save, for a record that an earlier visit has stored without getting the answer. */
  protected async foundLater(_found: Row): Promise<void> {}

  protected async tellFound(found: Row, _sent: SentRecord): Promise<void> {
    const text = `${translate._(this.found)} ${this.nameOf(found)}`;
    await this.io.ask('Kaydet', text, ['Tamam'], 'Success');
  }

  // ---- while it is open ---------------------------------------------------------------------------

  private stepsBefore = 0;
  private follow(): void {
    const { ended } = this.session.state;
    this.keep();
    const { steps, form } = this;
    // What is done to its lines changes the record as much as what is typed into its fields.
    if (steps !== this.stepsBefore) form?.edited.set(form.edited.get() + 1);
    this.stepsBefore = steps;
    const isNews = ended && !this.wasEnded && !this.sent.get();
    this.wasEnded = !!ended;
    if (isNews && this.isReady) void this.restore();
  }

  /** Keeps the newest state on the device. */
  readonly keep = (): void => {
    const { session, scans, before } = this;
    const { document, saved } = session.state;
    if (!this.isReady || saved || !document) return;
    if (this.isTouched) this.begunOn ??= today();
    this.draft?.keep(() => {
      const journal = before?.journal ?? session.whole;
      // If the user has taken back all that he did, no copy is kept.
      const { form } = this;
      const { picks, ...gathered } = this.gathering.kept;
      const sent = this.sent.get();
      const halfTyped = form?.halfTyped ?? {};
      const isHalf = Object.keys(halfTyped).length > 0;
      const halfItem = this.halfItem.kept;
      const unfit = [...(form?.unfit ?? []), ...this.halfItem.unfit];
      const holds =
        unfit.length ||
        sent ||
        gathered.collected ||
        gathered.picked ||
        isHalf ||
        halfItem ||
        scans.scans.get().length;
      if (!holds && !(before ? before.isTouched : this.isTouched)) return undefined;
      const gone = new Set(journal.steps.flatMap(step => step.fields.barkod_seri_bilgisi ?? []));
      const waiting = scans.scans.get().filter(scan => !gone.has(scan.entry) && !scan.partly);
      const codes = waiting.map(({ kind, entry, meant, leftOut, unsent }) => {
        const state = leftOut ? 'failed' : 'waiting';
        return { kind, entry, meant, leftOut, unsent: leftOut && unsent, state };
      });
      const half = { ...(isHalf && { halfTyped }), halfItem, unfit };
      const isAhead = !!form && !!sent?.form && !isAsSent(form, sent.form);
      const place = { period: this.period, ...(!this.storedKey && { begun: this.begunOn }) };
      const more = { source: this.source, sent, isAhead, ...gathered, ...half, waiting: codes, ...place };
      return {
        head: { ...(before?.about ?? this.about()), ...more } as unknown as H,
        list: [...picks, ...entriesOf(journal)],
      };
    });
  };

  /**
   * Whether there is a session to go on in. If the old one has ended, the record is built up in a new one first, and its user says whose
   * values count. False: he doesn't go on.
   */
  private async stands(): Promise<boolean> {
    if (this.isClosed) return false;
    const goesOn = await (this.session.state.ended ? this.restore() : this.restoring);
    return goesOn !== false && !this.session.state.ended;
  }
  /** The same before a change is sent. While a save has no answer, we must know first whether it is stored. */
  protected renewed = async (): Promise<boolean> => {
    if (!this.session.state.ended || !this.sent.get()) return this.stands();
    this.io.say(DOUBTFUL, 'Warning');
    return false;
  };

  /**
   * While the record is being built up again: how it was before. The device keeps this until the user has read what
   * couldn't be brought back.
   */
  private before?: { about: H; journal: Journal; isTouched: boolean };

  /** The server has dropped the session: the record is built up again in a new one. */
  private restore(isOthers = false): Promise<boolean> {
    if (this.restoring) return this.restoring;
    const about = this.about() as H;
    this.before = { about, journal: this.session.whole, isTouched: this.isTouched };
    this.restoring = this.buildUp(about, undefined, isOthers).then(how => {
      this.restoring = undefined;
      this.before = undefined;
      this.showHeader();
      this.follow();
      return how === 'go on';
    });
    return this.restoring;
  }

  /** Undefined: the record isn't there. "look": the user wants to see what has changed before going on. */
  private async buildUp(
    before: H,
    journal?: Journal,
    isOthers = false,
  ): Promise<'go on' | 'look' | undefined> {
    const { session, io } = this;
    // What the device has kept knows its lines by other ids.
    const lines = journal ? new Map<LineId, Row>() : session.linesById();
    const { document } = session;
    for (let tries = 1; ; tries++) {
      const missing = await session.rebuild(journal);
      if (missing === 'refused') {
        // Without a login the user is at the login screen by now, where the message makes no sense.
        if (data.session_id) await io.ask('Uyarı!', this.unopened, ['Tamam'], 'Warning');
        return undefined;
      }
      if (missing) {
        this.clashes.add(missing.clashes, line => (line === undefined ? document : lines.get(line)));
        const goesOn = await this.differs(missing, before, isOthers);
        return goesOn && (await this.clashesDecided()) ? 'go on' : 'look';
      }
      const question = 'Kaydedilmemiş verilerin bir kısmı getirilemedi. Yeniden denensin mi?';
      if (tries % TRIES === 0 && !(await confirm(io, 'Uyarı!', question))) return undefined;
    }
  }

  /** False: the user doesn't say now whose change counts. */
  protected async clashesDecided(): Promise<boolean> {
    if (!(await this.clashes.areDecided(this.form))) return false;
    this.showHeader();
    // Whoever has said whose values count knows them: they are no news.
    const { given } = this.consent;
    const { document, names } = this.session;
    if (given) given.document = { ...document, [names.lines]: given.document[names.lines] };
    return true;
  }

  // ---- save ---------------------------------------------------------------------------------------

  async save(): Promise<void> {
    const { form, io } = this;
    if (!form || this.isViewed || this.isClosed || this.saving.get()) return;
    await duringSave(io, this, async () => {
      const refused = refusal(form);
      if (refused) return showStop(io, this, refused);
      if (isDayOver()) await followDay();
      await this.newDay();
      if (await allScanned(this)) await this.store(form);
    });
    this.consent.given = undefined;
    if (!this.isClosed) this.scans.start();
  }

  /** Until all that was entered is in: codes, and what was chosen in a list, count for whoever looks at the total. */
  async entered(): Promise<void> {
    await this.order.before(moment());
    await this.session.settled();
    await this.scans.settled();
    await this.doubled.corrected;
  }

  /** What the user reads before it goes out. */
  abstract facts(): Promise<readonly Fact[]>;

  /** Asks whether to store it as it is now, unless its user has read that already. */
  readonly isAgreed = async (): Promise<boolean> => {
    const { consent, props } = this;
    const { version, document = {} } = this.session;
    if (consent.given?.version === version) return true;
    const { shouldPopUp, title, subject }: Question = {
      ...APPROVE,
      ...props.alertParams?.alertApproveParams,
    };
    // Who isn't asked has read what stands on the screen.
    if (shouldPopUp === false) consent.given ??= { ...(await consent.look()), version, document };
    return consent.isGiven([title, subject]);
  };

  readonly isFilled = async (): Promise<boolean> => {
    const form = this.form!;
    const stop = await firstStop(form, form.def, ioOf(this.io, form));
    if (stop) showStop(this.io, this, stop);
    return !stop;
  };

  protected async store(form: FormModel): Promise<void> {
    const fate = await this.deliver(form);
    if (fate.state === 'stopped') return;
    if (fate.state === 'stored') {
      const goesOn = fate.earlier && (await this.goesOn(form, fate.reply.result));
      return goesOn ? undefined : this.finish(form, fate.reply, fate.unheard);
    }
    this.problem.set(whyNot(fate));
    // It may be stored, or was refused for what a colleague has done: lists read their rows again.
    if (fate.state !== 'unsent') changes.note();
    if (fate.state !== 'refused') return;
    // Of several reasons the others would go with the first one that is mended.
    if (fate.reasons.length === 1) untilFilled(form, this.problem);
    await this.refused(fate.reply, fate.reasons);
  }

  private deliver(form: FormModel): Promise<Fate> {
    let prepared: Row | undefined;
    const prepare = async () => {
      prepared = await this.prepare(form);
      return prepared && { ...this.sentOf(prepared), form: this.typed(form) };
    };
    return deliver<SentRecord>({
      before: this.sent.get(),
      now: async () => ((await this.stands()) ? prepare() : undefined),
      mark: async sent => {
        this.sent.set(sent);
        this.keep();
        await this.draft?.settled();
      },
      send: () => this.send(prepared!),
      renew: async () => {
        const { consent } = this;
        const { given } = consent;
        if (!(await this.stands()) || !(await this.isAgreed())) return undefined;
        // What was paid, or signed, holds for the record that he has read.
        return consent.given === given ? { ...this.sentOf(prepared!), form: this.typed(form) } : prepare();
      },
      find: this.find,
      list: this.listed,
      ask: like => isItThere(this.io, like, found => this.nameOf(found)),
    });
  }

  private sentOf(prepared: Row): Omit<SentRecord, 'at'> {
    const { document, opened, lines, footers, names } = this.session;
    const session = keyText(document?._key);
    const { period } = this;
    if (!this.storedKey)
      return { period, session, body: { ...this.trace(), [names.lines]: lines.map(goodsOf) } };
    const now = {
      ...this.changed(prepared),
      [names.lines]: lines.map(pricedOf),
      ...(names.footers && { [names.footers]: footers.map(pricedOf) }),
    };
    return { period, session, stamp: this.stampOf(opened!), changed: changedSince(opened!, now) };
  }

  /** Why a stored record can't be changed any more, as it is now. */
  protected closedBy(_now: Row): string | undefined {
    return undefined;
  }

  /**
   * The last check before a record is paid or saved. What had come in unheard is looked for, what a colleague has changed in a
   * stored one is taken over, and the user reads what he hasn't read yet. False: nothing can be sent now.
   */
  readonly isUpToDate = async (): Promise<boolean> => {
    const { session, scans } = this;
    for (;;) {
      if (!(await session.heard()) && !session.state.ended) {
        this.problem.set(whyNot({ state: 'unsent' }));
        return false;
      }
      await this.doubled.corrected;
      // Codes that turn out to be in stand in its lines: there he takes them out if he still wants to do without.
      for (const { id, entry } of scans.scans.get()) if (session.wasDone(entry)) scans.drop(id);
      if (!(await this.stands()) || !(await this.isAgreed())) return false;
      if (!this.storedKey) return this.sourceStands();
      const read = await session.peek();
      const now = resultOf(read);
      const why = now ? this.closedBy(now) : reasonOf(read, OLD);
      if (!now || why) {
        // A colleague may have deleted, cancelled or booked it.
        if (read.state !== 'unknown') changes.note();
        this.problem.set(translate._(why!));
        return false;
      }
      if (this.stampOf(now) === this.stampOf(session.opened!))
        return (await this.clashesDecided()) && this.sourceStands();
      // A colleague can change it again while the user reads that, so we look once more.
      if (!(await this.restore(true))) return false;
    }
  };
  /** The record, or what a new one was made from, may have been carried on by somebody else: the user decides then. */
  protected async sourceStands(): Promise<boolean> {
    return true;
  }

  /** Looks for a save that nobody has answered. Nothing in `own`: it isn't stored. Undefined: nobody can tell now. */
  private find = async (sent: SentRecord): Promise<Traces | undefined> => {
    const { session } = this;
    // A save ends the session. If the session is still open, nothing was stored.
    if (sent.session === keyText(session.document?._key) && !session.state.ended) {
      if (await session.refresh()) return { own: [] };
      if (!session.state.ended) return undefined;
    }
    const { stamp, changed, body = {}, period } = sent;
    const get = async ({ _key }: Row) => resultOf(await session.peek(_key, period));
    const table = { list: this.listed, get };
    if (!changed) return tracesOf(inPeriod(this.io, period).call, table, { ...sent, body });
    const now = resultOf(await session.peek());
    if (!now || this.stampOf(now) === stamp) return now && { own: [] };
    // One that a colleague has overwritten counts as missing: it is made anew, and its user says whose value counts. A session gives the
    // record a key of its own.
    return tracesOfChange({ ...now, _key: this.storedKey }, changed);
  };

  /** Opens the list of such records, the newest first, with the amount that tells them apart. */
  check(): void {
    const [screenName, amount] = this.list!;
    void this.io.open(screenName, { screenName, newest: ['_cdate', amount] });
  }

  private async finish(form: FormModel, reply: WsReply<any>, unheard?: Row): Promise<void> {
    const key = reply.key ?? keyOf(reply.result) ?? this.storedKey;
    changes.note();
    if (hasKey(key) && this.props.parameters?.isCallbackActive)
      navigation.answer(this.props.componentId, { key }, true);
    // The record is stored: from here on no copy is written, as it would be offered again and stored a second time.
    this.isReady = false;
    this.isClosed = true;
    try {
      // The copy is removed after the message: if the app is closed before, the next visit finds the record and does
      // what comes after a save.
      if (unheard) await this.tellFound(unheard, this.sent.get()!);
      // Read while it was on its way: nobody has decided to leave these out.
      const late = this.scans.scans.get().filter(scan => !scan.leftOut);
      if (late.length) await tellMissing(this, late);
      await this.draft?.forget();
      await this.finished(form, reply, key);
    } catch (error) {
      console.error(error);
      this.io.say(`${translate._(AFTER)} ${(error as Error).message}`, 'Error');
    }
    this.close();
  }

  // ---- leave --------------------------------------------------------------------------------------

  private get steps(): number {
    return this.session.whole.steps.filter(step => !step.quiet).length;
  }

  /** A new day has begun. */
  newDay = async (): Promise<void> => {};

  /** Nothing was entered in it before this day. */
  protected get isOfToday(): boolean {
    return !this.isTouched || this.begunOn === today();
  }

  /** Leaving now would lose what the user has done. */
  get isTouched(): boolean {
    return this.steps > this.begun || !!this.form?.isTouched || this.scans.scans.get().length > 0;
  }

  async leave(): Promise<void> {
    if (this.saving.get()) return;
    if (this.sent.get() && this.draft) {
      sayUnsure(this.io);
      this.draft.release();
      return this.leaveNow();
    }
    const cancel = { ...CANCEL, ...this.props.alertParams?.alertCancelParams };
    const free = this.isViewed || !this.form || cancel.shouldPopUp === false;
    const warning = await this.warning();
    const asks = warning ?? (!free && this.isTouched && cancel.subject);
    if (asks && !(await confirm(this.io, cancel.title, asks, warning ? 'Warning' : 'Info'))) return;
    // If the user wasn't asked, he hasn't given up his changes: the copy stays.
    const isGivenUp = !free || !this.isTouched;
    this.leaveNow();
    if (!isGivenUp) return this.draft?.release();
    await this.forgotten();
    await this.draft?.forget();
  }

  /** What was opened on the server is closed there too, however the record is left. */
  private leaveNow(): void {
    for (const { id } of this.scans.scans.get()) this.scans.drop(id);
    // A session that the server no longer knows, as after a save without an answer, needs no closing.
    void this.session.forget().then(outcome => outcome && sayRefusal(this.io, outcome));
    this.close();
  }

  /**
   * Whether the copy on the device stays when the record is left: it may be stored, or was still being brought back.
   */
  protected get staysKept(): boolean {
    return !!this.sent.get() || !this.form;
  }

  /** Its screen is no longer drawn. */
  vanish(): void {
    if (this.isClosed) return;
    const { componentId } = this.props;
    const isKept = this.staysKept;
    if (this.draft) leaveBehind(this.draft, componentId, isKept);
    if (!data.session_id || navigation.isOpen(componentId)) return;
    this.isClosed = true;
    this.isReady = false;
    void this.session.forget();
    if (!isKept && !this.isViewed) void this.forgotten();
  }

  private close(): void {
    this.isClosed = true;
    this.isReady = false;
    navigation.pop(this.props.componentId);
  }
}
