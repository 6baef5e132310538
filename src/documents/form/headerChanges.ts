import { hasKey, keyOf, sameKey } from '@/core/keys';
import type { CashBox } from '@/core/records/cash';
import { type CallOutcome, resultOf } from '@/core/webservice';
import { isSameValue } from '@/framework/sending/compare';
import {
  askServerQuestion,
  callWithRetry,
  keyOrZero,
  type ServerQuestion,
  serverQuestionsIn,
  showRefusal,
} from '@/framework/session/editContext';
import type { Row } from '@/framework/session/editingSession';
import type { DocumentContext, DocumentSession } from '../documentContext';
import { headerValue } from '../documentSession';
import { hasRef, isNewOrCopy, returnedLineField, sameRef } from '../documentSetup';
import { askWhichCurrency, askWhichDocumentRate, currentRates, updateRatesToDate } from './exchangeRates';
import { isAccountFixed } from './fieldStates';
import { confirmPlanPrices, fetchMayHaveAgreedPrices, PLAN_TITLE } from './planPrices';

/** Which lines get the header's new value: all, only those without one, or none (`tsifm_cancel`). */
type LinesToUpdate = 'tsifm_all' | 'tsifm_empty' | 'tsifm_cancel';

const PAYMENT_PLAN = '_key_scf_odeme_plani';
const SALESPERSON = '_key_scf_satiselemani';
const BRANCH = '_key_sis_sube_source';
const CASH_BOX = '_key_scf_kasa';
const ACCOUNT = '_key_scf_carikart';

/** The server's question whether the lines get the prices of the payment plan that a new account has brought. */
const PLAN_PRICES = 'indirim_odeme_plani';

const MAY_HAVE_OLD_PRICES =
  'Fiyatlar yeni ödeme planına göre değişmemiş olabilir. Başka bir plan seçip geri alın.';

/** Returns the key of the document's payment plan, 0 if it has none. */
const planKeyIn = ({ document }: DocumentSession) => keyOrZero(keyOf(document?.[PAYMENT_PLAN]));

/**
 * Asks the user what the server wants to know about a header change, such as whether a payment plan's prices count.
 * Returns true only if he agrees, false if he leaves; a notice always gives true, and so do a plan's prices if nobody
 * can have agreed on others. `planBefore`: the payment plan before the change.
 */
async function askHeaderQuestion(
  context: DocumentContext,
  field: string,
  question: ServerQuestion,
  planBefore: unknown,
): Promise<boolean> {
  const { app } = context;
  if (question.name === PLAN_PRICES)
    return (
      !(await fetchMayHaveAgreedPrices(context, planBefore)) ||
      !!(await confirmPlanPrices(context, question.value))
    );
  if (question.name === 'indirim') return askServerQuestion(app, question, 'İndirim!');
  const changesWarehouse = field.startsWith('_key_sis_depo') || field.startsWith('_key_sis_sube');
  return askServerQuestion(app, question, changesWarehouse ? 'Kalemlerin Depoları Değişecek!' : 'Cari Kart');
}

/**
 * Sends a header change, asks the user what the server wants to know about it, and sends it again with his answers.
 * Shows a refusal. Returns the last outcome, "unknown" if he gives up for lack of an answer. `isOvertaken`: returns
 * whether he has changed the field again; then the questions are left out.
 */
export async function sendHeaderChange(
  context: DocumentContext,
  field: string,
  value: unknown,
  params: Row = {},
  isOvertaken = async () => false,
): Promise<CallOutcome<any>> {
  const { session, app } = context;
  const planBefore = planKeyIn(session);
  let outcome = await callWithRetry(context, () => session.changeHeader(field, value, params));
  // The user has typed a withholding rate: don't offer him the usual one.
  const answered = new Set(field === 'stopajyuzde' ? ['stopaj_uygula'] : []);
  for (;;) {
    showRefusal(app, outcome);
    // The newer value will bring its own questions.
    if (outcome.state !== 'done' || (await isOvertaken())) return outcome;
    const questions = serverQuestionsIn(outcome.reply).filter(({ name }) => !answered.has(name));
    const isAsked = answered.has(PLAN_PRICES) || questions.some(({ name }) => name === PLAN_PRICES);
    // The server may not ask if the new account's plan has no prices of its own, or the earlier plan went with its account.
    const asksItself =
      !isAsked && field === ACCOUNT && session.lines.length > 0 && !sameKey(planBefore, planKeyIn(session));
    if (asksItself)
      questions.push({ name: PLAN_PRICES, value: planKeyIn(session), text: '', isNotice: false });
    const answers: Row = {};
    let plan: unknown;
    for (const question of questions) {
      answered.add(question.name);
      const yes = await askHeaderQuestion(context, field, question, planBefore);
      if (question.isNotice || (asksItself && question.name === PLAN_PRICES && !yes)) continue;
      answers[question.name] = yes;
      if (question.name === PLAN_PRICES) plan = question.value;
      if (question.name === 'indirim') plan ??= planKeyIn(session);
    }
    if (!Object.keys(answers).length) return outcome;
    const declined =
      Object.values(answers).includes(false) && (answers.indirim ?? answers[PLAN_PRICES]) !== undefined;
    const declinedParams = declined ? { update_kalemler: 'tsifm_cancel', mobilindirimPrm: true } : {};
    outcome = await callWithRetry(context, () =>
      plan !== undefined && field !== PAYMENT_PLAN
        ? session.changeHeader(PAYMENT_PLAN, plan, { ...declinedParams, ...answers })
        : session.changeHeader(field, value, { ...params, ...declinedParams, ...answers }),
    );
    // The document shows the new plan already, so the user would believe that it has its prices.
    if (answers[PLAN_PRICES] && outcome.state !== 'done' && !session.state.ended)
      await app.askUser(PLAN_TITLE, MAY_HAVE_OLD_PRICES, ['Tamam'], 'Warning');
  }
}

