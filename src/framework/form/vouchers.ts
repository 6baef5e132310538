import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { Big, divideOrZero, formatNumber, integerPart, toBig, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import type { AccountRow, AccountSlipLine, Salesperson } from '@/core/records/accounts';
import type { OperationTypeRow } from '@/core/records/system';
import { isRegistered } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices, UserSettings } from '@/framework/appServices';
import { type ConfirmationRule, large } from '@/framework/question/confirmationRules';
import { currencyTextOf } from '@/framework/records/amountCurrency';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { isStoredOrCopied } from './lineList';
import { originsInLine, typedByUser } from './origins';
import { printQuickly } from './quickPrint';
import { computeLineAtRates } from './rates';
import type {
  FieldRule,
  FieldState,
  FieldStates,
  Form,
  FormDefinition,
  FormValues,
  LinkedFields,
  SaveCheck,
  Values,
} from './types';

/** What the forms of vouchers share: debit and credit, projects, salespersons, first values, printing. */

/** Returns the same state for several fields, named in one text: statesFor('borc yerelborc', { shown: false }). */
export const statesFor = (names: string, state: FieldState): FieldStates =>
  Object.fromEntries(names.split(' ').map(name => [name, state]));

/** Returns states that lock several fields, named in one text, or unlock them if `isLocked` is false. */
export const lockedWhen = (names: string, isLocked: boolean): FieldStates =>
  statesFor(names, { locked: isLocked });

/**
 * Returns states that hide these fields of a stored line from users without the right; {} for the others, and for lines
 * that somebody enters now.
 */
export const hiddenAmounts = (form: Form, right: string, names: string[]): FieldStates =>
  isStoredOrCopied(form.record) && !form.hasRight(right) ? statesFor(names.join(' '), { shown: false }) : {};

/** The right to change date and time of a voucher. */
export const CHANGE_DATE_RIGHT = 'gen.scf.scf22010';

/** What the lines of all vouchers have in common. */
type VoucherLine = FormValues<
  Pick<AccountSlipLine, 'borc' | 'alacak' | 'yerelborc' | 'yerelalacak' | 'dovizkuru'>
>;
type Side = 'borc' | 'alacak';

/** Creates a check that stops the save of a negative amount: that is money going out, which needs this right. */
export const requireIncomingAmount =
  (amountField: string, outgoingRight: string | undefined): SaveCheck =>
  form =>
    toBigOrZero(form.values[amountField]).lt(0) && !form.hasRight(outgoingRight!)
      ? 'Tutar sıfırdan büyük olmalıdır.'
      : undefined;

/** Returns a line's debit or credit in the main currency, not rounded. */
export const exactMainAmount = (line: VoucherLine, side: Side): Big =>
  toBigOrZero(line[side]).times(toBigOrZero(line.dovizkuru));
/** Returns a line's debit or credit in the main currency as it is booked: rounded to two decimals. */
const bookedMainAmount = (line: VoucherLine, side: Side): Big =>
  (toBig(line[`yerel${side}`]) ?? exactMainAmount(line, side)).round(2, Big.roundHalfUp);

/** Returns the totals of debit and credit of these lines, in the main currency. */
export const sideTotals = (lines: VoucherLine[], amountOf = bookedMainAmount): { borc: Big; alacak: Big } => {
  const sum = (name: Side) => lines.reduce<Big>((all, line) => all.plus(amountOf(line, name)), new Big(0));
  return { borc: sum('borc'), alacak: sum('alacak') };
};

/**
 * Returns whether debit and credit of all lines differ in the main currency; false without lines. Differences that only
 * come from rounding foreign amounts don't count. Shows nothing and stops no save.
 */
export function isUnbalanced(form: Form, linesField: string): boolean {
  const lines = form.lines(linesField);
  const differ = ({ borc, alacak }: ReturnType<typeof sideTotals>) => borc.minus(alacak).abs().gte('0.00005');
  if (!differ(sideTotals(lines, exactMainAmount))) return false;
  return lines.every(line => toBigOrZero(line.dovizkuru).eq(1)) || differ(sideTotals(lines));
}

/** No amount can say more. */
const HALF_A_CENT = '0.005';

