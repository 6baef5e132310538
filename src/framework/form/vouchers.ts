import { isYes } from '@/core/flags';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { Big, divideOrZero, formatNumber, integerPart, toBig, toBigOrZero } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { isRegistered } from '@/core/screenRegistry';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices, UserSettings } from '@/framework/appServices';
import { large, type RuleAnswer } from '@/framework/question/confirmationRules';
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
  LinkedFields,
  SaveCheck,
  Values,
} from './types';

/** What vouchers have in common: currencies and rates, two sides of an amount, a header that its lines follow. */

/** One look for several fields: each('borc yerelborc', { show: false }). */
export const statesFor = (names: string, state: FieldState): FieldStates =>
  Object.fromEntries(names.split(' ').map(name => [name, state]));

/** Fields that have nothing to say while the record is as it is. */
export const lockedWhen = (names: string, isLocked: boolean): FieldStates =>
  statesFor(names, { locked: isLocked });

/** Amounts of a given line are for those who have the right; what the user enters himself is no secret to him. */
export const hiddenAmounts = (form: Form, right: string, names: string[]): FieldStates =>
  isStoredOrCopied(form.record) && !form.hasRight(right) ? statesFor(names.join(' '), { shown: false }) : {};

/** A voucher's day and hour are facts for the books. */
export const CHANGE_DATE_RIGHT = 'gen.scf.scf22010';

/** What comes in below 0 goes out: that takes the right to the kind of slip by which money goes out. */
export const requireIncomingAmount =
  (amountField: string, outgoingRight: string | undefined): SaveCheck =>
  form =>
    toBigOrZero(form.values[amountField]).lt(0) && !form.hasRight(outgoingRight!)
      ? 'Tutar sıfırdan büyük olmalıdır.'
      : undefined;

/** A line's debit or credit in the main currency, with all its places. */
export const exactMainAmount = (line: Values, side: string): Big =>
  toBigOrZero(line[side]).times(toBigOrZero(line.dovizkuru));
/** As the books have it: in whole kuruş. */
const bookedMainAmount = (line: Values, side: string): Big =>
  (toBig(line[`yerel${side}`]) ?? exactMainAmount(line, side)).round(2, Big.roundHalfUp);

/** What all lines come to on both sides, in the main currency. */
export const sideTotals = (lines: Values[], amountOf = bookedMainAmount): { borc: Big; alacak: Big } => {
  const sum = (name: string) => lines.reduce<Big>((all, line) => all.plus(amountOf(line, name)), new Big(0));
  return { borc: sum('borc'), alacak: sum('alacak') };
};

/** Debit and credit of all lines, in the main currency, differ. */
export function isUnbalanced(form: Form, linesField: string): boolean {
  const lines = form.lines(linesField);
  const differ = ({ borc, alacak }: ReturnType<typeof sideTotals>) => borc.minus(alacak).abs().gte('0.00005');
  if (!differ(sideTotals(lines, exactMainAmount))) return false;
  // A foreign amount has more places than money: lira can only meet it as it is booked.
  return lines.every(line => toBigOrZero(line.dovizkuru).eq(1)) || differ(sideTotals(lines));
}

/** No amount can say more. */
const HALF_A_CENT = '0.005';

/**
 * What changes its currency is hardly ever worth the same to the kuruş at rates as a bank names them. What is left over
 * goes into one of the rates: behind the places that anybody sees, or as much as no cent of the foreign amount can express.
 * `isExchange`: where one amount has become one other, both stand on the bank's receipt, and a rate that nobody has typed follows
 * from them, as when notes are exchanged.
 */
