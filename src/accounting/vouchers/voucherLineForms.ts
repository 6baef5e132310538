import { formatDay } from '@/core/days';
import { isYes } from '@/core/flags';
import { hasKey, keyOf } from '@/core/keys';
import { type Big, sumField, toBigOrZero } from '@/core/numbers';
import type {
  AccountingVoucher,
  AccountingVoucherLine,
  AccountingVoucherLineCostShare,
  LedgerAccount,
  LedgerAccountRow,
} from '@/core/records/accounting';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { defineLineForm } from '@/framework/form/defineForm';
import { originsInLine, typedByUser } from '@/framework/form/origins';
import { CURRENCY_AND_RATE, debitAndCredit, isRateLocked, rateRule } from '@/framework/form/rates';
import type { FieldRule, Form, FormPatch, FormValues, Maybe, Values } from '@/framework/form/types';
import { statesFor } from '@/framework/form/vouchers';
import { rowDesign } from '@/framework/rows/rowDesign';
import { PAYMENT, RATE_DIFFERENCE, RECEIPT, voucherKind } from './voucherKinds';

const COST_SHARES = 'm_masrafkalemleri';

type VoucherLine = FormValues<AccountingVoucherLine>;
type LineForm = Form<AccountingVoucherLine, AccountingVoucher>;
type Amounts = Pick<VoucherLine, 'borc' | 'alacak'>;

/** Returns the side with an amount other than 0, debit first. */
const filledSide = (line: Amounts) =>
  (['borc', 'alacak'] as const).find(name => !toBigOrZero(line[name]).eq(0));
/** Returns an amount on one side, with an empty other side: { borc: '120', alacak: '' }. */
const amountsOnSide = (side: 'borc' | 'alacak', amount: Big) => ({
  borc: '',
  alacak: '',
  [side]: amount.toFixed(),
});

/**
 * Returns the part of a line's amount that a cost centre gets, on the same side. Undefined if the line has no amount.
 * Doesn't round.
 */
function amountsOfShare(percent: unknown, line: Amounts): Amounts | undefined {
  const side = filledSide(line);
  return side ? amountsOnSide(side, toBigOrZero(line[side]).times(toBigOrZero(percent)).div(100)) : undefined;
}

/** Returns a text that only changes if the line's amount or the percentages of its cost centres do. */
const describeDivision = (line: Partial<AccountingVoucherLine>): string =>
  [line.borc, line.alacak, ...(line[COST_SHARES] ?? []).map(({ oran }) => oran)]
    .map(value => toBigOrZero(value).toFixed())
    .join();

/**
 * Returns a copy of the line with its amount divided among its cost centres by their percentages, rounded to two
 * decimals. If they make 100 % together, the last one gets the rest. Unchanged without cost centres or amount, and if
 * neither amount nor percentages differ from `storedLine`.
 */
export function divideAmongCostCenters(
  line: AccountingVoucherLine,
  storedLine: Partial<AccountingVoucherLine> = {},
): AccountingVoucherLine {
  const shares = line[COST_SHARES] ?? [];
  const side = filledSide(line);
  if (!side || !shares.length || describeDivision(line) === describeDivision(storedLine)) return line;
  const last = sumField(shares, 'oran').eq(100) && shares.findLast(({ oran }) => !toBigOrZero(oran).eq(0));
  let rest = toBigOrZero(line[side]);
  const parts = shares.map(share => {
    if (toBigOrZero(share.oran).eq(0)) return share;
    const part =
      share === last ? rest : toBigOrZero(line[side]).times(toBigOrZero(share.oran)).div(100).round(2);
    rest = rest.minus(part);
    return { ...share, ...amountsOnSide(side, part) };
  });
  return { ...line, [COST_SHARES]: parts };
}

/**
 * Returns a line's description in the company's format: "[turu] [fisno]" gives "S F-100". It knows [turu], [fisno],
 * [aciklama] and [tarih]; others stay as they are. Missing values leave nothing.
 */
export function describeLine(format: string, line: VoucherLine): string {
  const parts: Values = {
    turu: line.mfkturu,
    fisno: line.islemfisno,
    aciklama: line._key_muh_hesapkarti_karsi?.aciklama ?? ' ',
    tarih: formatDay(line.islemtarihi),
  };
  return Object.entries(parts).reduce(
    (text, [name, value]) => text.replace(`[${name}]`, () => String(keyOf(value) ?? '')),
    format,
  );
}