/**
 * Sends the document's new salesperson, after asking which lines get him, too: all, those without one or, by "Vazgeç",
 * none. Without lines doesn't ask. An empty `key` removes him. Returns false if the user leaves the question or the
 * change fails, of which he is told: then the old one stays.
 */
export async function changeSalesperson(context: DocumentContext, key: unknown): Promise<boolean> {
  const { app, session } = context;
  const change = async (scope: LinesToUpdate) =>
    (await sendHeaderChange(context, SALESPERSON, keyOrZero(key), { update_kalemler: scope })).state ===
    'done';
  if (!session.lines.length) return change('tsifm_all');
  const title = 'Satış Elemanı Değişikliği!';
  const answer = hasKey(key)
    ? await app.askUser(
        title,
        'Tüm kalemlerin mi yoksa sadece satış elemanı olmayan kalemlerin mi satış elemanı değiştirilsin?',
        ['Hepsi', 'Olmayanlar', 'Vazgeç'],
        'WarningMulti',
      )
    : await app.askUser(title, 'Kalemlerin satış elemanı silinsin mi?', ['Tamam', 'Vazgeç'], 'Warning');
  const scope = linesToUpdateFor(answer);
  return scope ? change(scope) : false;
}

/** Returns which lines the pressed button stands for. Undefined if the user has left the question. */
const linesToUpdateFor = (answer: string | undefined): LinesToUpdate | undefined =>
  (({ Hepsi: 'tsifm_all', Tamam: 'tsifm_all', Olmayanlar: 'tsifm_empty', Vazgeç: 'tsifm_cancel' }) as const)[
    answer as 'Hepsi'
  ];

/**
 * Sends the document's new payment plan, after asking which lines get it ("Vazgeç": none) and whether its prices count.
 * If nobody can have agreed on other prices, all lines get it with its prices, and the user is only asked about lines
 * that have a plan of their own. Returned lines keep the price of their sale. An empty `key` removes the plan. Returns
 * false if the user leaves a question or the change fails, of which he is told: then the old plan stays.
 */
export async function changePaymentPlan(context: DocumentContext, key: unknown): Promise<boolean> {
  const { app, setup, session } = context;
  const send = async (params: Row) =>
    (await sendHeaderChange(context, PAYMENT_PLAN, keyOrZero(key), params)).state === 'done';

  if (!session.lines.length) return send({ update_kalemler: 'tsifm_all' });
  const planBefore = planKeyIn(session);
  // Returned goods keep the price that was paid.
  const keepsPrices = session.lines.some(line => hasRef(line[returnedLineField(setup)]));
  const mayChoose = keepsPrices || (await fetchMayHaveAgreedPrices(context, planBefore));
  const haveLinesPlan = session.lines.some(
    ({ [PAYMENT_PLAN]: its }) => hasRef(its) && (mayChoose || !sameRef(its, planBefore)),
  );
  if (!haveLinesPlan && keepsPrices) return send({ update_kalemler: 'tsifm_all' });
  const question =
    'Tüm kalemlerin mi yoksa sadece ödeme planı olmayan kalemlerin mi ödeme planı değiştirilsin?';
  const answer = haveLinesPlan
    ? await app.askUser(PLAN_TITLE, question, ['Hepsi', 'Olmayanlar', 'Vazgeç'], 'WarningMulti')
    : 'Hepsi';
  const scope = linesToUpdateFor(answer);
  if (!scope) return false;
  if (scope === 'tsifm_empty') return send({ update_kalemler: scope });
  if (answer !== 'Hepsi') return send({ update_kalemler: scope, mobilindirimPrm: !keepsPrices });
  // The plan can also change the lines' prices: that is asked separately.
  const mobilindirimPrm = !keepsPrices && (!mayChoose || (await confirmPlanPrices(context, key)));
  return mobilindirimPrm === undefined ? false : send({ update_kalemler: scope, mobilindirimPrm });
}

