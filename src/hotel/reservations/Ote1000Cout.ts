/*
 * Settles what a stay owes and checks the guest out. Opening the form reads the stay, its balances
 * and the lists for paying in parallel, and convertRecord then fixes the balances that the desk
 * works with. The payment lines, less the change given back, become movements together with
 * whatever is to be closed; the last confirmation shows these and the save hands them to leave.
 * What leavings remembers about an earlier try is used when reading, converting and looking for a
 * check-out already sent, and is given up after a successful save.
 */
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
import {
  accountOf,
  agencyOpen,
  type Balances,
  balances,
  balancesOf,
  type CheckOut,
  type CheckOutForm,
  type CheckOutMovement,
  type CheckOutPayment,
  changeOf,
  isClosed,
  movementsOf,
  openOf,
  PAID,
  PAYERS,
  PAYMENTS,
  paidBy,
  remaining,
} from './checkOut';
import { leave, leavings, owedNow } from './leaving';
import { question } from './moves';
import { currenciesOf, isCash, ownBox, payerName, textOf } from './Ote1000CoutOdeme';
import { Open, Statement } from './Statement';
import { whose } from './states';
import { depositsOf, oddities, unpaid } from './unusual';

/**
 * Gives a refusal decided here the same shape as one from the server, so that callers can pass on
 * either without telling them apart.
 */
const refused = (text: string): CallOutcome => ({ state: 'refused', reply: { code: 202 }, reasons: [text] });
const LEFT = 'Bu konaklama için check-out daha önce yapılmış.';
const UNBOOKED = 'Burada girilen tutarlar kasaya işlenmemiş olabilir, kontrol edin.';
const UNREAD = 'Bakiyeler okunamadı. Tekrar deneyin.';
const UNSURE = 'Odanın toplam borcu seçilmedi. Bu ekranı yeniden açın.';
const NEWS = 'Bu odanın hesabı az önce değişti. Yeni bakiyeyi kontrol edip tekrar deneyin.';

const summary = (send: ServerCall, _key: unknown, odemeturu: string) =>
  send('ote_rezervasyonkarti_bakiye_ozet', { params: { tableWhere: [], _key, odemeturu } });

/**
 * Finds the first failure in the order of the array, not in order of time; undefined means that
 * all are done.
 */
const missingOf = (answers: readonly CallOutcome[]) => answers.find(answer => answer.state !== 'done');

async function readBalances(key: unknown, send: ServerCall): Promise<CallOutcome> {
  // The order counts: the answers are taken apart by position below, as extras, totals and agency.
  const answers = await Promise.all([
    summary(send, key, 'E'),
    send('ote_rezervasyonkarti_bakiye_ozet', {
      filters: [{ field: '_key', operator: '=', value: key }],
      params: { __acentaekstrabakiyetoplami: 'true' },
    }),
    summary(send, key, 'A'),
  ]);
  const missing = missingOf(answers);
  if (missing) return missing;
  const [extras, totals, agency] = answers.map(resultOf);
  const owed = balancesOf(extras, totals, agency);
  // Figures that can't be made out become a refusal, never a balance of zero. The raw answers are
  // kept by payer, E and A, because the payment line works out its rates from them.
  return owed ? createDoneOutcome({ owed, accounts: { E: extras, A: agency } }) : refused(UNREAD);
}

/** What was charged to the room; undefined where the user may not see that. */
async function chargesOf(_key: unknown, send: ServerCall): Promise<FolioMovement[] | undefined> {
  const args = { filters: '', sorts: '', params: { _key }, limit: 500, offset: 0 };
  const rows = resultOf(
    await send<FolioMovement[]>('ote_folyoislem_hareketleri_listele', args, { silent: true }),
  );
  // Keeps only rows with a debit above zero. Undefined is not the same as an empty list: tellLate
  // makes no comparison without a list from before.
  return Array.isArray(rows) ? rows.filter(row => toBigOrZero(row.yerelborc).gt(0)) : undefined;
}