/** Number and date of the document. They are typed last, when there is a description already. */
const DOCUMENT_FIELDS = ['islemfisno', 'islemtarihi'];

/**
 * Fills in a line's description in the company's format, if the company wants that. A text that the user has written
 * stays.
 */
const descriptionRule: FieldRule<AccountingVoucherLine, AccountingVoucher> = {
  on: ['mfkturu', '_key_muh_hesapkarti_karsi', ...DOCUMENT_FIELDS],
  run(form, _, { field }) {
    if (!isYes(form.parameter('muh.muhasebefisi.otomatiksatiraciklamasi'))) return;
    const format = String(form.parameter('muh.muhasebefisi.otomatiksatiraciklamasiformati') ?? '');
    const text = form.values.aciklama;
    const isStoredText =
      text === form.record.aciklama && text?.trim() !== describeLine(format, form.record).trim();
    // A stored text that doesn't follow the format was written by somebody. It stays if only the document is corrected.
    const isUserText = form.lastSetByUser('aciklama') || (DOCUMENT_FIELDS.includes(field) && isStoredText);
    return text && isUserText ? undefined : { set: { aciklama: describeLine(format, form.values) } };
  },
};

/** Returns whether this line has to be a cash account: the first line of receipts and payments. */
const isCashLine = (form: LineForm): boolean =>
  form.lineIndex === 0 && [RECEIPT, PAYMENT].includes(voucherKind(form.parentForm ?? form));

/**
 * Returns a patch that sets the line's currency to that of its account: { set: { _key_sis_doviz } }. Asks the server
 * only if the given row has no currency. Undefined if the account has none, or there is no answer; the user isn't told.
 */
async function fetchAccountCurrency(
  account: Partial<LedgerAccountRow>,
  app: Pick<AppServices, 'callServer'>,
): Promise<Maybe<FormPatch<AccountingVoucherLine>>> {
  const args = { key: account._key };
  const card = hasKey(keyOf(account._key_sis_doviz))
    ? account
    : resultOf(await app.callServer<LedgerAccount>('muh_hesapkarti_getir', args, { silent: true }));
  const currency = keyOf(card?._key_sis_doviz);
  return hasKey(currency) ? { set: { _key_sis_doviz: currency } } : undefined;
}

/**
 * Returns whether the line keeps its currency when it gets another account: if the user has chosen it, or if the line
 * is stored or copied.
 */
const keepsCurrency = (form: LineForm): boolean =>
  !!form.lastSetByUser('_key_sis_doviz') ||
  typedByUser(originsInLine(form.record), ['_key_sis_doviz']).length > 0 ||
  (form.mode !== 'New' && (hasKey(keyOf(form.record._key)) || !!form.parentForm?.isCopy));

/**
 * Takes over the currency of the chosen account. Refuses main accounts, and in the first line of receipts and payments
 * all but cash accounts: tells the user and empties the field.
 */
const accountRule: FieldRule<AccountingVoucherLine, AccountingVoucher> = {
  on: '_key_muh_hesapkarti',
  run(form, app, { row }) {
    if (!row) return;
    const picked: Partial<LedgerAccountRow> = row;
    const refusal =
      isCashLine(form) && String(picked.hesapcinsi) !== '1'
        ? 'Lütfen cinsi kasa olan bir hesap seçiniz!'
        : isYes(picked.anahesap) && 'Lütfen alt hesap seçiniz!';
    if (!refusal) return keepsCurrency(form) ? undefined : fetchAccountCurrency(picked, app);
    void app.askUser('Uyarı', refusal, ['Tamam'], 'Information');
    return { set: { _key_muh_hesapkarti: null } };
  },
};

/**
 * Returns why the line can't be saved: it needs an account, a rate above 0, and an amount above 0 in either debit or
 * credit, not in both.
 */
function checkAmounts(form: LineForm): string | undefined {
  const sides = (['borc', 'alacak'] as const).map(name => toBigOrZero(form.values[name]));
  const one = sides.some(side => side.eq(0)) && sides.some(side => side.gt(0));
  const whole =
    one && toBigOrZero(form.values.dovizkuru).gt(0) && hasKey(keyOf(form.values._key_muh_hesapkarti));
  return whole ? undefined : 'Eksik veya Hatalı Giriş!';
}

