import { toJson } from '@/core/json';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { savedChanges } from '@/core/savedChanges';
import type { CallOutcome, ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { SearchResult } from '@/framework/sending/sendOnce';
import type { CancellableCalls } from './cancellableCalls';
import type { FormDraft } from './formDraft';
import type { FormModel } from './formModel';
import { findSent, type SentForm } from './sentForm';
import type { FormApi, FormDefinition, FormTarget, Values, WriteCall } from './types';

/** What a list, the menu or another form opens a form with. */
export interface FormOpenProps {
  mod?: 'New' | 'Modify' | 'View' | 'Copy' | 'Unknown';
  /** The list row; its `_key` names the record to open. */
  data?: Values;
  parameters?: Values;
  title?: string;
  isDataCopy?: boolean;
  isAuthView?: boolean;
  isAuthListTabChange?: boolean;
  /**
   * Called with the key of a record that turns out to have been stored by an earlier visit, whose answer was lost. The
   * opening screen may have something left to do for it. This form stays open.
   */
  onRecoveredRecord?: (key: unknown) => void;
  [more: string]: any;
}

/** Returns how the record is read and written. For an `api` such as 'scf_marka', its three usual methods. */
export const apiMethodsOf = ({ api }: FormDefinition): FormApi =>
  typeof api === 'string' ? { read: `${api}_getir`, add: `${api}_ekle`, change: `${api}_guncelle` } : api;

/**
 * Returns the outcome of a successful call without calling the server. For forms that need no server to read or save.
 */
export const createDoneOutcome = (result?: unknown): CallOutcome => ({
  state: 'done',
  reply: { code: 200, result },
});

const isServerTemplate = (template: FormDefinition['template']): template is [string, string] =>
  Array.isArray(template) && typeof template[0] === 'string';

/**
 * Saves without an answer yet although the user has stopped waiting, by `draftPurpose`. They may still be stored:
 * searching for the record proves nothing before they have ended, even if the form was closed and opened again.
 */
const unansweredSaves = new Map<string, Promise<unknown>>();
/** Whether a save for the draft's record is still under way. */
export const isBeingSaved = ({ purpose }: FormDraft): boolean => unansweredSaves.has(purpose!);

/**
 * Which record a form was opened for, and what follows from that: its template, its calls and the name of its drafts.
 * Puts nothing into the form and shows nothing; another record has another object.
 */
export class OpenedRecord {
  /** @param isCopy the record is the source of a copy */
  constructor(
    private readonly def: FormDefinition,
    private readonly props: FormOpenProps,
    readonly row: Values,
    readonly isCopy = false,
  ) {}

  /**
   * Returns the name of the server's screen template: the one that the opening screen asks for as `templateType`, if
   * the definition has it among `otherTemplates`, else the definition's first. A form that makes its pages itself gives
   * its code.
   */
  get templateName(): string {
    const { template, otherTemplates, code } = this.def;
    const { templateType } = this.props;
    if (otherTemplates?.includes(templateType)) return templateType;
    return isServerTemplate(template) ? template[0] : code;
  }

  get target(): FormTarget {
    const screenParams = this.props.parameters ?? {};
    const key = this.def.recordKey ? this.def.recordKey(this.row, screenParams) : this.row._key;
    return { key: keyOf(key), row: this.row, screenParams, isCopy: this.isCopy };
  }

  /** Asks the server for the template's pages, unless the definition makes them itself. */
  async fetchPages(app: AppServices): Promise<CallOutcome> {
    const { template } = this.def;
    if (isServerTemplate(template)) {
      const args = { screen_name: this.templateName, screen_type: template[1], params: {} };
      return app.callServer('sis_dinamik_ekran_getir', args);
    }
    if (typeof template !== 'function') return createDoneOutcome(template);
    const made = await template(this.target, app);
    return made && 'state' in made ? made : createDoneOutcome(made);
  }

  /**
   * Asks the server for the record. Without a method `get` it is the row from which the form was opened. After a
   * refusal open lists fetch their rows again, because a colleague may have deleted the record.
   */
  async fetch(app: AppServices, get = apiMethodsOf(this.def).read): Promise<CallOutcome> {
    if (!get) return createDoneOutcome(this.row);
    const outcome = await (typeof get === 'string'
      ? app.callServer(get, { key: this.target.key })
      : get(this.target, app.callServer));
    if (outcome.state === 'refused') savedChanges.reloadLists();
    return outcome;
  }

  /**
   * Sends the record once, to be added, copied or changed. "unknown" if the user stops waiting, though it may still be
   * stored; if he had stopped before, nothing is sent.
   */
  send(
    form: FormModel,
    body: Values,
    callServer: ServerCall,
    cancellableCalls: CancellableCalls,
  ): Promise<CallOutcome> {
    const { add, change = add, copy = add } = apiMethodsOf(this.def);
    const writeCall: WriteCall = form.isCopy ? copy : form.isNew ? add : change;
    if (cancellableCalls.areCancelled) return Promise.resolve({ state: 'unknown', unsent: true });
    const answer =
      typeof writeCall === 'string'
        ? callServer(writeCall, { kart: body })
        : writeCall(body, form, callServer);
    const { draftPurpose } = this;
    const forgetSave = () =>
      unansweredSaves.get(draftPurpose) === answer && unansweredSaves.delete(draftPurpose);
    unansweredSaves.set(draftPurpose, answer);
    answer.then(forgetSave, forgetSave);
    return cancellableCalls.waitOrCancel(answer, { state: 'unknown' });
  }

  /**
   * Searches the server for an earlier save that got no answer, after waiting for the call that sent it to end.
   * Undefined if the server can't tell now.
   * @param isStored it is known to be stored, so only the record is looked for
   */
  async findUnconfirmed(
    sent: SentForm,
    key: unknown,
    isStored: boolean | undefined,
    callServer: ServerCall,
    cancellableCalls: CancellableCalls,
  ): Promise<SearchResult | undefined> {
    const ended = Promise.allSettled([unansweredSaves.get(this.draftPurpose)]).then(() => {});
    await cancellableCalls.waitOrCancel(ended, undefined);
    return findSent(callServer, this.def.api, { ...this.target, key }, sent, isStored);
  }

  /**
   * Returns the name under which this form's drafts are stored on the device. A stored record has its own. New records
   * of a form share one, so that an unconfirmed save for one customer is also looked for when the form is opened for
   * the next (not if the definition has its own `findSent`).
   */
  get draftKind(): string {
    return apiMethodsOf(this.def).findSent || hasKey(this.target.key)
      ? this.draftPurpose
      : toJson([this.def.code, this.templateName]);
  }

  /**
   * Returns a text that names what the form was opened for: the same text for the same record (a copy of it has
   * another), and for new records with the same screen parameters, such as the customer. Dates in them don't count, so
   * that a draft is found on the next day, too.
   */
  get draftPurpose(): string {
    const { key, screenParams, isCopy } = this.target;
    const lasting = Object.entries(screenParams)
      .map(([name, value]) => [name, keyText(keyOf(value))] as const)
      .filter(([, text]) => text && !/^\d{4}-\d\d-\d\d/.test(text));
    const record = hasKey(key) ? [keyText(key), isCopy] : lasting.sort();
    return toJson([this.def.code, this.templateName, record]);
  }

  /** Whether the draft belongs to this record, or to a new one with the same purpose. */
  owns = ({ purpose }: FormDraft): boolean => purpose === this.draftPurpose;
}
