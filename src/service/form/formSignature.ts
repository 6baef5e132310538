import { keyOf, sameKey } from '@/core/keys';
import type { ServiceFormRow, ServiceStep } from '@/core/records/service';
import { savedChanges } from '@/core/savedChanges';
import { isDoneWithin } from '@/core/timeout';
import { translate } from '@/core/translate';
import type { FormModel } from '@/framework/form/formModel';
import type { FormValues } from '@/framework/form/types';
import { failureText } from '@/framework/sending/sendOnce';
import { type ServiceFormValues, STEP } from '../fields';
import { requiresSignature } from '../serviceSteps';
import {
  type AskForSignature,
  cleanUpSignature,
  contentToSign,
  decideOnSignature,
  deleteExtraCopies,
  obtainSignature,
  type PendingSignature,
  sendSignature,
} from '../signature';
import { cleanUpEarlierSignatures, signOlderForm, signSavedForm } from '../signSavedForms';
import type { OpenServiceForm } from './openServiceForm';
import { expectedRow } from './summary';

/** Message when the signature or the form hasn't reached the server. */
export const NOT_SAVED =
  'Sunucudan yanıt alınamadı, servis formu kaydedilmedi. Girdikleriniz ve imza duruyor; bağlantı gelince tekrar kaydedin.';

/** How long the customer waits with the pen in his hand until the form's present total is read. */
const MAX_WAIT_MS = 10_000;

/**
 * The customer's signature for an open service form, if the form's step requires one.
 *
 * A stored form is signed before each save, and the signature is sent first: without it the form isn't saved. A new
 * form or a copy has no key on the server yet, so the customer signs after the save.
 */
export class FormSignature {
  /** The signature for the next save. Undefined if the customer hasn't signed yet. Stored in the form's draft. */
  pending?: PendingSignature;
  /** For a new form or a copy. Stays true if an earlier try of its save turns out to be stored. */
  private readonly isTakenAfterSave: boolean;

  constructor(
    private readonly record: OpenServiceForm,
    private readonly askForSignature: AskForSignature,
  ) {
    this.isTakenAfterSave = record.isNew || record.isCopy;
  }

  /** Returns the step at which a form with these values is, if it requires a signature. */
  private stepToSign(
    values: Pick<FormValues<ServiceFormValues>, typeof STEP> | ServiceFormRow,
  ): ServiceStep | undefined {
    const step = this.record.steps.find(one => sameKey(one._key, keyOf(values[STEP])));
    return requiresSignature(step) ? step : undefined;
  }

  /**
   * Whether the stored form has left the step at which this signature was given, because a colleague has changed it
   * since. Then the signature stays valid for that step.
   */
  private hasMovedOn = ({ from }: PendingSignature): boolean =>
    !sameKey(from, keyOf(this.record.session.documentAtOpen![STEP]));

  // ---- before the save ----------------------------------------------------------------------------

  /**
   * Lets the customer sign if a stored form's step requires that and he hasn't signed for this step and total yet.
   * Returns false if he doesn't sign. Discards a signature for another step. Doesn't send the new one: `send` does.
   */
  async ensureSigned(): Promise<boolean> {
    if (this.isTakenAfterSave) return true;
    const { record, askForSignature } = this;
    const { session, draftWriter } = record;
    const { app } = record.context;
    const form = record.form!;
    const stepKey = this.stepToSign(form.values)?._key;
    const from = keyOf(session.documentAtOpen![STEP]);
    const previous = this.pending;
    if (previous && !sameKey(previous.process, stepKey)) {
      const hasMovedOn = this.hasMovedOn(previous);
      if (!hasMovedOn) await this.discard();
      this.pending = undefined;
      if (hasMovedOn) await signOlderForm(app, askForSignature, { ...previous, from: undefined });
    }
    if (!stepKey) return true;
    if (!session.areTotalsCurrent) await isDoneWithin(record.reread(), MAX_WAIT_MS);
    const row = expectedRow(record, form);
    const signature = this.pending ?? {
      form: record.storedKey,
      process: stepKey,
      from,
      ...contentToSign(row),
    };
    const mustSign = decideOnSignature(signature, row) === 'sign';
    if (mustSign && !(await obtainSignature(app, askForSignature, signature, contentToSign(row))))
      return false;
    this.pending = signature;
    draftWriter.save();
    return true;
  }

