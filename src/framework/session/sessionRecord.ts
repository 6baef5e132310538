import { Cell } from '@/core/cell';
import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import { showNumber, toBig } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { Call } from '@/core/webservice';
import { type Scan, ScanQueue } from '../barcode/queue';
import { duringSave, refusal, showStop } from '../form/formRoad';
import type { FormModel } from '../form/model';
import type { Stage } from '../form/open';
import type { Page } from '../form/template';
import { type Io, inPeriod } from '../io';
import { Draft } from '../kept/draft';
import { type About, offerKept, tellRoom } from '../kept/offer';
import {
  EditingSession,
  entriesOf,
  type Journal,
  journalOf,
  type LineId,
  type Missing,
  type Row,
  type SessionNames,
  type Surplus,
} from './editingSession';
import { cardOf } from './lineCard';
import { confirm, type OpenRecord, type SessionRoad } from './road';

/** Opened by its session: undefined. Else why not, or that its screen closes again. */
export type Opened = readonly string[] | 'left' | undefined;

export interface Question {
  title: string;
  subject: string;
  shouldPopUp?: boolean;
}
export interface RecordProps {
  componentId: string;
  donem_kodu?: number;
  alertParams?: { alertApproveParams?: Partial<Question>; alertCancelParams?: Partial<Question> };
}

/** What the device keeps beside the session's journal. */
export interface KeptRecord extends About {
  /** Codes that were still on their way. */
  waiting: [kind: string, entry: Row][];
}

