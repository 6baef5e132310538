import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { findRowByKey, keyOf, keyText, sameKey } from '@/core/keys';
import { type Big, integerPart, toBig, toBigOrZero } from '@/core/numbers';
import type { PayrollParameters, Timesheet, TimesheetRow } from '@/core/records/personnel';
import { translate } from '@/core/translate';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { Form, FormValues, SaveBlocker, SaveCheck } from '@/framework/form/types';
import { EMPLOYEE_CARD_RIGHT } from '@/framework/records/amountRights';
import { requireEmployee } from '@/framework/records/employee';
import { fetchPayrollParameters } from './payrollParameters';
import { computeTotal } from './timesheetTotals';

const withoutZeros = (value: Big): string => String(Number(value));

/**
 * Creates a check that needs the company's payroll parameters. Without them the timesheet can't be saved, and the user
 * is told why.
 */
const createLimitCheck =
  (
    check: (
      form: Form<Timesheet>,
      app: AppServices,
      set: PayrollParameters,
    ) => SaveBlocker | Promise<SaveBlocker>,
  ): SaveCheck<Timesheet> =>
  async (form, app) => {
    const parameters = await fetchPayrollParameters(form, app);
    return typeof parameters === 'string' ? parameters : check(form, app, parameters);
  };

/** Refuses more insured days than the company counts in a month. */
const checkInsuredDays = createLimitCheck((form, _, { aygunsayisi }) =>
  integerPart(form.values.toplamsigortagun).gt(integerPart(aygunsayisi))
    ? translate._('per00052').replace('<b>%d</b>', withoutZeros(toBigOrZero(aygunsayisi)))
    : undefined,
);

/**
 * Tells the user that a reason for missing days may be needed, if the company has switched off its own check and the
 * form has no field for the reason. Doesn't wait for him, and always returns undefined: the timesheet is saved all the
 * same.
 */
function warnAboutMissingDays(form: Form<Timesheet>, app: AppServices): SaveBlocker {
  if (isYes(form.parameter('per.personel.eksikgunkontrolu'), true) || '_key_per_eksikgun' in form.values)
    return;
  const text = 'Eksik gün bilgisi girilmesi gerekebilir,kontrol ediniz.';
  app.showMessage(text);
  void app.askUser('Uyarı!', `[${data.user_name}] ${translate._(text)}`, ['Tamam'], 'Warning');
}

/** Creates a check that refuses a total above this limit, with this text. */
const createTotalCheck =
  (name: 'toplambordrogun' | 'toplamfazlamesaisaat', limit: number, text: string): SaveCheck<Timesheet> =>
  form =>
    toBigOrZero(computeTotal(form, name)).gt(limit) ? text : undefined;

/**
 * Returns a text for the caller to show if somebody earns less than the minimum wage: he is insured for the minimum all
 * the same. Undefined if he earns enough, his wage isn't known, or he is a trainee, a foreigner or "other". `day`: a
 * day of the month, as the minimum changes in August; without it that from August on is taken.
 */
export function describeMinimumInsurance(
  sheet: FormValues<Timesheet>,
  parameters: Pick<PayrollParameters, 'asgariucretnormal' | 'asgariucretnormal2'>,
  day?: string,
): string | undefined {
  const [wage, minimum] = [toBig(sheet.maas), toBig(parameters.asgariucretnormal)];
  if (!wage || !minimum || !['1', '2', '3'].includes(String(sheet.sigortagrubu))) return undefined;
  const month = Number(day?.slice(5, 7));
  const base = month >= 1 && month <= 7 ? minimum : toBigOrZero(parameters.asgariucretnormal2);
  const least = base.times(toBigOrZero(sheet.toplamsigortagun)).div(30);
  // Wages are for a month, for each day or for each hour.
  const isMonthly = !sheet.odemeturu || sheet.odemeturu === 'A';
  const times = toBigOrZero(sheet.odemeturu === 'G' ? sheet.toplamsigortagun : sheet.toplamsigortasaat);
  const earned = isMonthly ? wage : wage.times(times);
  if (earned.gte(isMonthly ? minimum : least)) return undefined;
  return `Personel puantajında sigorta matrahı SGK Tabanından hesaplanacaktır. (Taban: ${withoutZeros(least)}, Hesaplanan: ${isMonthly ? sheet.maas : withoutZeros(earned)})`;
}

/** Shows that text, but only to users who may see wages. Refuses nothing. */
const showMinimumInsurance = createLimitCheck((form, app, set) => {
  // The month only counts for a new timesheet.
  const day = form.mode === 'New' ? (form.values.duzenlemetarihi ?? undefined) : undefined;
  const text = form.hasRight(EMPLOYEE_CARD_RIGHT) && describeMinimumInsurance(form.values, set, day);
  if (text) app.showMessage(text);
});

/**
 * Refuses a timesheet that brings the employee's overtime of its year above what is allowed, or if his other timesheets
 * can't be read. One that doesn't add to the overtime is never refused: otherwise a year that is above the limit
 * already couldn't be corrected step by step.
 */
const checkOvertimeOfYear = createLimitCheck(async (form, app, { maxfazlamesai }) => {
  const person = keyOf(form.values._key_per_personel);
  const rows = resultOf(
    await app.callServer<TimesheetRow[]>('per_personel_puantaj_listele', { key: keyText(person) }),
  );
  if (!Array.isArray(rows)) return 'Personelin fazla mesaisi okunamadı. Tekrar deneyin.';
  const yearOf = (sheet: Pick<FormValues<Timesheet>, 'duzenlemetarihi'>) =>
    String(sheet.duzenlemetarihi).slice(0, 4);
  const sheetsOfYear = rows.filter(
    row => sameKey(row._key_per_personel, person) && yearOf(row) === yearOf(form.values),
  );
  // A copy is stored beside its source.
  const storedKey = form.isCopy ? undefined : form.record._key;
  const storedHours = integerPart(findRowByKey(sheetsOfYear, storedKey)?.toplamfazlamesaisaat);
  const addedHours = integerPart(computeTotal(form, 'toplamfazlamesaisaat')).minus(storedHours);
  const hoursOfYear = sheetsOfYear.reduce(
    (sum, row) => sum.plus(integerPart(row.toplamfazlamesaisaat)),
    addedHours,
  );
  if (addedHours.lte(0) || hoursOfYear.lte(integerPart(maxfazlamesai))) return;
  return translate._('per00054').replace('<b>%.2f</b>', withoutZeros(toBigOrZero(maxfazlamesai)));
});

/** All checks before a timesheet is saved, in their order. */
export const timesheetChecks: SaveCheck<Timesheet>[] = [
  requireEmployee,
  checkInsuredDays,
  warnAboutMissingDays,
  createTotalCheck('toplambordrogun', 31, 'Bordro gün sayısı 31 günü geçmemelidir'),
  createTotalCheck('toplamfazlamesaisaat', 90, 'Toplam fazla mesai saati 90 geçmemelidir'),
  showMinimumInsurance,
  'requiredFields',
  checkOvertimeOfYear,
];
