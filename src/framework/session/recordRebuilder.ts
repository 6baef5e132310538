import { data } from '@/core/data';
import { ConflictQuestions } from './conflictQuestions';
import { describeQuantityChanges } from './describeChanges';
import { confirm } from './editContext';
import type { EditedItems } from './editedItems';
import type { LineId, Row } from './editingSession';
import type { EditLog } from './editLog';
import type { RecordDraft } from './recordDraft';
import type { SessionRecord } from './sessionRecord';

const SAVE_FIRST = 'Son kaydınıza yanıt gelmemişti. Devam etmeden "Kaydet"e basın: önce sunucuda aranır.';
const TRIES_PER_QUESTION = 3;

/** Rebuilds an open record in a new session, and asks the user about what differs then. */
export class RecordRebuilder<H extends RecordDraft> {
  /** Set while the record is being rebuilt. Gives false if the user wants to look at the result first. */
  underWay?: Promise<boolean>;
  /** The record before it is rebuilt. Drafts contain this until the user has seen what was lost. */
  stateBefore?: {
    draftHead: H;
    editLog: EditLog;
    editedItems: EditedItems;
    hadUnsavedChanges: boolean;
  };
  private readonly conflictQuestions: ConflictQuestions;

  constructor(
    private readonly record: Pick<
      SessionRecord<any, H, any>,
      | 'app'
      | 'session'
      | 'context'
      | 'changeQueue'
      | 'form'
      | 'isClosed'
      | 'hasUnsavedChanges'
      | 'unconfirmedSave'
      | 'saveChecks'
      | 'describeForDraft'
      | 'confirmRebuilt'
      | 'resolveFormConflicts'
      | 'cannotOpenText'
      | 'refreshHeader'
      | 'onSessionChange'
    >,
  ) {
    this.conflictQuestions = new ConflictQuestions(record);
  }

  /**
   * Makes sure that the server has an open editing session: if it has ended, rebuilds the record in a new one, which
   * may ask the user. Waits if that is under way. Returns false if the record is closed, the rebuilding failed, or he
   * wants to look at the result first; he knows why.
   */
  async ensureSession(): Promise<boolean> {
    const { record } = this;
    if (record.isClosed) return false;
    const goesOn = await (record.session.state.ended ? this.rebuild() : this.underWay);
    return goesOn !== false && !record.session.state.ended;
  }

  /**
   * Call it before each change of the user. Does the same as `ensureSession`, but if the session ended with a save that
   * got no answer, doesn't rebuild the record: tells the user to press save first.
   */
  readonly ensureSessionForEdit = async (): Promise<boolean> => {
    const { session, unconfirmedSave, app } = this.record;
    if (!session.state.ended || !unconfirmedSave.get()) return this.ensureSession();
    app.showMessage(SAVE_FIRST, 'Warning');
    return false;
  };

  /**
   * Rebuilds the record in a new editing session with the user's changes, or waits if that is under way. Shows him what
   * was lost, and asks about values that a colleague has changed, too. Returns false if he wants to look at the result
   * first, or if it failed, which he knows. `changedByColleague`: it is done to take over a colleague's changes.
   */
  rebuild({ changedByColleague = false } = {}): Promise<boolean> {
    if (this.underWay) return this.underWay;
    const { record } = this;
    const draftHead = record.describeForDraft() as H;
    this.stateBefore = {
      draftHead,
      editLog: record.session.editLogWithUnanswered,
      editedItems: record.session.editedItems,
      hadUnsavedChanges: record.hasUnsavedChanges,
    };
    this.underWay = this.repeatChanges(draftHead, undefined, changedByColleague).then(result => {
      this.underWay = undefined;
      this.stateBefore = undefined;
      record.refreshHeader();
      record.onSessionChange();
      return result === 'go on';
    });
    return this.underWay;
  }

  /**
   * Repeats the user's changes in a new session, shows him what was lost, and asks about values that a colleague has
   * changed, too. `log`: a draft's changes; if not given, the present ones. Returns "look" if he wants to look at the
   * record first or leaves a question; undefined, after telling him, if the record can't be opened, or if he gives up
   * on a bad connection.
   */
  async repeatChanges(
    before: H,
    log?: EditLog,
    changedByColleague = false,
  ): Promise<'go on' | 'look' | undefined> {
    const { session, app, cannotOpenText } = this.record;
    // A draft's lines have other ids.
    const linesBefore = log ? new Map<LineId, Row>() : session.linesById();
    const { document } = session;
    const { linesField } = session.protocol;
    for (let tries = 1; ; tries++) {
      const result = await session.rebuildInNewSession(log, log && (before.edited ?? { lines: [] }));
      if (result === 'refused') {
        // Without a login the user sees the login screen, where the message makes no sense.
        if (data.session_id) await app.askUser('Uyarı!', cannotOpenText, ['Tamam'], 'Warning');
        return undefined;
      }
      if (result) {
        if (!log) result.changedQuantities = describeQuantityChanges(document?.[linesField], session.lines);
        this.conflictQuestions.add(result.conflicts, line =>
          line === undefined ? document : linesBefore.get(line),
        );
        const goesOn = await this.record.confirmRebuilt(result, before, changedByColleague);
        return goesOn && (await this.resolveConflicts()) ? 'go on' : 'look';
      }
      const question = 'Kaydedilmemiş verilerin bir kısmı getirilemedi. Yeniden denensin mi?';
      const choices: [string, string] = ['Tekrar Dene', 'Vazgeç'];
      if (tries % TRIES_PER_QUESTION === 0 && !(await confirm(app, 'Uyarı!', question, 'Warning', choices)))
        return undefined;
    }
  }

  /**
   * Asks the user about each value that he and a colleague have both changed, and sets the open record to what he
   * chooses; saves nothing. Returns true without asking if there is none. False if he leaves a question or the server
   * doesn't answer: he is asked again the next time.
   */
  async resolveConflicts(): Promise<boolean> {
    const { record } = this;
    if (!(await record.resolveFormConflicts())) return false;
    if (!(await this.conflictQuestions.askAndSend(record.form))) return false;
    record.refreshHeader();
    // The user has just decided about these values, so they needn't be confirmed again.
    const { confirmed } = record.saveChecks.saveConfirmation;
    const { document, protocol } = record.session;
    if (confirmed)
      confirmed.document = { ...document, [protocol.linesField]: confirmed.document[protocol.linesField] };
    return true;
  }
}