const CANCEL: Question = { title: 'Değişiklik Kaydedilmedi', subject: 'sis00250' };
const TURNS = 3;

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
  readonly page = new Cell<string | undefined>(undefined);
  /** The line that a scan or a choice touched last. */
  readonly marked = new Cell<LineId | undefined>(undefined);
  readonly session: EditingSession;
  abstract readonly road: SessionRoad;
  /** Codes on their way into the record. */
  readonly scans = new ScanQueue<Kind>((kind, rows) => this.enter(kind, rows));
  pages: Page[] = [];
  protected draft?: Draft<H>;
  protected isClosed = false;
  /** It can be worked on, and the device keeps what is done. */
  private isReady = false;
  private restoring?: Promise<boolean>;
  private wasEnded = false;
  /** Steps that it began with; what was brought back from the device is the user's own from the start. */
  private begun = -1;
  /** Codes that count more than once, and are meant to. */
  private readonly plural = new Set<string>();

  constructor(
    names: SessionNames,
    readonly props: P,
    readonly io: Io,
    call: Call,
  ) {
    this.session = new EditingSession(names, inPeriod({ ...io, call }, props.donem_kodu).call);
    this.session.shown.watch(() => this.follow());
    this.session.onSurplus = surplus => void this.tellSurplus(surplus);
    this.session.onLoss = lost => {
      const text = translate._('Silinen satırla birlikte sunucu şunu da sildi, yeniden ekleyin:');
      void io.ask('Uyarı!', `${text} ${lost.join(', ')}`, ['Tamam'], 'Warning');
    };
    this.scans.scans.watch(() => this.keep());
  }

  /** Of its copy on the device. */
  protected abstract readonly kind: string;
  abstract readonly isViewed: boolean;
  /** Of the stored record that is changed; none for a new one. */
  protected abstract readonly stamp: string | undefined;
  protected get isOffered(): boolean {
    return true;
  }
  /** Reads what belongs to it and opens its session. */
  protected abstract open(): Promise<Opened>;
  /** What a new one starts with, beside the server's own defaults. */
  protected abstract preset(): Promise<void>;
  /** Makes its form, with what an earlier visit has left of it. */
  protected abstract draw(left?: H): Promise<void> | void;
  protected abstract about(): Omit<H, 'waiting'>;
  /** Says what could not be built up again; false: the user wants to look at it before going on. */
  protected abstract differs(missing: Missing, before: H): Promise<boolean>;
  protected abstract readonly unopened: string;
  protected abstract readonly withoutCodes: string;
  /** Codes of any kind; false or the reason when they should stay where they were entered. */
  abstract enter(kind: Kind, rows: Row[]): Promise<boolean | string | Pick<Scan, 'reason'>>;
  showHeader(): void {}
  /** Sends it, once nothing is in the way. */
  protected abstract store(form: FormModel): Promise<void>;
  /** Its save had gone out when the app was closed. True: it has arrived, and nothing is left to do. */
  protected abstract hasArrived(): Promise<boolean>;
  /** The user has given it up. */
  protected async forgotten(): Promise<void> {}
  /** What somebody has to know who leaves now. */
  warning = async (): Promise<string | undefined> => undefined;

  get form(): FormModel | undefined {
    const stage = this.stage.get();
    return stage.at === 'ready' ? stage.form : undefined;
  }

  // ---- opening ------------------------------------------------------------------------------------

  async load(): Promise<void> {
    this.stage.set({ at: 'loading' });
    const opened = await this.open();
    if (opened === 'left') return this.leaveNow();
    if (opened) return this.stage.set({ at: 'failed', reasons: opened });
    const { stamp } = this;
    const left =
      this.isViewed || !this.isOffered
        ? undefined
        : await offerKept<H>(this.io, this.kind, { stamp, declined: () => this.declined() });
    if (left === 'left') return this.leaveNow();
    if (left && !(await this.buildUp(left.head, journalOf(left.list)))) {
      // What can't be built up again now stays on the device, and is offered the next time.
      left.draft.release();
      return this.leaveNow();
    }
    if (!left) await this.preset();
    if (!this.isViewed) this.draft = left?.draft ?? Draft.start(this.kind);
    if (this.draft) this.draft.onState = isKept => tellRoom(this.io, isKept);
    await this.draw(left?.head);
    this.isReady = !this.isViewed;
    if (!left) this.begun = this.steps;
    else await this.goOn(left.head);
  }

  private async goOn({ waiting, sent }: H): Promise<void> {
    for (const [kind, entry] of waiting) this.scans.add(kind as Kind, entry);
    this.keep();
    if (!sent) return;
    this.saving.set(true);
    if (await this.hasArrived()) this.leaveNow();
    this.saving.set(false);
  }

  protected async declined(): Promise<void> {}

  // ---- while it is open ---------------------------------------------------------------------------

  private follow(): void {
    const { ended } = this.session.state;
    this.keep();
    const isNews = ended === 'lost' && !this.wasEnded;
    this.wasEnded = !!ended;
    if (isNews && this.isReady) void this.restore();
  }

  protected get isWorthKeeping(): boolean {
    return this.isTouched;
  }

  /** Keeps the newest state on the device. */
  protected keep = (): void => {
    const { session, scans } = this;
    const { document, saved } = session.state;
    if (!this.isReady || this.restoring || saved || !document) return;
    if (!this.isWorthKeeping && !scans.scans.get().length) return;
    const { journal } = session;
    this.draft?.keep(() => {
      const sent = new Set(journal.steps.flatMap(step => step.fields.barkod_seri_bilgisi ?? []));
      const waiting = scans.scans.get().filter(scan => !sent.has(scan.entry) && !scan.partly);
      const head = { ...this.about(), waiting: waiting.map(({ kind, entry }) => [kind, entry]) };
      return { head: head as unknown as H, list: entriesOf(journal) };
    });
  };

  /** The server has taken in twice what was sent once. */
  private async tellSurplus({ rows, sent, added, lines }: Surplus): Promise<void> {
    const { session, io } = this;
    const code = rows.map(row => row.no ?? row.key).join(', ');
    if (this.plural.has(code)) return;
    const names = lines.map(({ line }) => cardOf(line).aciklama ?? '');
    const text =
      `${[...new Set(names)].join(', ')}: ${showNumber(sent)} ${translate._('gönderildi')}, ` +
      `${showNumber(added)} ${translate._('eklendi. Bağlantı kesilince sunucu aynı işlemi iki kez yapabilir.')}`;
    const answer = await io.ask('Uyarı!', text, ['Düzelt', 'Doğru'], 'Warning');
    if (answer === 'Doğru') this.plural.add(code);
    if (answer !== 'Düzelt') return;
    // Either the lines came twice, or their quantities did.
    if (lines.length === 2 * rows.length)
      for (const { id } of lines.slice(rows.length)) await session.deleteLine(id);
    else
      for (const { id, added: more } of lines) {
        const quantity = toBig(session.lineOf(id)?.miktar);
        if (quantity) await session.changeLine(id, 'miktar', quantity.minus(more.div(2)).toFixed());
      }
  }

  /**
   * After the session has ended: whether the record stands in a new one, and the user goes on with it. `unsaved`: it was
   * perhaps saved, and has turned out not to be.
   */
  protected renewed = async (unsaved = false): Promise<boolean> => {
    const { ended } = this.session.state;
    const goesOn = ended === 'lost' || (ended && unsaved) ? await this.restore() : await this.restoring;
    return goesOn !== false && !this.session.state.ended;
  };

  /** The server has dropped the session: the record is built up again in a new one. */
  private restore(): Promise<boolean> {
    this.restoring ??= this.buildUp(this.about() as H).then(how => {
      this.restoring = undefined;
      this.showHeader();
      this.follow();
      return how === 'go on';
    });
    return this.restoring;
  }

  /** Undefined: the record isn't there. "look": the user wants to see what has changed before going on. */
  private async buildUp(before: H, journal?: Journal): Promise<'go on' | 'look' | undefined> {
    const { session, io } = this;
    for (let turn = 1; ; turn++) {
      const missing = await session.rebuild(journal);
      if (missing === 'refused') {
        await io.ask('Uyarı!', this.unopened, ['Tamam'], 'Warning');
        return undefined;
      }
      if (missing) return (await this.differs(missing, before)) ? 'go on' : 'look';
      const question = 'Kaydedilmemiş verilerin bir kısmı getirilemedi. Yeniden denensin mi?';
      if (turn % TURNS === 0 && !(await confirm(io, 'Uyarı!', question))) return undefined;
    }
  }

  // ---- save and leave -----------------------------------------------------------------------------

  async save(): Promise<void> {
    const { form, io } = this;
    if (!form || this.isViewed || this.isClosed || this.saving.get()) return;
    await duringSave(io, this, async () => {
      const refused = refusal(form);
      if (refused) return showStop(io, this, refused);
      if (await this.allScanned()) await this.store(form);
    });
  }

  /** Codes still on their way belong to the record; those that failed may stay out only if the user says so. */
  private async allScanned(): Promise<boolean> {
    await this.scans.settled();
    const codes = this.scans.failed.map(({ entry }) => entry.no ?? entry.start).join(', ');
    const question = `${translate._(this.withoutCodes)} ${codes}. ${translate._('Bunlar olmadan kaydedilsin mi?')}`;
    return !codes || confirm(this.io, 'Uyarı!', question, 'Warning');
  }

  /** The server has it: nothing of it is kept any more, and it must not be sent again. */
  protected async stored(): Promise<void> {
    this.isReady = false;
    await this.draft?.forget();
  }

  private get steps(): number {
    return this.session.journal.steps.filter(step => !step.quiet).length;
  }

  /** Leaving now would lose what the user has done. */
  protected get isTouched(): boolean {
    return this.steps > this.begun || !!this.form?.isTouched || this.scans.scans.get().length > 0;
  }

  async leave(): Promise<void> {
    if (this.saving.get()) return;
    const cancel = { ...CANCEL, ...this.props.alertParams?.alertCancelParams };
    const free = this.isViewed || !this.form || cancel.shouldPopUp === false;
    const warning = await this.warning();
    const asks = warning ?? (!free && this.isTouched && cancel.subject);
    if (asks && !(await confirm(this.io, cancel.title, asks, warning ? 'Warning' : 'Info'))) return;
    // Where nobody is asked, nothing is given up either.
    const isGivenUp = !free || !this.isTouched;
    this.leaveNow();
    if (!isGivenUp) return this.draft?.release();
    await this.forgotten();
    await this.draft?.forget();
  }

  /** What was opened on the server is closed there too, however the record is left. */
  protected leaveNow(): void {
    for (const { id } of this.scans.scans.get()) this.scans.drop(id);
    void this.session.forget().then(outcome => {
      if (outcome?.state === 'refused') this.io.say(outcome.reasons, 'Error');
    });
    this.close();
  }

  /**
   * When all screens were closed at once: who went to the menu has agreed to lose the record. Who lost the login has
   * not, nor has anybody whose screen broke.
   */
  vanish(): void {
    if (!data.session_id) this.draft?.release();
    if (this.isClosed || !data.session_id || navigation.isOpen(this.props.componentId)) return;
    this.isClosed = true;
    this.isReady = false;
    void this.draft?.forget();
    void this.session.forget();
  }

  protected close(): void {
    this.isClosed = true;
    this.isReady = false;
    navigation.pop(this.props.componentId);
  }
}
