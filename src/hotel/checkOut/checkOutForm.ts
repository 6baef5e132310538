import { data, isStoredByUser } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, type Key, keyOf, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { type Big, formatInMainCurrency, formatNumber, toBigOrZero } from '@/core/numbers';
import type { PaymentPlanRow } from '@/core/records/accounts';
import type { FolioMovement, Reservation } from '@/core/records/hotel';
import type { CurrencyRow } from '@/core/records/system';
import { translate } from '@/core/translate';
import type { CallOutcome } from '@/core/webservice';
import { resultOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { defineForm } from '@/framework/form/defineForm';
import { createDoneOutcome } from '@/framework/form/openForm';
import { field, page } from '@/framework/form/template';
import type { FormApi, FormTarget, FormValues, SaveBlocker, WriteCall } from '@/framework/form/types';
import {
  type ConfirmationRule,
  confirmationLines,
  confirmationTexts,
  large,
  type RuleAnswer,
  warning,
} from '@/framework/question/confirmationRules';
import { confirmWithLines } from '@/framework/question/saveConfirmation';
import { fetchUserCashBox } from '@/framework/records/cashBox';
import { fetchHasCheckedOut } from '@/framework/records/hotelStay';
import { rowDesign } from '@/framework/rows/rowDesign';
import { stayLabel } from '@/hotel/reservations/reservationStates';
import { stateChangeQuestion } from '@/hotel/reservations/stateChanges';
import {
  type Balances,
  balancesIn,
  balancesText,
  type CheckOut,
  type CheckOutMovement,
  type CheckOutPayment,
  COLLECTION,
  changeToGive,
  closesBalances,
  createMovements,
  type OpenCheckOut,
  openAgencyAmount,
  openBalance,
  PAYERS,
  PAYMENTS,
  parseBalances,
  paymentsOf,
  totalOpen,
} from './balances';
import { checkOutWarnings, fetchDeposits, warnAboutUnpaidBalance } from './checkOutWarnings';
import { currencyNames, findChoiceText, isCash, payerName, userCashBoxKey } from './paymentForm';
import { askForTotalOwed, closeAndCheckOut, pendingCheckOuts } from './pendingCheckOuts';
import { OpenBalanceBar, StayAccount } from './StayAccount';

/** Returns an outcome as if the server had refused for this reason. */
const refuse = (text: string): CallOutcome => ({ state: 'refused', reply: { code: 202 }, reasons: [text] });
const ALREADY_LEFT = 'Bu konaklama için check-out daha önce yapılmış.';
const MAYBE_NOT_BOOKED = 'Burada girilen tutarlar kasaya işlenmemiş olabilir, kontrol edin.';
const BALANCES_UNREAD = 'Bakiyeler okunamadı. Tekrar deneyin.';
const TOTAL_NOT_CHOSEN = 'Odanın toplam borcu seçilmedi. Bu ekranı yeniden açın.';
const BALANCE_CHANGED = 'Bu odanın hesabı az önce değişti. Yeni bakiyeyi kontrol edip tekrar deneyin.';

/** Fetches what the guest ("E") or the agency ("A") owes, a row for each currency. */
const fetchAccount = (send: ServerCall, _key: unknown, odemeturu: string) =>
  send('ote_rezervasyonkarti_bakiye_ozet', { params: { tableWhere: [], _key, odemeturu } });

/** Returns the first outcome that isn't "done"; undefined if all are. */
const findFailure = (answers: readonly CallOutcome[]) => answers.find(answer => answer.state !== 'done');

/**
 * Fetches what guest and agency owe. The result has `owed`, the balances, and `accounts`, the server's rows for both.
 * Not done if any of the answers is missing.
 */
async function fetchBalances(key: unknown, send: ServerCall): Promise<CallOutcome> {
  const answers = await Promise.all([
    fetchAccount(send, key, 'E'),
    send('ote_rezervasyonkarti_bakiye_ozet', {
      filters: [{ field: '_key', operator: '=', value: key }],
      params: { __acentaekstrabakiyetoplami: 'true' },
    }),
    fetchAccount(send, key, 'A'),
  ]);
  const missing = findFailure(answers);
  if (missing) return missing;
  const [extras, totals, agency] = answers.map(resultOf);
  const owed = parseBalances(extras, totals, agency);
  return owed ? createDoneOutcome({ owed, accounts: { E: extras, A: agency } }) : refuse(BALANCES_UNREAD);
}

/**
 * Fetches all charges to a room, up to 500, without messages. Payments and refunds aren't among them. Undefined without
 * an answer, or if the user may not see them.
 */
async function fetchCharges(_key: unknown, send: ServerCall): Promise<FolioMovement[] | undefined> {
  const args = { filters: '', sorts: '', params: { _key }, limit: 500, offset: 0 };
  const rows = resultOf(
    await send<FolioMovement[]>('ote_folyoislem_hareketleri_listele', args, { silent: true }),
  );
  return Array.isArray(rows) ? rows.filter(row => toBigOrZero(row.yerelborc).gt(0)) : undefined;
}

/**
 * Fetches up to 500 rows of a list that isn't needed for a check-out. If the user may not see the list, the outcome is
 * "done" with [].
 */
async function fetchListIfAllowed(method: string, send: ServerCall): Promise<CallOutcome> {
  const args = { filters: '', sorts: '', params: '', limit: 500, offset: 0 };
  const rows = await send(method, args, { silent: true });
  return rows.state === 'refused' && !rows.isLoginLost ? createDoneOutcome([]) : rows;
}

/**
 * Fetches the stay with all that it owes, as a `CheckOut`. The outcome is "refused", with a reason that the form shows,
 * if the guest has left already. Without balances it isn't "done" either, and the form offers another try.
 */
async function fetchCheckOut({ key }: Pick<FormTarget, 'key'>, send: ServerCall): Promise<CallOutcome> {
  const [charges, deposits, box, ...answers] = await Promise.all([
    fetchCharges(key, send),
    fetchDeposits(key, send),
    fetchUserCashBox(send, { silent: true }),
    send('ote_rezervasyonkarti_getir', { key }),
    fetchListIfAllowed('scf_odeme_plani_listele', send),
    fetchListIfAllowed(methods.dovizListele, send),
    fetchBalances(key, send),
  ]);
  const missing = findFailure(answers);
  if (missing) return missing;
  const [stay, plans, currencies, balances] = answers.map(resultOf) as [
    Reservation | undefined,
    PaymentPlanRow[],
    CurrencyRow[],
    { owed: Balances; accounts: CheckOut['accounts'] },
  ];
  if (!stay) return refuse(BALANCES_UNREAD);
  if (stay.durum === 'A')
    return refuse((await pendingCheckOuts.get(key)) ? `${ALREADY_LEFT} ${MAYBE_NOT_BOOKED}` : ALREADY_LEFT);
  const checkOut: Partial<CheckOut> = {
    _key: key as Key,
    rezno: stay.rezno,
    odano: stay._key_ote_oda?.odano ?? '',
    misafir: (stay.m_misafirler ?? []).map(one => `${one.adi} ${one.soyadi}`).join(', '),
    coutnotu: stay.coutnotu,
    agency: stay._key_ote_acenta,
    shown: balances.owed,
    accounts: balances.accounts,
    box,
    charges,
    deposits,
    plans,
    currencies,
  };
  return createDoneOutcome(checkOut);
}

/**
 * Returns the payments as they are booked; the form keeps its own. The change is subtracted from the last payment in
 * cash that is large enough, in the main currency. Change for foreign notes isn't booked.
 */
function paymentsWithoutChange(form: OpenCheckOut): FormValues<CheckOutPayment>[] {
  const payments = [...form.lines(PAYMENTS)];
  for (const payer of PAYERS) {
    const change = changeToGive(form, [payer]);
    const notes = paymentsOf(payer, payments).findLast(
      ({ _key_sis_doviz, _key_scf_odeme_plani, tutar }) =>
        sameKey(keyOf(_key_sis_doviz), data.anadovizkey) &&
        isCash(form, _key_scf_odeme_plani) &&
        toBigOrZero(tutar).gt(change),
    );
    if (!notes || change.eq(0)) continue;
    const kept = toBigOrZero(notes.tutar).minus(change).toFixed(2);
    payments[payments.indexOf(notes)] = { ...notes, tutar: kept, yereltutar: kept };
  }
  return payments;
}

/**
 * Returns all that the check-out books, and sends nothing: the payments without change, and what closes the balances.
 */
function movementsToBook(form: OpenCheckOut): CheckOutMovement[] {
  const payments = paymentsWithoutChange(form);
  const [agencyCurrency = ''] =
    currencyNames(form).find(([, name]) => name === balancesIn(form).agency.name) ?? [];
  // The user's own cash box comes first, then that of the last payment, then the chosen one.
  const boxes = [userCashBoxKey(), payments.at(-1)?._key_scf_kasa, form.values._key_scf_kasa].map(keyOf);
  return createMovements(payments, balancesIn(form), {
    agencyCurrency,
    closesGuestBalance: closesBalances(form),
    _key_scf_kasa: boxes.find(hasKey) ?? 0,
  });
}

/**
 * Returns whether the user has to choose a cash box: he has none, enters no payment, and the guest's balance is closed.
 */
const needsCashBox = (form: OpenCheckOut): boolean =>
  !userCashBoxKey() &&
  !form.lines(PAYMENTS).length &&
  closesBalances(form) &&
  openBalance('E', [], balancesIn(form)).gt(0);

/** Closes the balances if the user has agreed to that, and sends the check-out with its movements. */
const sendCheckOut: WriteCall = (_, form, send) => {
  const owed = balancesIn(form);
  const read = { owed, closes: closesBalances(form), shown: form.record.shown };
  return closeAndCheckOut(form.record._key, read, movementsToBook(form), send);
};

/**
 * Asks the server whether a check-out without an answer was carried out. Finds it only if this device has sent it and
 * the guest has left since; he may also have left at another desk. Undefined without an answer.
 */
const findSentCheckOut: FormApi['findSent'] = async ({ key }, send) => {
  const [left, leaving] = await Promise.all([fetchHasCheckedOut(key, send), pendingCheckOuts.get(key)]);
  if (left === undefined) return undefined;
  const isOurs = left && leaving?.isOut;
  if (leaving?.isOut) await pendingCheckOuts.save(key, isOurs ? undefined : { ...leaving, isOut: undefined });
  return { matches: isOurs ? [{ _key: key }] : [] };
};

/**
 * Returns why the guest can't leave yet: his balance isn't known for sure, or isn't 0 where the company insists on
 * that.
 */
function findBalanceProblem(form: OpenCheckOut): SaveBlocker {
  if (form.record.isUnsure) return TOTAL_NOT_CHOSEN;
  if (isYes(form.parameter('ote.cout.alacakbakiyeuyari')) && totalOpen(form).gt(0))
    return form.values.$closes ? BALANCE_CHANGED : 'Kalan bakiye 0 olmadan cout yapamazsınız!';
}

/** Returns the name of the cash box that a movement goes into. "" if it isn't cash, or if the name isn't known. */
function cashBoxName(
  form: OpenCheckOut,
  { fisturu, _key_scf_kasa, _key_scf_odeme_plani }: CheckOutMovement,
): string {
  if (fisturu !== COLLECTION || !isCash(form, _key_scf_odeme_plani)) return '';
  const known = [
    form.record.box,
    form.values._key_scf_kasa,
    ...form.lines(PAYMENTS).map(paid => paid._key_scf_kasa),
  ];
  return known.find(box => box?.adi && sameKey(keyOf(box), _key_scf_kasa))?.adi ?? '';
}

/**
 * Returns the amount of a movement. In a foreign currency it has the amount in the main one behind it: "100,00 USD
 * (4.120,00 TL)".
 */
function formatMovementAmount(
  form: OpenCheckOut,
  { _key_sis_doviz, tutar, yereltutar }: CheckOutMovement,
): string {
  const name = findChoiceText(currencyNames(form), _key_sis_doviz);
  const worth = formatInMainCurrency(yereltutar);
  return !name || name === data.anadovizadi ? worth : `${formatNumber(tutar, 2)} ${name} (${worth})`;
}

/** Returns a large line for each movement whose amount isn't 0: amount, what for, and into which cash box. */
const describeMovements = (form: OpenCheckOut): RuleAnswer[] =>
  movementsToBook(form)
    .filter(move => !toBigOrZero(move.yereltutar).eq(0))
    .map(move => {
      const isAgencys = move.fisturu === COLLECTION && move.odemeturu === 'A';
      const name = [move.aciklama || 'Ödeme', isAgencys && `(${payerName(form, 'A')})`].filter(Boolean);
      return large(
        formatMovementAmount(form, move),
        [name.join(' '), cashBoxName(form, move)].filter(Boolean).join(' · '),
      );
    });

const AGENCY_MISSING =
  'Misafirin acentesi yok, acente bakiyesi tahsil edilmeden kapanacak. Misafir ödeyecekse önce folyo işleminde ödeme türünü "Ekstra" yapın.';

/** Returns whether something was charged to an agency although the guest has none. Nobody collects that at the desk. */
const owesWithoutAgency = (form: OpenCheckOut): boolean =>
  form.record.agency !== undefined &&
  !hasKey(keyOf(form.record.agency)) &&
  openBalance('A', form.lines(PAYMENTS), balancesIn(form)).gt(0);

/** Returns name and amount: "Kalan bakiye: 120,00 TL". False if the amount is 0 or below. */
const describePositiveAmount = (name: string, sum: Big) =>
  sum.gt(0) && `${translate._(name)}: ${formatInMainCurrency(sum.toFixed())}`;

/** Returns number, guests and room of the stay, for questions. */
const labelOfStay = ({ rezno, misafir, odano }: OpenCheckOut['record']): string =>
  stayLabel({ rezno: rezno!, misafiradisoyadi: misafir!, odano: odano! });

/** What the user reads before the check-out: whose stay it is, all that is booked, and what is unusual. */
const confirmationRules: readonly ConfirmationRule<OpenCheckOut>[] = [
  ({ record }) => large(labelOfStay(record)),
  describeMovements,
  form => large(changeToGive(form).gt(0) && formatInMainCurrency(changeToGive(form).toFixed()), 'Para üstü'),
  form => warning(describePositiveAmount('Kalan bakiye', totalOpen(form))),
  // A guest who has paid in advance and leaves early gets the rest back.
  form => warning(describePositiveAmount('Misafirin alacağı', toBigOrZero(balancesIn(form).extra).times(-1))),
  // The guest's own money may have been booked on the agency's account. Then he would pay twice.
  form =>
    warning(
      describePositiveAmount(
        'Acentenin alacağı',
        toBigOrZero(balancesIn(form).extra).minus(toBigOrZero(balancesIn(form).total)),
      ),
    ),
  form => owesWithoutAgency(form) && warning(AGENCY_MISSING),
  ...checkOutWarnings,
];

const CHARGED_DURING_CHECK_OUT =
  'Hesap kapanırken odaya işlem girilmiş. Misafir ödememiş, tutar kasaya işlenmemiş olabilir, kontrol edin:';

/**
 * Fetches what colleagues have charged to the room while the check-out was being made, and shows it until the user
 * confirms. It was closed along with the rest, so nobody has paid it. Shows nothing if there is none, or if the charges
 * couldn't be read.
 */
async function warnAboutLateCharges({ record }: OpenCheckOut, app: AppServices): Promise<void> {
  const known: unknown[] | undefined = record.charges?.map(row => row.fisno);
  const charges = known && (await fetchCharges(record._key, app.callServer));
  // What this user has entered is part of the check-out.
  const late = charges?.filter(row => !known!.includes(row.fisno) && !isStoredByUser(row));
  if (!late?.length) return;
  const sums = late.map(row => `${row.fisno}: ${formatInMainCurrency(row.yerelborc)}`);
  const who = labelOfStay(record);
  await app.askUser(
    'Check Out',
    [who, '', translate._(CHARGED_DURING_CHECK_OUT), ...sums].join('\n'),
    ['Tamam'],
    'Warning',
  );
}

const paymentCard = rowDesign(
  ['"Tutar:"+tutar+doviz black 14 bold left 3', '"Kur:"+dovizkuru dövizkuru black 14 right 2'],
  ['"Toplam:"+yereltutar yerelpara black 14 left 3', 'odemeplani black 14 right 2'],
  ['aciklama black 14 left 5'],
);

/** Returns a field of the check-out for the form's pages. */
const paymentField = (name: string, title: string, kind: string, more = {}) =>
  field(`ote_cout.${name}`, title, kind, more);
const cashBoxField = paymentField('_key_scf_kasa', 'Kasa', 'lookup', {
  mandatory: true,
  targetscreenid: 'scf3000',
  targetresultkey: 'kasakartkodu',
  infofields: ['adi'],
});

/**
 * Lets a guest leave: shows what he and his agency owe, takes payments, and closes the balances. Nothing is booked
 * before the check-out itself.
 */
export const CheckOutForm = defineForm<CheckOut>({
  code: 'Ote1000Cout',
  title: 'Check Out',
  listScreen: 'Ote1000',
  template: [
    // The balances are a hidden value, so that the form notices and tells when somebody changes them.
    page('Bakiye', [paymentField('hesap', 'Hesap', 'text', { show: false })]),
    page('Kasa', [cashBoxField]),
    {
      pagename: 'Ödemeler',
      pagetype: 'Liste',
      tagname: PAYMENTS,
      alanlar: [
        paymentField('tutar', 'Tutar', 'numeric', { mandatory: true, precision: 2 }),
        paymentField('_key_sis_doviz', 'Döviz', 'combo', { mandatory: true }),
        paymentField('dovizkuru', 'Kur', 'numeric', { precision: 4 }),
        paymentField('yereltutar', 'Toplam', 'numeric', { mandatory: true, precision: 2 }),
        paymentField('odemeturu', 'Ödeme Türü', 'combo', { mandatory: true }),
        paymentField('_key_scf_odeme_plani', 'Ödeme Planı', 'combo', { mandatory: true }),
        cashBoxField,
        paymentField('aciklama', 'Açıklama', 'text'),
      ],
    },
  ],
  api: { read: fetchCheckOut, readLatest: fetchCheckOut, add: sendCheckOut, findSent: findSentCheckOut },
  async convertRecord(record, app) {
    const stay = record as CheckOut;
    const left = await pendingCheckOuts.get(stay._key);
    const owed = await askForTotalOwed(left, stay, app);
    const balances = owed ?? stay.shown;
    return {
      ...stay,
      balances,
      hesap: balancesText(balances),
      isUnsure: !owed,
      closes: left?.closes ? balancesText(left.owed) : undefined,
    };
  },
  components: { bar: OpenBalanceBar, Bakiye: StayAccount },
  fieldStates: form => ({ 'tab:Kasa': { shown: needsCashBox(form) } }),
  buttons: [
    {
      key: 'kapat',
      text: 'Bakiyeleri Kapat',
      icon: 'lock',
      isShown: form => !totalOpen(form).eq(0),
    },
  ],
  rules: [
    {
      // The balances are closed only with the check-out, so that nothing is lost if the user leaves the form.
      on: 'press:kapat',
      async run(form, app) {
        const [payments, owed] = [form.lines(PAYMENTS), balancesIn(form)];
        const agency = `${formatNumber(openAgencyAmount(payments, owed).toFixed(), 2)} ${owed.agency.name}`;
        const $closes = form.values.hesap;
        const isAgreed = await confirmWithLines(
          app,
          ['Bakiyeleri Kapat', 'Ekstra ve acente bakiyesi kapatılacak. Devam edilsin mi?'],
          [
            large(formatInMainCurrency(openBalance('E', payments, owed).toFixed()), 'Ekstra Bakiye'),
            large(agency, 'Acente Bakiye'),
            warnAboutUnpaidBalance(form),
          ],
        );
        return isAgreed ? { set: { $closes } } : undefined;
      },
    },
  ],
  tabs: [{ linesField: PAYMENTS, lineForm: 'Ote1000CoutOdeme', card: paymentCard }],
  saveChecks: [findBalanceProblem, 'requiredFields'],
  saveQuestion: () => ['Aktarılacak!', stateChangeQuestion('K', 'A'), 'Evet', 'Hayır'],
  confirmationRules,
  saveText: 'Check Out Yap',
  async afterSave({ refused }, form, app) {
    await pendingCheckOuts.save(form.record._key);
    app.showMessage('Checkout işlemi başarılı', 'Success');
    // The call was sent twice, or another desk was faster. Only the cash box tells whether the money was booked.
    if (refused)
      await app.askUser(
        'Check Out',
        [
          ALREADY_LEFT,
          MAYBE_NOT_BOOKED,
          '',
          ...confirmationTexts(confirmationLines(describeMovements(form))),
        ].join('\n'),
        ['Tamam'],
        'Warning',
      );
    void warnAboutLateCharges(form, app);
    const prints = form.parameter('ote.cout.konaklamaekstresiyaz');
    const askToPrint = () => app.askUser('Uyarı', 'Konaklama Ekstresi yazdırılsın mı ?', ['Tamam', 'Vazgeç']);
    if (prints !== 'yaz' && !(prints === 'sor' && (await askToPrint()) === 'Tamam')) return;
    const { _key, rezno } = form.record;
    await app.openScreen('Rpr2101', {
      screenName: 'rpr2101',
      mod: 'New',
      pageType: 'Normal',
      title: 'Konaklama Ekstresi',
      parameters: { report_code: 'ote1010a', rezno: { _key, rezno } },
    });
  },
});
