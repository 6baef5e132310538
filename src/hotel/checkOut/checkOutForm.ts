import { isStoredByUser } from '@/core/data';
import { isYes } from '@/core/flags';
import { formatInMainCurrency, formatNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { defineForm } from '@/framework/form/defineForm';
import { field, page } from '@/framework/form/template';
import type { FormApi, SaveBlocker, WriteCall } from '@/framework/form/types';
import { confirmationLines, confirmationTexts, large } from '@/framework/question/confirmationRules';
import { confirmWithLines } from '@/framework/question/saveConfirmation';
import { fetchHasCheckedOut } from '@/framework/records/hotelStay';
import { rowDesign } from '@/framework/rows/rowDesign';
import { stateChangeQuestion } from '@/hotel/reservations/stateChanges';
import {
  balancesIn,
  balancesText,
  type CheckOut,
  closesBalances,
  type OpenCheckOut,
  openAgencyAmount,
  openBalance,
  PAYMENTS,
  totalOpen,
} from './balances';
import { confirmationRules, describeMovements, labelOfStay } from './checkOutConfirmation';
import { warnAboutUnpaidBalance } from './checkOutWarnings';
import { ALREADY_LEFT, fetchCharges, fetchCheckOut, MAYBE_NOT_BOOKED } from './fetchCheckOut';
import { movementsToBook } from './movementsToBook';
import { userCashBoxKey } from './paymentForm';
import { askForTotalOwed, closeAndCheckOut, pendingCheckOuts } from './pendingCheckOuts';
import { OpenBalanceBar, StayAccount } from './StayAccount';

const TOTAL_NOT_CHOSEN = 'Odanın toplam borcu seçilmedi. Bu ekranı yeniden açın.';
const BALANCE_CHANGED = 'Bu odanın hesabı az önce değişti. Yeni bakiyeyi kontrol edip tekrar deneyin.';

/**
 * Returns whether the user has to choose a cash box: he has none, enters no payment, and the guest's balance is closed.
 */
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

/**
 * Asks the server whether a check-out without an answer was carried out. Returns one match if this device has sent it
 * and the guest has left since (he may also have left at another desk), `matches: []` if not. Undefined without an
 * answer. Shows no messages.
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

const CHARGED_DURING_CHECK_OUT =
  'Hesap kapanırken odaya işlem girilmiş. Misafir ödememiş, tutar kasaya işlenmemiş olabilir, kontrol edin:';

/**
 * After a check-out, fetches what colleagues have charged to the room while it was being made, and shows it until the
 * user confirms: it was closed along with the rest, so nobody has paid it. Shows nothing if the charges couldn't be
 * read.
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
 * Lets a guest leave: shows what he and his agency owe, takes payments, and closes the balances. Nothing is booked or
 * closed before the check-out itself, so leaving the form loses nothing.
 */
export const CheckOutForm = defineForm<CheckOut>({
  code: 'Ote1000Cout',
  title: 'Check Out',
  listScreen: 'Ote1000',
  template: [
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
