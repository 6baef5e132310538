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

const refuse = (text: string): CallOutcome => ({ state: 'refused', reply: { code: 202 }, reasons: [text] });
const ALREADY_LEFT = 'Bu konaklama için check-out daha önce yapılmış.';
const MAYBE_NOT_BOOKED = 'Burada girilen tutarlar kasaya işlenmemiş olabilir, kontrol edin.';
const BALANCES_UNREAD = 'Bakiyeler okunamadı. Tekrar deneyin.';
const TOTAL_NOT_CHOSEN = 'Odanın toplam borcu seçilmedi. Bu ekranı yeniden açın.';
const BALANCE_CHANGED = 'Bu odanın hesabı az önce değişti. Yeni bakiyeyi kontrol edip tekrar deneyin.';

const fetchAccount = (send: ServerCall, _key: unknown, odemeturu: string) =>
  send('ote_rezervasyonkarti_bakiye_ozet', { params: { tableWhere: [], _key, odemeturu } });

const findFailure = (answers: readonly CallOutcome[]) => answers.find(answer => answer.state !== 'done');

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

/** What was charged to the room; undefined where the user may not see that. */
async function fetchCharges(_key: unknown, send: ServerCall): Promise<FolioMovement[] | undefined> {
  const args = { filters: '', sorts: '', params: { _key }, limit: 500, offset: 0 };
  const rows = resultOf(
    await send<FolioMovement[]>('ote_folyoislem_hareketleri_listele', args, { silent: true }),
  );
  return Array.isArray(rows) ? rows.filter(row => toBigOrZero(row.yerelborc).gt(0)) : undefined;
}

/** Who isn't given one of the company's lists lets guests go all the same. */
async function fetchListIfAllowed(method: string, send: ServerCall): Promise<CallOutcome> {
  const args = { filters: '', sorts: '', params: '', limit: 500, offset: 0 };
  const rows = await send(method, args, { silent: true });
  return rows.state === 'refused' && !rows.isLoginLost ? createDoneOutcome([]) : rows;
}

/** The stay with all that it owes. What can't be read keeps the guest here: the form then offers another try. */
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

/** What stays in the box of each payment: the change comes out of the last notes. For foreign ones it is booked nowhere. */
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

function movementsToBook(form: OpenCheckOut): CheckOutMovement[] {
  const payments = paymentsWithoutChange(form);
  const [agencyCurrency = ''] =
    currencyNames(form).find(([, name]) => name === balancesIn(form).agency.name) ?? [];
  // What is closed goes where this user takes his money.
  const boxes = [userCashBoxKey(), payments.at(-1)?._key_scf_kasa, form.values._key_scf_kasa].map(keyOf);
  return createMovements(payments, balancesIn(form), {
    agencyCurrency,
    closesGuestBalance: closesBalances(form),
    _key_scf_kasa: boxes.find(hasKey) ?? 0,
  });
}

/** Nobody can tell into which cash box goes what is closed without a payment: who has none is asked. */
const needsCashBox = (form: OpenCheckOut): boolean =>
  !userCashBoxKey() &&
  !form.lines(PAYMENTS).length &&
  closesBalances(form) &&
  openBalance('E', [], balancesIn(form)).gt(0);

const sendCheckOut: WriteCall = (_, form, send) => {
  const owed = balancesIn(form);
  const read = { owed, closes: closesBalances(form), shown: form.record.shown };
  return closeAndCheckOut(form.record._key, read, movementsToBook(form), send);
};

/** A guest leaves once. Whoever was still here after his check-out had got lost may have left by way of another desk. */
const findSentCheckOut: FormApi['findSent'] = async ({ key }, send) => {
  const [left, leaving] = await Promise.all([fetchHasCheckedOut(key, send), pendingCheckOuts.get(key)]);
  if (left === undefined) return undefined;
  const isOurs = left && leaving?.isOut;
  if (leaving?.isOut) await pendingCheckOuts.save(key, isOurs ? undefined : { ...leaving, isOut: undefined });
  return { matches: isOurs ? [{ _key: key }] : [] };
};

