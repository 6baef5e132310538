import { hasKey, keyOf } from '@/core/keys';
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
import type { DocumentContext } from '../documentRoad';
import { headerValue } from '../documentSession';
import { hasRef, isUnsaved, returnLink, sameRef } from '../entry';
import { isAccountBound } from './looks';
import { wantsPlanPrices } from './planPrices';
import { askForCurrency, askForOwnRate, followDay, ratesIn } from './rates';

/** Which lines follow a change of the header. */
type Scope = 'tsifm_all' | 'tsifm_empty' | 'tsifm_cancel';

const PLAN = '_key_scf_odeme_plani';
const PERSON = '_key_scf_satiselemani';
const BRANCH = '_key_sis_sube_source';
const BOX = '_key_scf_kasa';
const ACCOUNT = '_key_scf_carikart';

async function headerAnswer(
  context: DocumentContext,
  field: string,
  question: ServerQuestion,
): Promise<boolean> {
  const { app } = context;
  if (question.name === 'indirim_odeme_plani') return !!(await wantsPlanPrices(context, question.value));
  if (question.name === 'indirim') return askServerQuestion(app, question, 'İndirim!');
  const lines = field.startsWith('_key_sis_depo') || field.startsWith('_key_sis_sube');
  return askServerQuestion(app, question, lines ? 'Kalemlerin Depoları Değişecek!' : 'Cari Kart');
}

/**
 * One header change with all that the server wants to know about it. Answers go back with the same change; those
 * about prices and discounts with the plan that they hang on, also when another field brought it along.
 */
export async function changeHeader(
  context: DocumentContext,
  field: string,
  value: unknown,
  params: Row = {},
  isOvertaken = async () => false,
): Promise<CallOutcome<any>> {
  const { session, app } = context;
  let outcome = await callWithRetry(context, () => session.changeHeader(field, value, params));
  // Who has typed a withholding rate wants that one, and not the usual one.
  const answered = new Set(field === 'stopajyuzde' ? ['stopaj_uygula'] : []);
  for (;;) {
    showRefusal(app, outcome);
    // The newer value brings questions of its own.
    if (outcome.state !== 'done' || (await isOvertaken())) return outcome;
    const questions = serverQuestionsIn(outcome.reply).filter(({ name }) => !answered.has(name));
    const answers: Row = {};
    let plan: unknown;
    for (const question of questions) {
      answered.add(question.name);
      const yes = await headerAnswer(context, field, question);
      if (question.isNotice) continue;
      answers[question.name] = yes;
      if (question.name === 'indirim_odeme_plani') plan = question.value;
      if (question.name === 'indirim') plan ??= keyOrZero(keyOf(session.document![PLAN]));
    }
    if (!Object.keys(answers).length) return outcome;
    const declined =
      Object.values(answers).includes(false) &&
      (answers.indirim ?? answers.indirim_odeme_plani) !== undefined;
    const scope = declined ? { update_kalemler: 'tsifm_cancel', mobilindirimPrm: true } : {};
    outcome = await callWithRetry(context, () =>
      plan !== undefined && field !== PLAN
        ? session.changeHeader(PLAN, plan, { ...scope, ...answers })
        : session.changeHeader(field, value, { ...params, ...scope, ...answers }),
    );
  }
}

/** The sales person of the document, and on request of its lines. False: the question was left, nothing changed. */
export async function changeSalesPerson(context: DocumentContext, key: unknown): Promise<boolean> {
  const { app, session } = context;
  const change = async (scope: Scope) =>
    (await changeHeader(context, PERSON, keyOrZero(key), { update_kalemler: scope })).state === 'done';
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
  const scope = scopeOf(answer);
  return scope ? change(scope) : false;
}

const scopeOf = (answer: string | undefined): Scope | undefined =>
  (({ Hepsi: 'tsifm_all', Tamam: 'tsifm_all', Olmayanlar: 'tsifm_empty', Vazgeç: 'tsifm_cancel' }) as const)[
    answer as 'Hepsi'
  ];

