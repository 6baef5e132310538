import { defaultWarehouseIn } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import type { EditedServiceForm } from '@/core/records/service';
import { createTakeLatest } from '@/core/takeLatest';
import { nextTimestamp } from '@/core/timestamp';
import type { CallOutcome } from '@/core/webservice';
import { type Page, toServerValue, valueName } from '@/framework/form/template';
import type { FieldRule, Form, FormPatch, NewValues } from '@/framework/form/types';
import {
  ACCOUNT,
  BRANCH,
  DEPARTMENT,
  DEVICE,
  FORM_TYPE,
  type ServiceFormValues,
  STEP,
  WAREHOUSES,
} from '../fields';
import { isFirstStep, stepsOfType } from '../serviceSteps';
import {
  addressValues,
  askForAccountOfDevice,
  changeAccount,
  type PhoneNumbers,
  phoneValues,
  pickFields,
} from './customer';
import type { OpenServiceForm } from './openServiceForm';
import { computeTotals, UNKNOWN_TOTALS } from './summary';

/** Name of the page that shows the totals. */
export const TOTALS_PAGE = 'Alt Toplamlar';
const TOTALS_NOT_READ = 'Toplamlar okunamadı.';
/** Fields whose change has other consequences than being sent to the editing session. */
const FIELDS_WITH_OWN_RULE: string[] = [ACCOUNT, DEVICE, FORM_TYPE, STEP, BRANCH, 'adres1'];

/**
 * Returns the rules that run when the user changes the form's header. They send each change to the editing session, and
 * set what follows from it, such as the customer's address. For a new device they ask whose it is, and for a new step
 * they show its instructions. `pages`: the server's template.
 */