/**
 * Creates a rule for transfers between currencies: when debit and credit of the lines differ only by rounding, it
 * changes the rate of one line a little, so that they are equal, without a question. What the user has typed in the
 * main currency stays. `isExchange`: with exactly two lines the rate may change by any amount, unless he has typed it.
 */
export const adjustRateToBalance = (
  linesField: string,
  isTransfer: (form: Form) => boolean,
  linkedFields: readonly LinkedFields[],
  { isExchange = false } = {},
): FieldRule => ({
  on: linesField,
  alsoRunsFor: 'form',
  run(form) {
    if (!isTransfer(form) || !isUnbalanced(form, linesField)) return undefined;
    const { borc, alacak } = sideTotals(form.lines(linesField), exactMainAmount);
    const difference = borc.minus(alacak);
    const decimals = decimalsFor('doviz', form.parameter);
    const isPair = isExchange && form.lines(linesField).length === 2 && !borc.eq(0) && !alacak.eq(0);
    const adjustLine = (line: VoucherLine) => {
      const rate = toBigOrZero(line.dovizkuru);
      const rateChange = divideOrZero(difference, toBigOrZero(line.borc).minus(toBigOrZero(line.alacak)));
      const dovizkuru = rate.minus(rateChange).round(10);
      const isVisibleChange = !dovizkuru.round(decimals).eq(rate.round(decimals));
      const isMoreThanRounding = isVisibleChange && difference.abs().gt(rate.times(HALF_A_CENT));
      if (rateChange.eq(0) || rate.eq(1) || (isMoreThanRounding && (!isPair || integerPart(rate).eq(1))))
        return undefined;
      const typed = ['yerelborc', 'yerelalacak', ...(isMoreThanRounding ? ['dovizkuru'] : [])];
      if (typedByUser(originsInLine(line), typed).length) return undefined;
      return computeLineAtRates(form, line, { dovizkuru: dovizkuru.toFixed() }, linkedFields);
    };
    const at = form.lines(linesField).findIndex(adjustLine);
    return at < 0
      ? undefined
      : { lines: { [linesField]: (line, i) => (i === at ? adjustLine(line) : undefined) } };
  },
});

/** Nobody checks more lines at a glance. */
const MAX_LINES = 3;

const sideOf = (line: VoucherLine): Side => (toBigOrZero(line.borc).eq(0) ? 'alacak' : 'borc');
const SIGNS = { borc: '(B)', alacak: '(A)' };

interface MovementOptions {
  /** The lines' table on the server, which decides on the currencies of their amounts. */
  table: string;
  /** Whether all lines of this record are on the same side, so that it needn't be named. */
  isOneSided(form: Form): boolean;
  accountField?: string;
  /** Also names the amount in the account's currency. */
  showsAccountAmount?: boolean;
}

/**
 * Creates a rule for the question before a save: a line in large letters for each of the first three lines, "Yılmaz
 * Ltd: 1 200,00 TL (B)", and how many more there are. (B) is debit and (A) credit.
 */
export const describeAccountMovements =
  (
    linesField: string,
    { table, isOneSided, accountField = '_key_scf_carikart', showsAccountAmount = false }: MovementOptions,
  ): ConfirmationRule<Form> =>
  form => {
    const lines = form.lines(linesField);
    const hasSigns = !isOneSided(form);
    const described = lines.slice(0, MAX_LINES).map(line => {
      const side = sideOf(line);
      const name = line[accountField]?.unvan ?? line._key_bcs_bankahesabi?.hesapadi ?? '';
      const sum = (name: string) =>
        [formatNumber(line[name], 2), currencyTextOf(`${table}.${name}`, line)].filter(Boolean).join(' ');
      const accountAmount =
        showsAccountAmount && !toBigOrZero(line[`${side}_cari`]).eq(0) && sum(`${side}_cari`);
      const parts = [
        sum(side),
        accountAmount && accountAmount !== sum(side) && `= ${accountAmount}`,
        hasSigns && SIGNS[side],
      ];
      return large(`${name}: ${parts.filter(Boolean).join(' ')}`.trim());
    });
    const rest = lines.length - described.length;
    return rest ? [...described, translate._('%s kalem daha', { r: [String(rest)] })] : described;
  };

/**
 * Creates a rule: when the user chooses a voucher's project, asks him whether its lines get it, too, those that are
 * there and new ones. The first project of a new voucher is copied without asking. Unless he agrees, and when the
 * project is emptied, the lines keep theirs.
 */