/** The payment plan of the document, with the prices it may bring and the lines that may follow. */
export async function changePaymentPlan(context: DocumentContext, key: unknown): Promise<boolean> {
  const { app, of, session } = context;
  const title = 'Ödeme Planı Değişikliği!';
  const clears = !hasKey(key);
  const send = async (params: Row) =>
    (await changeHeader(context, PLAN, keyOrZero(key), params)).state === 'done';

  if (clears && session.footers.some(item => Number(item.tutar) > 0)) return send({});
  const planned = session.lines.some(line => hasRef(line[PLAN]));
  // What was paid is given back, by whichever plan.
  const keepsPrices = clears || session.lines.some(line => hasRef(line[returnLink(of)]));
  if (!planned && (keepsPrices || !session.lines.length)) return send({ update_kalemler: 'tsifm_all' });
  const question =
    'Tüm kalemlerin mi yoksa sadece ödeme planı olmayan kalemlerin mi ödeme planı değiştirilsin?';
  const answer = planned
    ? await app.askUser(title, question, ['Hepsi', 'Olmayanlar', 'Vazgeç'], 'WarningMulti')
    : 'Hepsi';
  const scope = scopeOf(answer);
  if (!scope) return false;
  if (scope === 'tsifm_empty') return send({ update_kalemler: scope });
  if (answer !== 'Hepsi') return send({ update_kalemler: scope, mobilindirimPrm: !keepsPrices });
  // Who means all lines has said nothing yet about the prices that were agreed for them.
  const mobilindirimPrm = keepsPrices ? false : await wantsPlanPrices(context, key);
  return mobilindirimPrm === undefined ? false : send({ update_kalemler: scope, mobilindirimPrm });
}

const FOLLOWERS: Record<string, string[]> = {
  _key_scf_sevkaraci: ['surucutelefon', 'surucuad', 'surucutckimlikno', 'sevkaraciplaka'],
  _key_scf_carikart_adresleri: ['sevkadresi1', 'sevkadresi2', 'sevkadresi3'],
  [ACCOUNT]: ['earsivgonderimeposta'],
};

/** The money would be booked into the box of another branch. Whoever can't tell whose box it is has it chosen anew. */
async function leaveBox(context: DocumentContext): Promise<void> {
  const { session, app } = context;
  const { [BOX]: box, [BRANCH]: branch } = session.document!;
  if (!hasRef(box)) return;
  const card = resultOf<Row>(
    await app.callServer('scf_kasakart_getir', { key: keyOf(box) }, { silent: true }),
  );
  const isOwn = card && (!hasRef(card._key_sis_sube) || sameRef(card._key_sis_sube, branch));
  if (!isOwn) await callWithRetry(context, () => session.changeHeader(BOX, 0));
}

/**
 * What the user did to a header field, with all that hangs on it. The screen shows the session's document
 * afterwards, so a change that was refused or left puts the old value back.
 */
export async function headerChanged(
  context: DocumentContext,
  field: string,
  value: unknown,
  row?: Row,
  isOvertaken = async () => false,
): Promise<void> {
  const { session, of, app } = context;
  const key = field.startsWith('_key') && !Array.isArray(value) ? keyOrZero(keyOf(value)) : value;
  const agreed = ratesIn(context);
  if (field === PERSON || field === PLAN) {
    // Who has left is asked nothing.
    if (!(await isOvertaken()) && (await context.ensureSession()))
      await (field === PERSON ? changeSalesPerson : changePaymentPlan)(context, key);
    return;
  }
  if (field === ACCOUNT) {
    // Its field is locked only once their lines are in.
    await session.waitForCalls();
    if (isAccountBound(of, session.lines))
      return app.showMessage(
        'Kalemler başka bir belgeden aktarıldı: cari hesap o belgeninki kalır.',
        'Warning',
      );
  }
  const branch = session.document?.[BRANCH];
  const outcome = await changeHeader(context, field, key ?? '', {}, isOvertaken);
  if (outcome.state !== 'done') return;
  if (of.cash && isUnsaved(of) && !sameRef(branch, session.document![BRANCH])) await leaveBox(context);
  const { earsivgonderimeposta: mail = row?.eposta } = session.document!;
  // Also where there is none: the invoice would be mailed to the customer who was chosen before.
  if (field === ACCOUNT && hasKey(key) && row && 'eposta' in row && !isSameValue(mail, row.eposta))
    await callWithRetry(context, () => session.changeHeader('earsivgonderimeposta', row.eposta ?? ''));
  if (!hasKey(key))
    for (const follower of FOLLOWERS[field] ?? [])
      if (headerValue(session, follower))
        await callWithRetry(context, () => session.changeHeader(follower, ''));
  if (field === 'tarih') await followDay(context, agreed, true);
  if (field === ACCOUNT) await askForCurrency(context, agreed);
  if (field === '_key_sis_doviz' || field === ACCOUNT) await askForOwnRate(context, agreed);
}