/** Fields that are emptied with the field that they were filled in from. */
const DEPENDENT_FIELDS: Record<string, string[]> = {
  _key_scf_sevkaraci: ['surucutelefon', 'surucuad', 'surucutckimlikno', 'sevkaraciplaka'],
  _key_scf_carikart_adresleri: ['sevkadresi1', 'sevkadresi2', 'sevkadresi3'],
  [ACCOUNT]: ['earsivgonderimeposta'],
};

/**
 * Empties the document's cash box, without a message, if it belongs to another branch than the document, or the server
 * doesn't tell. The user has to choose one before he can save.
 */
async function removeCashBoxOfOtherBranch(context: DocumentContext): Promise<void> {
  const { session, app } = context;
  const { [CASH_BOX]: box, [BRANCH]: branch } = session.document!;
  if (!hasRef(box)) return;
  const card = resultOf<CashBox>(
    await app.callServer('scf_kasakart_getir', { key: keyOf(box) }, { silent: true }),
  );
  const isOwn = card && (!hasRef(card._key_sis_sube) || sameRef(card._key_sis_sube, branch));
  if (!isOwn) await callWithRetry(context, () => session.changeHeader(CASH_BOX, 0));
}

/** What `changeHeaderField` can be told beside the value. */
export interface FieldChangeOptions {
  /** The record that was chosen in a field that links to one, as its list showed it. */
  linkedRow?: Row;
  /** Returns whether the user has changed the same field again meanwhile. */
  isOvertaken?: () => Promise<boolean>;
}

/**
 * Sends the user's change of a header field, and then what depends on it: the lines, exchange rates, the mail address.
 * Asks him where there is a choice, and tells him of a refusal. If the change is refused or he gives up, the old value
 * stays in the session: the caller shows the session's values afterwards.
 */
export async function changeHeaderField(
  context: DocumentContext,
  field: string,
  value: unknown,
  { linkedRow, isOvertaken = async () => false }: FieldChangeOptions = {},
): Promise<void> {
  const { session, setup, app } = context;
  const key = field.startsWith('_key') && !Array.isArray(value) ? keyOrZero(keyOf(value)) : value;
  const ratesBefore = currentRates(context);
  if (field === SALESPERSON || field === PAYMENT_PLAN) {
    // Ask nothing if a newer value follows or the document is closed.
    if (!(await isOvertaken()) && (await context.ensureSession()))
      await (field === SALESPERSON ? changeSalesperson : changePaymentPlan)(context, key);
    return;
  }
  if (field === ACCOUNT) {
    // The field may not be locked yet: lines may still be on their way.
    await session.waitForCalls();
    if (isAccountFixed(setup, session.lines))
      return app.showMessage(
        'Kalemler başka bir belgeden aktarıldı: cari hesap o belgeninki kalır.',
        'Warning',
      );
  }
  const branch = session.document?.[BRANCH];
  const outcome = await sendHeaderChange(context, field, key ?? '', {}, isOvertaken);
  // A new account stays, with all that follows from it, also if only the prices of its payment plan didn't come.
  const isAccountChanged =
    field === ACCOUNT &&
    !!session.document &&
    !session.state.ended &&
    sameRef(session.document[ACCOUNT], key);
  if (outcome.state !== 'done' && !isAccountChanged) return;
  if (setup.isCashInvoice && isNewOrCopy(setup) && !sameRef(branch, session.document![BRANCH]))
    await removeCashBoxOfOtherBranch(context);
  const { eposta }: { eposta?: string } = linkedRow ?? {};
  const { earsivgonderimeposta: mail = eposta } = session.document!;
  // Also if the new account has no address, or the invoice would be mailed to the previous one.
  if (field === ACCOUNT && hasKey(key) && linkedRow && 'eposta' in linkedRow && !isSameValue(mail, eposta)) {
    const change = await callWithRetry(context, () =>
      session.changeHeader('earsivgonderimeposta', eposta ?? ''),
    );
    if (change.state !== 'done')
      app.showMessage('E-posta adresi önceki cari hesabınki olabilir. Kontrol edin.', 'Warning');
  }
  if (!hasKey(key))
    for (const follower of DEPENDENT_FIELDS[field] ?? [])
      if (headerValue(session, follower))
        await callWithRetry(context, () => session.changeHeader(follower, ''));
  if (field === 'tarih') await updateRatesToDate(context, ratesBefore, { mayAskUser: true });
  if (field === ACCOUNT) await askWhichCurrency(context, ratesBefore);
  if (field === '_key_sis_doviz' || field === ACCOUNT) await askWhichDocumentRate(context, ratesBefore);
}