export const adjustRateToBalance = (
  linesField: string,
  isTransfer: (form: Form) => boolean,
  linkedFields: readonly LinkedFields[],
  isExchange = false,
): FieldRule => ({
  on: linesField,
  alsoRunsFor: 'form',
  run(form) {
    if (!isTransfer(form) || !isUnbalanced(form, linesField)) return undefined;
    const { borc, alacak } = sideTotals(form.lines(linesField), exactMainAmount);
    const difference = borc.minus(alacak);
    const decimals = decimalsFor('doviz', form.parameter);
    const isPair = isExchange && form.lines(linesField).length === 2 && !borc.eq(0) && !alacak.eq(0);
    const adjustLine = (line: Values) => {
      const rate = toBigOrZero(line.dovizkuru);
      const rateChange = divideOrZero(difference, toBigOrZero(line.borc).minus(toBigOrZero(line.alacak)));
      const dovizkuru = rate.minus(rateChange).round(10);
      const isVisibleChange = !dovizkuru.round(decimals).eq(rate.round(decimals));
      const isMoreThanRounding = isVisibleChange && difference.abs().gt(rate.times(HALF_A_CENT));
      if (rateChange.eq(0) || rate.eq(1) || (isMoreThanRounding && (!isPair || integerPart(rate).eq(1))))
        return undefined;
      // Lira that somebody has typed stay.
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

/** The question names so many lines at most: nobody checks more at a glance. */
const MAX_LINES = 3;

const sideOf = (line: Values): 'borc' | 'alacak' => (toBigOrZero(line.borc).eq(0) ? 'alacak' : 'borc');
const SIGNS = { borc: '(B)', alacak: '(A)' };

/**
 * For the question before a save: whose account each line moves, by how much, and to which side unless the slip's kind says so.
 */
export const describeAccountMovements =
  (
    linesField: string,
    table: string,
    isOneSided: (form: Form) => boolean,
    accountField = '_key_scf_carikart',
    showsAccountAmount = false,
  ) =>
  (form: Form): RuleAnswer => {
    const lines = form.lines(linesField);
    const hasSigns = !isOneSided(form);
    const described = lines.slice(0, MAX_LINES).map(line => {
      const side = sideOf(line);
      const name = line[accountField]?.unvan ?? line._key_bcs_bankahesabi?.hesapadi ?? '';
      const sum = (name: string) =>
        [formatNumber(line[name], 2), currencyTextOf(`${table}.${name}`, line)].filter(Boolean).join(' ');
      // What it counts as for an account in another currency.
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

/** The voucher's project becomes that of new lines, and of those that are there when the user wants it. */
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

async function fetchSalesperson(key: unknown, app: AppServices): Promise<Values | undefined> {
  const person = resultOf(await app.callServer('scf_satiselemani_getir', { key }));
  return person && { _key: keyText(key), kodu: person.kodu, aciklama: person.aciklama };
}

/**
 * An account brings its salesperson and description, where the company wants that. Somebody's own description stays, and
 * that of the account before doesn't: beside one without a salesperson stands again what did before there was any account.
 */
export async function salespersonFromAccount(
  form: Form,
  app: AppServices,
  account: Values | undefined,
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

/** The user's own salesperson for a new record, where the company wants that. */
export const fetchUserSalesperson = async (
  form: Form,
  app: AppServices,
  parameter = 'scf.satiselemani.kullanici',
): Promise<Values | undefined> =>
  form.mode === 'New' && isYes(form.parameter(parameter)) && hasKey(form.defaults.salesPerson)
    ? fetchSalesperson(form.defaults.salesPerson, app)
    : undefined;

/** A new record belongs to the user's own salesperson, unless it has one by then. */
export const presetSalesperson = (parameter?: string): FieldRule => ({
  on: 'open',
  fillsLookups: ['_key_scf_satiselemani'],
  async run(form, app) {
    const has = () => hasKey(keyOf(form.values._key_scf_satiselemani));
    const person = has() ? undefined : await fetchUserSalesperson(form, app, parameter);
    return person && !has() ? { set: { _key_scf_satiselemani: person } } : undefined;
  },
});

/** What was paid by the lines of a slip isn't paid by those of its copy. */
export const withoutPaymentLinks = (): Values => ({ m_borcalacakesleme_baglantilari: undefined });

/** An opening voucher stands at its books' first moment. */
export const openingDateAndTime = ({ defaults }: Pick<UserSettings, 'defaults'>): Values => ({
  tarih: defaults.fiscalPeriod.baslangictarihi,
  saat: '00:00:00',
});

/** A copy of what was planned for a later day: it is planned for that day, too. */
export const isCopyOfFutureRecord = ({ isCopy, record, defaults }: Form): boolean =>
  isCopy && String(record.tarih ?? '').slice(0, 10) > defaults.today;

/** The day and the user's defaults for a new voucher. `group` names the kind of its authority codes. */
export const initialVoucherValues = (form: Form, authorityGroup?: number): Values => ({
  tarih: form.defaults.bookingDay,
  _key_sis_seviyekodu: authorityGroup === undefined ? undefined : form.defaults.authorityCode(authorityGroup),
  _key_sis_ust_islem_turu: form.defaults.upperOperation,
});

/** A voucher of an upper operation that isn't the user's closes again. */
export const closeWithoutOperationRight: FieldRule = {
  on: 'open',
  async run(form, app) {
    const key = keyOf(form.record._key_sis_ust_islem_turu);
    if (form.mode === 'New' || !hasKey(key)) return undefined;
    const allowed: Values[] | undefined = resultOf(await app.callServer(methods.ustIslem));
    if (!allowed || allowed.some(one => sameKey(one._key, key))) return undefined;
    app.showMessage('Üst işlem yetki koduna sahip olmadığınızdan, belgeyi görüntüleyemezsiniz!');
    return { closeForm: true };
  },
};

interface PrintOptions {
  /** Company parameter that wants the question asked. */
  enablingParameter?: string;
  /** Whom the report is mailed to, where it isn't the record itself that knows. */
  mailRecipientKey?(form: Form): unknown;
  /** Printed at once it takes the report's first design where none is the usual one. */
  allowsAnyDesign?: true;
  /** Reads the record again under this method: the server may have given it another number. */
  rereadMethod?: string;
  /** What a report on many records needs to print this one alone. */
  paramsForOneRecord?(saved: Values): Values;
}

/** Offers the report of what was just saved. */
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
      if (await printQuickly(app, { reportCode: reportCode, title, reportParams, allowsAnyDesign })) return;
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