/** Who isn't given one of the company's lists lets guests go all the same. */
async function readList(method: string, send: ServerCall): Promise<CallOutcome> {
  const args = { filters: '', sorts: '', params: '', limit: 500, offset: 0 };
  const rows = await send(method, args, { silent: true });
  // Only a refusal turns into an empty list; a lost login or another failure still stops the
  // reading. With no plans isCash takes every payment for cash, and with no currencies
  // currenciesOf falls back on the day's rates.
  return rows.state === 'refused' && !rows.isLoginLost ? createDoneOutcome([]) : rows;
}

/** The stay with all that it owes. What can't be read keeps the guest here: the form then offers another try. */
async function readStay({ key }: Pick<FormTarget, 'key'>, send: ServerCall): Promise<CallOutcome> {
  // The first three are plain values and aren't tested for failure here. The other four are
  // outcomes, and one that isn't done ends the reading.
  const [charges, deposits, box, ...answers] = await Promise.all([
    chargesOf(key, send),
    depositsOf(key, send),
    fetchUserCashBox(send, { silent: true }),
    send('ote_rezervasyonkarti_getir', { key }),
    readList('scf_odeme_plani_listele', send),
    readList(methods.dovizListele, send),
    readBalances(key, send),
  ]);
  const missing = missingOf(answers);
  if (missing) return missing;
  // The cast isn't checked against the calls above: whoever adds or moves a call there must do the
  // same here.
  const [stay, plans, currencies, balances] = answers.map(resultOf) as [
    Reservation | undefined,
    PaymentPlanRow[],
    CurrencyRow[],
    { owed: Balances; accounts: CheckOut['accounts'] },
  ];
  if (!stay) return refused(UNREAD);
  // State A means that the guest has already left. If a try from here is still remembered, its
  // payments may be missing from the cash box, so the text says that too.
  if (stay.durum === 'A') return refused((await leavings.get(key)) ? `${LEFT} ${UNBOOKED}` : LEFT);
  // Still partial: convertRecord adds the balances to work with, while shown keeps those read now.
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
function keptOf(form: CheckOutForm): FormValues<CheckOutPayment>[] {
  // A copy, so that taking off the change leaves the lines in the form as they were typed.
  const payments = [...form.lines(PAYMENTS)];
  for (const payer of PAYERS) {
    const change = changeOf(form, [payer]);
    // Looks from the end for a cash payment in the main currency that is larger than the change,
    // so something above zero is left of it. With payments of 50 and 150 and a change of 20, the
    // 150 is chosen and becomes 130.00.
    const notes = paidBy(payer, payments).findLast(
      ({ _key_sis_doviz, _key_scf_odeme_plani, tutar }) =>
        sameKey(keyOf(_key_sis_doviz), data.anadovizkey) &&
        isCash(form, _key_scf_odeme_plani) &&
        toBigOrZero(tutar).gt(change),
    );
    // Where no single payment can bear the change, all stay as typed.
    if (!notes || change.eq(0)) continue;
    const kept = toBigOrZero(notes.tutar).minus(change).toFixed(2);
    // Found by identity, so notes has to be an object out of payments itself. Both amounts are the
    // same because it is in the main currency.
    payments[payments.indexOf(notes)] = { ...notes, tutar: kept, yereltutar: kept };
  }
  return payments;
}

/**
 * Worked out anew for the last look and again for the save. It must depend on the form alone, or
 * the desk would confirm other sums than are booked.
 */
function movesOf(form: CheckOutForm): CheckOutMovement[] {
  const payments = keptOf(form);
  // Balances know the agency's currency by name, movements need its key; an unknown name gives an
  // empty one.
  const [agency = ''] = currenciesOf(form).find(([, name]) => name === balances(form).agency.name) ?? [];
  // What is closed goes where this user takes his money.
  const boxes = [ownBox(), payments.at(-1)?._key_scf_kasa, form.values._key_scf_kasa].map(keyOf);
  // The user's own box comes first, then that of the last payment, then the one asked for on the
  // Kasa tab. If none has a key, 0 is sent.
  return movementsOf(payments, balances(form), {
    agency,
    closed: isClosed(form),
    _key_scf_kasa: boxes.find(hasKey) ?? 0,
  });
}

/** Nobody can tell into which cash box goes what is closed without a payment: who has none is asked. */
const lacksBox = (form: CheckOutForm): boolean =>
  !ownBox() && !form.lines(PAYMENTS).length && isClosed(form) && openOf('E', [], balances(form)).gt(0);

const checkOut: WriteCall = (_, form, send) => {
  const owed = balances(form);
  // Passes on the balances behind the movements as well as those first read, which can differ
  // after an earlier try.
  const read = { owed, closes: isClosed(form), shown: form.record.shown };
  return leave(form.record._key, read, movesOf(form), send);
};

/** A guest leaves once. Whoever was still here after his check-out had got lost may have left by way of another desk. */
const findLeft: FormApi['findSent'] = async ({ key }, send) => {
  const [left, leaving] = await Promise.all([fetchHasCheckedOut(key, send), leavings.get(key)]);
  // Undefined says that it couldn't be found out, which is different from an empty list of
  // matches.
  if (left === undefined) return undefined;
  // The check-out counts as this one only if the guest has left and a try from here had gone out.
  const isOurs = left && leaving?.isOut;
  // If the guest is still here, the try is kept but no longer counts as sent. A later departure
  // through another desk then isn't mistaken for it.
  if (leaving?.isOut) await leavings.keep(key, isOurs ? undefined : { ...leaving, isOut: undefined });
  return { matches: isOurs ? [{ _key: key }] : [] };
};

/**
 * Returns the text that stops the save, or undefined if nothing does. Balances that are unsure
 * stop it whatever the parameter says; an open rest stops it only where the parameter is set. If
 * closing had already been agreed, a rest means that the account has changed since, hence the
 * other text.
 */
function mayLeave(form: CheckOutForm): SaveBlocker {
  if (form.record.isUnsure) return UNSURE;
  if (isYes(form.parameter('ote.cout.alacakbakiyeuyari')) && remaining(form).gt(0))
    return form.values.$closes ? NEWS : 'Kalan bakiye 0 olmadan cout yapamazsınız!';
}

/** The cash box that a sum goes into, if it does. */
function boxOf(
  form: CheckOutForm,
  { fisturu, _key_scf_kasa, _key_scf_odeme_plani }: CheckOutMovement,
): string {
  // Only cash payments name a box; for a card or a mere closing the text stays empty.
  if (fisturu !== PAID || !isCash(form, _key_scf_odeme_plani)) return '';
  const known = [
    form.record.box,
    form.values._key_scf_kasa,
    ...form.lines(PAYMENTS).map(paid => paid._key_scf_kasa),
  ];
  // Boxes are compared by key, and one without a name is passed over, since another entry for the
  // same box may have it.
  return known.find(box => box?.adi && sameKey(keyOf(box), _key_scf_kasa))?.adi ?? '';
}

/** As it is counted or charged at the desk, and in the main currency. */
function sumOf(form: CheckOutForm, { _key_sis_doviz, tutar, yereltutar }: CheckOutMovement): string {
  const name = textOf(currenciesOf(form), _key_sis_doviz);
  const worth = formatInMainCurrency(yereltutar);
  // 100 EUR worth 3500 is shown as both sums, the main one in brackets. A sum in the main
  // currency, or in one whose name isn't known, is shown once.
  return !name || name === data.anadovizadi ? worth : `${formatNumber(tutar, 2)} ${name} (${worth})`;
}

/**
 * Used before the save and again in afterSave, so that both list the same sums. Movements worth
 * zero are left out of the text only; they are still sent.
 */
const sumsOf = (form: CheckOutForm): RuleAnswer[] =>
  movesOf(form)
    .filter(move => !toBigOrZero(move.yereltutar).eq(0))
    .map(move => {
      const isAgencys = move.fisturu === PAID && move.odemeturu === 'A';
      const name = [move.aciklama || 'Ödeme', isAgencys && `(${payerName(form, 'A')})`].filter(Boolean);
      return large(sumOf(form, move), [name.join(' '), boxOf(form, move)].filter(Boolean).join(' · '));
    });

const UNPAID =
  'Misafirin acentesi yok, acente bakiyesi tahsil edilmeden kapanacak. Misafir ödeyecekse önce folyo işleminde ödeme türünü "Ekstra" yapın.';

/** What was charged to an agency by mistake: the desk collects only what the guest owes himself. */
const isUnpaid = (form: CheckOutForm): boolean =>
  form.record.agency !== undefined &&
  !hasKey(keyOf(form.record.agency)) &&
  openOf('A', form.lines(PAYMENTS), balances(form)).gt(0);

/**
 * Gives false for zero or less, so a credit has to be turned round by the caller: an extra balance
 * of -50 times -1 is announced as 50.
 */
const named = (name: string, sum: Big) =>
  sum.gt(0) && `${translate._(name)}: ${formatInMainCurrency(sum.toFixed())}`;

const whoLeaves = ({ rezno, misafir, odano }: CheckOutForm['record']): string =>
  whose({ rezno: rezno!, misafiradisoyadi: misafir!, odano: odano! });

/** The last look at what is going to be booked. */
const confirmationRules: readonly ConfirmationRule<CheckOutForm>[] = [
  ({ record }) => large(whoLeaves(record)),
  sumsOf,
  form => large(changeOf(form).gt(0) && formatInMainCurrency(changeOf(form).toFixed()), 'Para üstü'),
  form => warning(named('Kalan bakiye', remaining(form))),
  // Who has paid in advance and leaves early gets the rest back.
  form => warning(named('Misafirin alacağı', toBigOrZero(balances(form).extra).times(-1))),
  // It may be the guest's own money, booked on the wrong account: he would pay the same twice.
  form =>
    warning(
      named('Acentenin alacağı', toBigOrZero(balances(form).extra).minus(toBigOrZero(balances(form).total))),
    ),
  form => isUnpaid(form) && warning(UNPAID),
  ...oddities,
];

const LATE =
  'Hesap kapanırken odaya işlem girilmiş. Misafir ödememiş, tutar kasaya işlenmemiş olabilir, kontrol edin:';

/** What a colleague posts between the last look at the account and its closing is closed with it, and nobody has paid. */
async function tellLate({ record }: CheckOutForm, app: AppServices): Promise<void> {
  // Slip numbers known when the form was read. If the charges couldn't be read then, they aren't
  // fetched again and nothing is reported.
  const known: unknown[] | undefined = record.charges?.map(row => row.fisno);
  const charges = known && (await chargesOf(record._key, app.callServer));
  // What the check-out itself has posted is this user's.
  const late = charges?.filter(row => !known!.includes(row.fisno) && !isStoredByUser(row));
  if (!late?.length) return;
  const sums = late.map(row => `${row.fisno}: ${formatInMainCurrency(row.yerelborc)}`);
  const who = whoLeaves(record);
  await app.askUser('Check Out', [who, '', translate._(LATE), ...sums].join('\n'), ['Tamam'], 'Warning');
}

const paymentCard = rowDesign(
  ['"Tutar:"+tutar+doviz black 14 bold left 3', '"Kur:"+dovizkuru dövizkuru black 14 right 2'],
  ['"Toplam:"+yereltutar yerelpara black 14 left 3', 'odemeplani black 14 right 2'],
  ['aciklama black 14 left 5'],
);

const line = (name: string, title: string, kind: string, more = {}) =>
  field(`ote_cout.${name}`, title, kind, more);
/**
 * One definition for both the Kasa tab and the payment lines: a change here reaches both.
 */
const box = line('_key_scf_kasa', 'Kasa', 'lookup', {
  mandatory: true,
  targetscreenid: 'scf3000',
  targetresultkey: 'kasakartkodu',
  infofields: ['adi'],
});

export const Ote1000Cout = defineForm<CheckOut>({
  code: 'Ote1000Cout',
  title: 'Check Out',
  listScreen: 'Ote1000',
  template: [
    // What it comes to is a value of the form: when others change it, the desk is asked again.
    page('Bakiye', [line('hesap', 'Hesap', 'text', { show: false })]),
    page('Kasa', [box]),
    {
      pagename: 'Ödemeler',
      pagetype: 'Liste',
      tagname: PAYMENTS,
      alanlar: [
        line('tutar', 'Tutar', 'numeric', { mandatory: true, precision: 2 }),
        line('_key_sis_doviz', 'Döviz', 'combo', { mandatory: true }),
        line('dovizkuru', 'Kur', 'numeric', { precision: 4 }),
        line('yereltutar', 'Toplam', 'numeric', { mandatory: true, precision: 2 }),
        line('odemeturu', 'Ödeme Türü', 'combo', { mandatory: true }),
        line('_key_scf_odeme_plani', 'Ödeme Planı', 'combo', { mandatory: true }),
        box,
        line('aciklama', 'Açıklama', 'text'),
      ],
    },
  ],
  api: { read: readStay, readLatest: readStay, add: checkOut, findSent: findLeft },
  async convertRecord(record, app) {
    const stay = record as CheckOut;
    const left = await leavings.get(stay._key);
    // Without an answer the form still opens on the balances just read, but isUnsure then makes
    // mayLeave refuse the save.
    const owed = await owedNow(left, stay, app);
    const balances = owed ?? stay.shown;
    // Both hesap and closes come from accountOf, so a closing agreed in an earlier try can be held
    // against the account as it is now.
    return {
      ...stay,
      balances,
      hesap: accountOf(balances),
      isUnsure: !owed,
      closes: left?.closes ? accountOf(left.owed) : undefined,
    };
  },
  components: { bar: Open, Bakiye: Statement },
  fieldStates: form => ({ 'tab:Kasa': { shown: lacksBox(form) } }),
  buttons: [
    {
      key: 'kapat',
      text: 'Bakiyeleri Kapat',
      icon: 'lock',
      // Also shown when the rest is negative, as a credit can be closed too.
      isShown: form => !remaining(form).eq(0),
    },
  ],
  rules: [
    {
      // Nothing is closed before the check-out: whoever gives it up, or leaves it to another desk, loses no money.
      on: 'press:kapat',
      async run(form, app) {
        const [payments, owed] = [form.lines(PAYMENTS), balances(form)];
        const agency = `${formatNumber(agencyOpen(payments, owed).toFixed(), 2)} ${owed.agency.name}`;
        // Taken before the question is put: the consent belongs to the account as shown, even if
        // hesap changes while the dialog is open.
        const $closes = form.values.hesap;
        const isAgreed = await confirmWithLines(
          app,
          ['Bakiyeleri Kapat', 'Ekstra ve acente bakiyesi kapatılacak. Devam edilsin mi?'],
          [
            large(formatInMainCurrency(openOf('E', payments, owed).toFixed()), 'Ekstra Bakiye'),
            large(agency, 'Acente Bakiye'),
            unpaid(form),
          ],
        );
        // Consent only marks the form. The closing movements come from movesOf at the save.
        return isAgreed ? { set: { $closes } } : undefined;
      },
    },
  ],
  tabs: [{ linesField: PAYMENTS, lineForm: 'Ote1000CoutOdeme', card: paymentCard }],
  saveChecks: [mayLeave, 'requiredFields'],
  saveQuestion: () => ['Aktarılacak!', question('K', 'A'), 'Evet', 'Hayır'],
  confirmationRules,
  saveText: 'Check Out Yap',
  async afterSave({ refused }, form, app) {
    // Comes before the messages and questions, so that an answer still awaited can't leave the
    // finished try remembered.
    await leavings.keep(form.record._key);
    app.showMessage('Checkout işlemi başarılı', 'Success');
    // The network has sent the call twice, or another desk was faster: only the cash box tells which.
    if (refused)
      await app.askUser(
        'Check Out',
        [LEFT, UNBOOKED, '', ...confirmationTexts(confirmationLines(sumsOf(form)))].join('\n'),
        ['Tamam'],
        'Warning',
      );
    // Not awaited: the question about printing needn't wait for another reading of the charges.
    void tellLate(form, app);
    const prints = form.parameter('ote.cout.konaklamaekstresiyaz');
    const ask = () => app.askUser('Uyarı', 'Konaklama Ekstresi yazdırılsın mı ?', ['Tamam', 'Vazgeç']);
    // With yaz it prints unasked, with sor only after Tamam, and with any other value not at all.
    // The order of the conditions keeps ask from running unless the value is sor.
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