function findBalanceProblem(form: OpenCheckOut): SaveBlocker {
  if (form.record.isUnsure) return TOTAL_NOT_CHOSEN;
  if (isYes(form.parameter('ote.cout.alacakbakiyeuyari')) && totalOpen(form).gt(0))
    return form.values.$closes ? BALANCE_CHANGED : 'Kalan bakiye 0 olmadan cout yapamazsınız!';
}

/** The cash box that a sum goes into, if it does. */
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

/** As it is counted or charged at the desk, and in the main currency. */
function formatMovementAmount(
  form: OpenCheckOut,
  { _key_sis_doviz, tutar, yereltutar }: CheckOutMovement,
): string {
  const name = findChoiceText(currencyNames(form), _key_sis_doviz);
  const worth = formatInMainCurrency(yereltutar);
  return !name || name === data.anadovizadi ? worth : `${formatNumber(tutar, 2)} ${name} (${worth})`;
}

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

/** What was charged to an agency by mistake: the desk collects only what the guest owes himself. */
const owesWithoutAgency = (form: OpenCheckOut): boolean =>
  form.record.agency !== undefined &&
  !hasKey(keyOf(form.record.agency)) &&
  openBalance('A', form.lines(PAYMENTS), balancesIn(form)).gt(0);

const describePositiveAmount = (name: string, sum: Big) =>
  sum.gt(0) && `${translate._(name)}: ${formatInMainCurrency(sum.toFixed())}`;

const labelOfStay = ({ rezno, misafir, odano }: OpenCheckOut['record']): string =>
  stayLabel({ rezno: rezno!, misafiradisoyadi: misafir!, odano: odano! });

/** The last look at what is going to be booked. */
const confirmationRules: readonly ConfirmationRule<OpenCheckOut>[] = [
  ({ record }) => large(labelOfStay(record)),
  describeMovements,
  form => large(changeToGive(form).gt(0) && formatInMainCurrency(changeToGive(form).toFixed()), 'Para üstü'),
  form => warning(describePositiveAmount('Kalan bakiye', totalOpen(form))),
  // Who has paid in advance and leaves early gets the rest back.
  form => warning(describePositiveAmount('Misafirin alacağı', toBigOrZero(balancesIn(form).extra).times(-1))),
  // It may be the guest's own money, booked on the wrong account: he would pay the same twice.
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

/** What a colleague posts between the last look at the account and its closing is closed with it, and nobody has paid. */
async function warnAboutLateCharges({ record }: OpenCheckOut, app: AppServices): Promise<void> {
  const known: unknown[] | undefined = record.charges?.map(row => row.fisno);
  const charges = known && (await fetchCharges(record._key, app.callServer));
  // What the check-out itself has posted is this user's.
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

const paymentField = (name: string, title: string, kind: string, more = {}) =>
  field(`ote_cout.${name}`, title, kind, more);
const cashBoxField = paymentField('_key_scf_kasa', 'Kasa', 'lookup', {
  mandatory: true,
  targetscreenid: 'scf3000',
  targetresultkey: 'kasakartkodu',
  infofields: ['adi'],
});

export const CheckOutForm = defineForm<CheckOut>({
  code: 'Ote1000Cout',
  title: 'Check Out',
  listScreen: 'Ote1000',
  template: [
    // What it comes to is a value of the form: when others change it, the desk is asked again.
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
      // Nothing is closed before the check-out: whoever gives it up, or leaves it to another desk, loses no money.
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
    // The network has sent the call twice, or another desk was faster: only the cash box tells which.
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
    const ask = () => app.askUser('Uyarı', 'Konaklama Ekstresi yazdırılsın mı ?', ['Tamam', 'Vazgeç']);
    if (prints !== 'yaz' && !(prints === 'sor' && (await ask()) === 'Tamam')) return;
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