/**
 * Returns why the line can't be saved if a purchase or sale names no customer or supplier, though the company wants
 * that for its reports to the tax office.
 */
const checkCustomer = (form: LineForm): string | undefined =>
  isYes(form.parameter('muh.muhasebefisi.formbabsdecarizorunlu')) &&
  ['A', 'S'].includes(String(keyOf(form.values.mfkturu))) &&
  !hasKey(keyOf(form.values._key_muh_hesapkarti_karsi))
    ? 'Form ba/bs hesaplaması yapılabilmesi için  cari hesap bilgisini girmelisiniz!!'
    : undefined;

/**
 * Returns why the line can't be saved if only some of the document's kind, number and date are given, though the
 * company wants all or none.
 */
function checkDocument(form: LineForm): string | undefined {
  if (!isYes(form.parameter('muh.muhasebefisi.belgetarihnoturzorunlulugu'))) return undefined;
  const given = new Set([
    hasKey(keyOf(form.values.belgeturu)),
    !!form.values.islemfisno,
    !!form.values.islemtarihi,
  ]);
  return given.size > 1 ? 'Belge No , Belge Tarihi ve Belge Türü boş bırakılamaz!' : undefined;
}

export const VoucherLineForm = defineLineForm<AccountingVoucherLine, AccountingVoucher>({
  code: 'Muh1201Kalemler',
  initialValues: form => ({
    _key_sis_doviz: form.defaults.currency,
    dovizkuru: '1',
    islemtarihi: '',
    mfkturu: 'D',
  }),
  fieldStates: form => ({
    _key_muh_hesapkarti_karsi: { title: 'Cari Hesap' },
    mfkturu: { title: 'Türü' },
    islemtarihi: { title: 'Belge Tarihi' },
    islemfisno: { title: 'Belge No', numberSeries: { getDataOnStart: false } },
    yerelborc: { title: 'Borç (TL)' },
    yerelalacak: { title: 'Alacak (TL)' },
    dovizkuru: { locked: isRateLocked(form), required: true },
    ...(form.lineIndex === 0 &&
      voucherKind(form.parentForm ?? form) === PAYMENT && { borc: { locked: true } }),
    ...(form.lineIndex === 0 &&
      voucherKind(form.parentForm ?? form) === RECEIPT && { alacak: { locked: true } }),
    ...(voucherKind(form.parentForm ?? form) === RATE_DIFFERENCE &&
      statesFor('borc alacak', { shown: false })),
  }),
  linkedFields: [debitAndCredit],
  mergeTogether: [CURRENCY_AND_RATE],
  rules: [
    rateRule('_key_sis_doviz', 'dovizkuru'),
    {
      on: ['borc', 'alacak'],
      alsoRunsFor: 'form',
      run: form => ({ lines: { [COST_SHARES]: share => amountsOfShare(share.oran, form.values) } }),
    },
    accountRule,
    descriptionRule,
  ],
  tabs: [
    {
      linesField: COST_SHARES,
      lineForm: 'Muh1201MasrafKalemleri',
      linesToSend: 'allWithEveryField',
      removedMessage: 'Masraf Kalemi silindi.',
      card: rowDesign([
        '_key_muh_masrafmerkezi.aciklama #FF6D00 14 left 3',
        '"Oran: %"+oran black 14 right 2',
      ]),
    },
  ],
  saveChecks: ['requiredFields', checkAmounts, checkCustomer, checkDocument],
});

/** Changes which percentage of a line a cost centre gets. */
export const VoucherCostShareForm = defineLineForm<AccountingVoucherLineCostShare, AccountingVoucherLine>({
  code: 'Muh1201MasrafKalemleri',
  title: 'Masraf Merkezi',
  initialValues: () => ({ borc: '0.0', alacak: '0.0' }),
  rules: [
    {
      on: 'oran',
      alsoRunsFor: 'load',
      run: (form, _, { value }) => ({ set: amountsOfShare(value, form.parentForm?.values ?? {}) }),
    },
  ],
  saveChecks: [],
});