  /**
   * Sends the signature of a stored form before its save, so that it is stored once at most. Returns false if it isn't
   * stored or may not be, after showing why in the form: then don't save. If the server has refused it, discards it,
   * and the customer has to sign again; else it stays for the next try.
   */
  async send(signature: PendingSignature): Promise<boolean> {
    const { problem, draftWriter, context } = this.record;
    const updateDraft = async (change: Partial<PendingSignature>) => {
      Object.assign(signature, change);
      draftWriter.save();
      await draftWriter.draft?.waitUntilWritten();
    };
    const result = await sendSignature(context.app, signature, updateDraft);
    if (result.state === 'stored') return true;
    if (result.state === 'refused') {
      problem.set(failureText(result));
      await this.discard();
    } else problem.set(translate._(NOT_SAVED));
    return false;
  }

  /**
   * Deletes the signature from the form's draft and, if it was sent, from the server, without a question or message;
   * the customer has to sign again for the next save. On the server it stays if a colleague has moved the form on to
   * another step since. What can't be deleted now is deleted when the list of service forms is opened next.
   */
  async discard(): Promise<void> {
    const { pending, record } = this;
    if (!pending) return;
    this.pending = undefined;
    record.draftWriter.save();
    // Wait, so that a restored draft doesn't use the signature again.
    await record.draftWriter.draft?.waitUntilWritten();
    await cleanUpSignature(record.context.app, pending, this.hasMovedOn(pending) ? 1 : 0);
  }

  /**
   * Call it when the server has refused the form's save. Deletes the sent signature from the server, but keeps it in
   * the draft, so that the customer needn't sign again for the next save. Shows nothing.
   */
  async withdraw(): Promise<void> {
    const { pending, record } = this;
    if (pending?.sent && !this.hasMovedOn(pending)) await deleteExtraCopies(record.context.app, pending);
  }

  // ---- after the save -----------------------------------------------------------------------------

  /**
   * Call it when the form was saved. Its signature stays on the server, once: deletes a second copy that the network
   * has sent. Then calls `cleanUpEarlierSignatures` for those that earlier tries have left there. Returns at once, and
   * shows nothing.
   */
  cleanUpAfterSave(): void {
    const { pending, record } = this;
    const { app } = record.context;
    if (pending) void cleanUpSignature(app, pending, 1);
    void cleanUpEarlierSignatures(app, { ...record.session.documentAtOpen, _key: record.storedKey });
    this.pending = undefined;
  }

  /**
   * Lets the customer sign a new form or copy that was just saved under this key, if its step requires that. Waits
   * until he has signed, or the user has put it off or deleted the form, and reloads the lists.
   */
  async signAfterSave(form: FormModel, key: unknown): Promise<void> {
    const step = this.isTakenAfterSave && this.stepToSign(form.values);
    if (!step) return;
    const { record, askForSignature } = this;
    const content = contentToSign(expectedRow(record, form));
    await signSavedForm(record.context.app, askForSignature, { form: key, process: step._key, ...content });
    savedChanges.reloadLists();
  }

  /**
   * Lets the customer sign a new form or copy whose save got no answer and turned out to be stored, if its step
   * requires that. Asks the user first whether to do it now; else it is left for later. `found`: the form as the server
   * lists it.
   */
  async signRecoveredForm(found: ServiceFormRow): Promise<void> {
    const step = this.isTakenAfterSave && this.stepToSign(found);
    if (!step) return;
    const toSign = { form: found._key, process: step._key, ...contentToSign(found) };
    await signOlderForm(this.record.context.app, this.askForSignature, toSign);
    savedChanges.reloadLists();
  }
}