export function createHeaderRules(
  service: OpenServiceForm,
  pages: readonly Page[],
): FieldRule<ServiceFormValues>[] {
  const { session, context, changeQueue } = service;
  /** Returns the record as the server has it. {} before it is open. */
  const currentDocument = (): Partial<EditedServiceForm> => session.document ?? {};
  const headerFields = pages
    .filter(page => !page.tagname && page.pagename !== TOTALS_PAGE)
    .flatMap(page => page.alanlar.map(one => valueName(one.fieldname)));
  /**
   * Sends a header value to the session, after all earlier changes and scanned codes, and returns the answer. Shows no
   * refusal; the answer's values are in `currentDocument()` then.
   */
  const sendValue = (name: string, value: unknown): Promise<CallOutcome<any>> =>
    changeQueue.enqueue(
      nextTimestamp(),
      () => session.changeHeader(name, value, {}, { isAutomatic: true }),
      true,
    );
  /** Waits for a call that is under way and returns its answer. Until then the form shows that it is waiting. */
  const trackCall = <T>(call: Promise<T>): Promise<T> => service.form?.trackCall(call) ?? call;
  /**
   * Begins to send a choice and the values derived from it to the session, and returns the patch that shows these
   * values at once. A derived value that the user has changed since the choice isn't sent, and stays as he has set it.
   * `shownNotice`: a notice that the user is reading; the rule ends when he has closed it and everything is sent.
   */
  function applyChoice(
    form: Form<ServiceFormValues>,
    chosenField: keyof ServiceFormValues,
    value: unknown,
    derivedValues: NewValues<ServiceFormValues>,
    shownNotice?: Promise<unknown>,
  ): FormPatch<ServiceFormValues> {
    const valuesToSend = Object.entries(derivedValues).filter(
      ([name]) => form.lastSetByUser(chosenField, name) !== name,
    );
    const changes = [[chosenField, value] as const, ...valuesToSend].map(([name, one]) =>
      sendValue(name, keyOf(one) ?? 0),
    );
    return { set: derivedValues, later: Promise.all([shownNotice, ...changes]).then(() => undefined) };
  }
  const takeLatest = createTakeLatest();
  return [
    // All other fields are only sent.
    {
      on: headerFields.filter(name => !FIELDS_WITH_OWN_RULE.includes(name)),
      run: async (form, _io, { field: name, value }) => {
        const widget = pages.flatMap(page => page.alanlar).find(one => valueName(one.fieldname) === name);
        await sendValue(
          name,
          toServerValue(widget?.widgettype, form.values[name as keyof ServiceFormValues] ?? value),
        );
      },
    },
    {
      on: ACCOUNT,
      run: async (_f, _io, { value }) => ({
        set: await trackCall(changeAccount(service, value, service.form?.timeOf(ACCOUNT))),
      }),
    },
    {
      on: 'adres1',
      run: async (form, _io, { value, row }) => {
        const { adres1: previousAddress } = currentDocument();
        const outcome = await trackCall(sendValue('adres1', keyOf(value) ?? 0));
        if (!hasKey(keyOf(value))) return { set: { adres2: '', adres3: '' } };
        if (outcome.state !== 'done') return undefined;
        // In a stored form nobody knows who has entered a phone number: one that isn't the old address's was typed.
        const isTyped = (name: keyof PhoneNumbers) =>
          form.mode === 'New' || form.isCopy
            ? form.lastSetByUser(name)
            : form.values[name] && form.values[name] !== previousAddress?.[name];
        const phones = Object.entries(phoneValues(row ?? value, currentDocument())).filter(
          ([name]) => !isTyped(name as keyof PhoneNumbers),
        );
        return { set: { ...addressValues(currentDocument()), ...Object.fromEntries(phones) } };
      },
    },
    {
      on: DEVICE,
      run: async (f, _io, { value, row }) => {
        const sending = trackCall(sendValue(DEVICE, keyOf(value) ?? 0));
        const { form } = service;
        // Don't ask for the customer if the form was opened for a visit, or his code is being looked up.
        const isAccountGiven = f.screenParams.fromDagitim || form?.pendingLookup(ACCOUNT);
        const account = !isAccountGiven && (await askForAccountOfDevice(context.app, row ?? value));
        if (account) form?.setAsUser(ACCOUNT, account, account);
        const { state } = await sending;
        const seribilgi = hasKey(keyOf(value)) ? (currentDocument().seribilgi ?? '') : '';
        const warranty =
          state === 'done' && pickFields(currentDocument(), ['garantikapsaminda', 'bitistarihi']);
        return { set: { seribilgi, ...warranty } };
      },
    },
    {
      on: FORM_TYPE,
      run: (form, _io, { value }) => {
        const stepsOfForm = stepsOfType(service.steps, value);
        const step = stepsOfForm.find(isFirstStep) ?? stepsOfForm[0];
        const department = step && service.departmentOf(step);
        return applyChoice(form, FORM_TYPE, value, {
          [STEP]: step?._key ?? null,
          ...(department && { [DEPARTMENT]: department }),
        });
      },
    },
    {
      on: STEP,
      run: (form, _io, { value }) => {
        const step = service.steps.find(one => sameKey(one._key, keyOf(value)));
        const note = isYes(form.parameter('shy.servisformu.surecnotugoster')) && step?.note;
        const shownNotice = note
          ? context.app.askUser(`Uyarı: ${step!.aciklama}`, note, ['Tamam'], 'Information')
          : undefined;
        const department = step && service.departmentOf(step);
        return applyChoice(form, STEP, value, department ? { [DEPARTMENT]: department } : {}, shownNotice);
      },
    },
    {
      on: BRANCH,
      run: (form, _io, { value }) => {
        const warehouse = defaultWarehouseIn(value);
        return applyChoice(
          form,
          BRANCH,
          value,
          warehouse ? Object.fromEntries(WAREHOUSES.map(name => [name, warehouse])) : {},
        );
      },
    },
    // Shows the totals when the form or the page with the totals is opened.
    {
      on: ['open', `tab:${TOTALS_PAGE}`],
      run: (form, _io, { field: event }) => {
        const totals = () => computeTotals(currentDocument(), form.lines('m_alinanhizmetler'));
        if (event === 'open' || form.mode === 'View') return { set: totals() };
        // Not awaited: scanned codes wait until the form's rules are done, so both would wait for each other.
        void takeLatest(trackCall(service.scanQueue.waitUntilSent().then(session.rereadRecord)), isRead => {
          if (!isRead) return context.app.showMessage(TOTALS_NOT_READ, 'Warning');
          for (const [name, value] of Object.entries(totals())) service.form?.setAsForm(name, value);
        });
        // Old totals aren't shown while new ones are being read.
        const areTotalsFinal =
          session.areTotalsCurrent && !session.state.pendingCalls && !service.scanQueue.codes.get().length;
        return { set: areTotalsFinal ? totals() : UNKNOWN_TOTALS };
      },
    },
  ];
}