export const copyProjectToLines = (linesField: string): FieldRule => ({
  on: '_key_prj_proje',
  async run(form, app, { value, row }) {
    if (!hasKey(keyOf(value))) return undefined;
    const question = 'Kalemdeki proje kodu güncellensin mi ?';
    const mustAsk = form.mode !== 'New' || form.values.$proje;
    if (mustAsk && (await app.askUser('Uyarı!', question, ['Tamam', 'Vazgeç'])) !== 'Tamam') return undefined;
    const _key_prj_proje = {
      ...value,
      aciklama: row?.aciklama ?? value.aciklama,
      kod: row?.kodu ?? value.kod,
    };
    return {
      set: { $proje: true },
      newLineValues: { [linesField]: { _key_prj_proje } },
      lines: { [linesField]: () => ({ _key_prj_proje }) },
    };
  },
});

/** Fetches a salesperson as a lookup's value. Undefined after telling the user that the server doesn't answer. */
async function fetchSalesperson(
  key: unknown,
  app: AppServices,
): Promise<Pick<Salesperson, '_key' | 'kodu' | 'aciklama'> | undefined> {
  const person = resultOf<Salesperson>(await app.callServer('scf_satiselemani_getir', { key }));
  return person && { _key: keyText(key), kodu: person.kodu, aciklama: person.aciklama };
}

/**
 * Returns the values that a slip gets when its account is chosen, without setting them: the account's salesperson
 * (fetched from the server; only its key without an answer) and description. {} if the company doesn't want that. An
 * account without a salesperson brings back what the slip had before. A description that the user has typed stays.
 */
export async function salespersonFromAccount(
  form: Form,
  app: AppServices,
  account: Partial<AccountRow> | undefined,
): Promise<Values> {
  if (!isYes(form.parameter('scf.satiselemani.islem.sec')) || !account) return {};
  const { _key_scf_satiselemani = null, aciklama = '', $unbound } = form.values;
  const key = keyOf(account._key_scf_satiselemani);
  const person = hasKey(key) && ((await fetchSalesperson(key, app)) ?? { _key: keyText(key) });
  const values = person
    ? { _key_scf_satiselemani: person, aciklama: account.aciklama ?? '' }
    : Object.fromEntries(Object.entries($unbound ?? {}).filter(([name]) => !form.lastSetByUser(name)));
  if (form.lastSetByUser('aciklama') || form.record.aciklama) delete values.aciklama;
  return { ...values, $unbound: person ? ($unbound ?? { _key_scf_satiselemani, aciklama }) : undefined };
}

/**
 * Fetches the user's own salesperson for a new record, as a lookup's value. Undefined for stored records, if he has
 * none, if the company doesn't want it (`parameter`), or without an answer, which he has been told.
 */
export const fetchUserSalesperson = async (
  form: Form,
  app: AppServices,
  parameter = 'scf.satiselemani.kullanici',
): ReturnType<typeof fetchSalesperson> =>
  form.mode === 'New' && isYes(form.parameter(parameter)) && hasKey(form.defaults.salesPerson)
    ? fetchSalesperson(form.defaults.salesPerson, app)
    : undefined;

/**
 * Creates a rule that sets the user's own salesperson in a new record when it opens, without a question, unless one is
 * chosen by then. Does nothing if he has none, if the company hasn't turned it on (`parameter`: name of that company
 * parameter), or without an answer, which he is told.
 */
export const presetSalesperson = (parameter?: string): FieldRule => ({
  on: 'open',
  fillsLookups: ['_key_scf_satiselemani'],
  async run(form, app) {
    const has = () => hasKey(keyOf(form.values._key_scf_satiselemani));
    const person = has() ? undefined : await fetchUserSalesperson(form, app, parameter);
    return person && !has() ? { set: { _key_scf_satiselemani: person } } : undefined;
  },
});

/** Returns values that a copied line starts with: it pays none of the invoices that its source has paid. */
export const withoutPaymentLinks = (): Values => ({ m_borcalacakesleme_baglantilari: undefined });

/** Returns date and time of an opening voucher: the first moment of the fiscal period. */
export const openingDateAndTime = ({ defaults }: Pick<UserSettings, 'defaults'>): Values => ({
  tarih: defaults.fiscalPeriod.baslangictarihi,
  saat: '00:00:00',
});

/** Returns whether the form is a copy of a record with a date after today. The copy then keeps that date. */
export const isCopyOfFutureRecord = ({ isCopy, record, defaults }: Form): boolean =>
  isCopy && String(record.tarih ?? '').slice(0, 10) > defaults.today;

/**
 * Returns date, authority code and upper operation for a new voucher, from the user's defaults. Without
 * `authorityGroup` it has no authority code.
 */
export const initialVoucherValues = (form: Form, authorityGroup?: number): Values => ({
  tarih: form.defaults.bookingDay,
  _key_sis_seviyekodu: authorityGroup === undefined ? undefined : form.defaults.authorityCode(authorityGroup),
  _key_sis_ust_islem_turu: form.defaults.upperOperation,
});

/**
 * Rule: when a stored voucher opens, closes it again and tells the user why, if its upper operation isn't one of his.
 * Without an answer from the server it stays open.
 */
export const closeWithoutOperationRight: FieldRule = {
  on: 'open',
  async run(form, app) {
    const key = keyOf(form.record._key_sis_ust_islem_turu);
    if (form.mode === 'New' || !hasKey(key)) return undefined;
    const allowed = resultOf(await app.callServer<OperationTypeRow[]>(methods.ustIslem));
    if (!allowed || allowed.some(one => sameKey(one._key, key))) return undefined;
    app.showMessage('Üst işlem yetki koduna sahip olmadığınızdan, belgeyi görüntüleyemezsiniz!');
    return { closeForm: true };
  },
};

interface PrintOptions {
  /** Company parameter without which nothing is asked. */
  enablingParameter?: string;
  /** Key of the record that has the e-mail address. The saved record's, if not given. */
  mailRecipientKey?(form: Form): unknown;
  /** If no design is set as default, "Hızlı Yazdır" prints with the first one. */
  allowsAnyDesign?: true;
  /** Method that reads the saved record again, because the server may have given it another number. */
  rereadMethod?: string;
  /** Parameters with which a report on many records prints only this one. */
  paramsForOneRecord?(saved: Values): Values;
}

/**
 * Creates a form's `afterSave`: asks the user whether to open the report of the saved record ("Tamam"), to print it at
 * once ("Hızlı Yazdır") or neither, and waits until that is done. Asks again if there was nothing to print.
 * `mailRecipientMethod`: reads the record that has the e-mail address for the report.
 */
export const offerPrintAfterSave =
  (
    reportCode: string,
    title: string,
    mailRecipientMethod: string | undefined,
    {
      enablingParameter,
      mailRecipientKey,
      allowsAnyDesign,
      rereadMethod,
      paramsForOneRecord,
    }: PrintOptions = {},
  ): FormDefinition['afterSave'] =>
  async (reply, form, app) => {
    if (!isRegistered('Rpr2101') || (enablingParameter && !isYes(form.parameter(enablingParameter)))) return;
    const key = reply.key ?? keyOf(reply.result);
    const reread =
      rereadMethod && (await waitWithProgress('Fiş Yükleniyor', app.callServer(rereadMethod, { key })));
    const saved: Values = { ...form.values, ...(reread && resultOf(reread)), _key: key };
    const text = 'Kaydetme işlemi başarılı. Rapor ekranına gidilsin mi?';
    for (;;) {
      const answer = await app.askUser('Rapor ekranına gidilsin mi?', text, [
        'Tamam',
        'Hızlı Yazdır',
        'Vazgeç',
      ]);
      if (answer === 'Tamam') break;
      if (answer !== 'Hızlı Yazdır') return;
      const reportParams = { _key: key, ...paramsForOneRecord?.(saved) };
      if (await printQuickly(app, { reportCode, title, reportParams, allowsAnyDesign })) return;
    }
    await app.openScreen('Rpr2101', {
      screenName: 'rpr2101',
      mod: 'New',
      pageType: 'Normal',
      title,
      parameters: {
        report_code: reportCode,
        mailToParams: mailRecipientMethod
          ? { getirWsKey: mailRecipientKey ? mailRecipientKey(form) : key, getirWsName: mailRecipientMethod }
          : {},
        fisno: { _key: keyText(key), fisno: saved.fisno },
      },
    });
  };
