import { data } from '@/core/data';
import { hasKey, keyOf, sameKey } from '@/core/keys';
import { methods } from '@/core/methods';
import { formatNumber, toBigOrZero } from '@/core/numbers';
import type {
  Employee,
  ItemOfMonth,
  ItemsOfMonth,
  Timesheet,
  TimesheetBenefit,
  TimesheetDeduction,
  TimesheetEarning,
} from '@/core/records/personnel';
import { resultOf } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type {
  FieldChange,
  FieldRule,
  Form,
  FormPatch,
  FormValues,
  Maybe,
  NewValues,
} from '@/framework/form/types';
import { type RuleAnswer, warning } from '@/framework/question/confirmationRules';
import { EMPLOYEE_CARD_RIGHT } from '@/framework/records/amountRights';
import { fetchPayrollParameters } from './payrollParameters';
import { countInsuredDays } from './timesheetDays';
import { EARNINGS } from './timesheetTotals';
import { fetchUnpaidLeaves } from './unpaidLeaves';

type TimesheetForm = Form<Timesheet>;

/**
 * The three kinds of lines, by the timesheet's field. `monthField`: where the server's answer has the employee's items
 * of a month; `kindField`: names what the line is for.
 */
export const LINE_KINDS = {
  m_ekkazanckalemleri: { monthField: '__ekkazanckalemleri', kindField: '_key_per_ekkazanc' },
  m_kesintikalemleri: { monthField: '__kesintikalemleri', kindField: '_key_per_kesinti' },
  m_yardimkalemleri: { monthField: '__yardimkalemleri', kindField: '_key_per_sosyalyardim' },
} as const;
/** A timesheet's field with lines: extra earnings, deductions or social benefits. */
export type LinesField = keyof typeof LINE_KINDS;
export const LINES_FIELDS = Object.keys(LINE_KINDS) as LinesField[];

/** A line of any of the three kinds. */
type AnyLine = TimesheetEarning & TimesheetDeduction & TimesheetBenefit;
type TimesheetLine = FormValues<AnyLine>;
/** An employee's card, or what a list has of it. */
type Card = { [F in 'adisoyadi' | 'durum' | '_key_sis_sube' | WageField | DateField]?: Employee[F] | null };

/** Only users who may see employees' cards see these. */
export const WAGE_FIELDS = ['maas', 'ucretturu', 'odemeturu', 'sigortagrubu'] as const;
type WageField = (typeof WAGE_FIELDS)[number];
const DATE_FIELDS = ['isebaslamatarihi', 'istenayrilmatarihi'] as const;
type DateField = (typeof DATE_FIELDS)[number];
/** Reason for missing days, and days of research. They are emptied for another month or employee. */
const FIELDS_OF_ONE_MONTH = ['_key_per_eksikgun', 'argefaaliyetgunsayisi'] as const;

/**
 * Returns the card without a last day of work if the employee works: it stays on the card when somebody takes back his
 * notice.
 */
export const withoutOldLeavingDay = (card: Card): Card =>
  card.durum === 'A' ? { ...card, istenayrilmatarihi: null } : card;

/**
 * Returns a new line of the timesheet for an item that the employee has in this month, with its amount. `$of` has the
 * item's key. No tax or insurance is deducted from it until the user changes that.
 */
function createLine(line: ItemOfMonth, linesField: LinesField): NewValues<AnyLine> {
  const { kindField } = LINE_KINDS[linesField];
  const free: NewValues<AnyLine> = { sigortadan: 'H', damgadan: 'H', vergiden: 'H', icradahil: 'H' };
  return {
    ...line,
    ...free,
    ...(linesField !== 'm_ekkazanckalemleri' && { brutucretkesintisi: 'H' }),
    [kindField]: { _key: keyOf(line[kindField]), kodu: line.kodu, aciklama: line.aciklama },
    _key: 0,
    $of: line._key,
  };
}

/** Days and hours of an extra earning. What is paid for it follows from them. */
export const TIME_FIELDS = ['gun', 'saat'] as const;
const isPaidByTime = (line: TimesheetLine) => TIME_FIELDS.some(name => !toBigOrZero(line[name]).eq(0));
/**
 * Returns whether an extra earning in a copy still has the days or hours that were worked in the source's month, while
 * the copy is for another month. False for other lines, and if the user has changed days or hours since.
 */
const isWorkOfCopiedMonth = (form: TimesheetForm, linesField: LinesField, line: TimesheetLine): boolean =>
  form.isCopy &&
  form.values.duzenlemetarihi !== form.record.duzenlemetarihi &&
  linesField === EARNINGS &&
  isPaidByTime(line) &&
  (form.record[linesField] ?? []).some(
    one =>
      sameKey(one._key, line._key) &&
      TIME_FIELDS.every(name => toBigOrZero(one[name]).eq(toBigOrZero(line[name]))),
  );

/**
 * Returns the lines of all three kinds, by the timesheet's field, for another employee or month. Lines that the user
 * has entered stay. Those that came from an employee's items give way to `items` if `addsItems`; else they only stay if
 * he has that item now, too. `itemsOfSource`: items of the copied timesheet's employee, by which its lines are
 * recognised.
 */
function createAllLines(
  form: TimesheetForm,
  addsItems: boolean,
  items: Partial<ItemsOfMonth> = {},
  itemsOfSource: Partial<ItemsOfMonth> = {},
): Record<string, NewValues<AnyLine>[]> {
  // Users who may not see wages don't give one employee's amounts to another one by copying.
  const hidesAmounts =
    form.isCopy &&
    !form.hasRight(EMPLOYEE_CARD_RIGHT) &&
    !sameKey(keyOf(form.values._key_per_personel), keyOf(form.record._key_per_personel));
  const createLinesFor = (linesField: LinesField): NewValues<AnyLine>[] => {
    const { monthField, kindField } = LINE_KINDS[linesField];
    const now = items[monthField] ?? [];
    const then = itemsOfSource[monthField] ?? [];
    /** The line has the same kind and amount as the item. */
    const isSameItem = (a: ItemOfMonth, b: TimesheetLine) =>
      sameKey(keyOf(a[kindField]), keyOf(b[kindField])) && toBigOrZero(a.tutar).eq(toBigOrZero(b.tutar));
    const staysInTimesheet = (line: TimesheetLine) => {
      if (isWorkOfCopiedMonth(form, linesField, line)) return false;
      const of = hasKey(line._key) ? then.find(one => isSameItem(one, line))?._key : line.$of;
      return of === undefined || (!addsItems && now.some(one => sameKey(one._key, of)));
    };
    return [
      ...form
        .lines(linesField)
        .filter(staysInTimesheet)
        .map(line => (hidesAmounts && hasKey(line._key) ? { ...line, tutar: null } : line)),
      ...(addsItems ? now.map(line => createLine(line, linesField)) : []),
    ];
  };
  return Object.fromEntries(LINES_FIELDS.map(linesField => [linesField, createLinesFor(linesField)]));
}

/** Returns what a line is for, with its hours: "Fazla Mesai 12 saat". Undefined if its item has no name. */
function describeLine(linesField: LinesField, line: TimesheetLine): string | undefined {
  const name = line[LINE_KINDS[linesField].kindField]?.aciklama;
  const hours =
    linesField === EARNINGS && toBigOrZero(line.saat).gt(0) ? ` ${formatNumber(line.saat)} saat` : '';
  return name && `${name}${hours}`;
}

/**
 * Returns a warning with the names of all lines that come from a copy's source, because they may be paid twice:
 * "Kopyalandı: Fazla Mesai 12 saat, Avans". It is shown in the question before the save, which can go on. False if
 * there are none.
 */
export function warnAboutCopiedLines(form: TimesheetForm): RuleAnswer {
  const names = LINES_FIELDS.flatMap(linesField =>
    form
      .lines(linesField)
      .flatMap((line: TimesheetLine) => (hasKey(line._key) && describeLine(linesField, line)) || []),
  );
  return form.isCopy && names.length > 0 && warning(`Kopyalandı: ${names.join(', ')}`);
}

/**
 * Returns a warning with the names of extra earnings that have days or hours but no amount, such as overtime that
 * somebody has entered who doesn't see wages: "Tutarı girilmemiş: Fazla Mesai 12,5 saat". It is shown in the question
 * before the save, which can go on. False if there are none, or if this user doesn't see wages either.
 */
export function warnAboutUnpaidWork(form: TimesheetForm): RuleAnswer {
  const names = form
    .lines(EARNINGS)
    .filter((line: TimesheetLine) => isPaidByTime(line) && toBigOrZero(line.tutar).eq(0))
    .map((line: TimesheetLine) => describeLine(EARNINGS, line) || 'Ek Kazanç');
  return (
    form.hasRight(EMPLOYEE_CARD_RIGHT) &&
    names.length > 0 &&
    warning(`Tutarı girilmemiş: ${names.join(', ')}`)
  );
}

const NOT_READ =
  'Personelin sabit ek kazanç, kesinti ve sosyal yardımları okunamadı. Varsa satırlarını kendiniz ekleyin.';

const NOT_COPIED = 'Başka ayda çalışılan gün ve saatler kopyalanmadı.';

/**
 * Asks whether the extra earnings, deductions and social benefits that the employee has this month shall be added to
 * the timesheet. False without asking if there are none. `name`: the employee's.
 */
async function confirmItems(
  items: Partial<ItemsOfMonth> | undefined,
  name: string,
  app: AppServices,
): Promise<boolean> {
  if (!items || !LINES_FIELDS.some(linesField => items[LINE_KINDS[linesField].monthField]?.length))
    return false;
  const text = `Personele ${name} işlenmiş sabit/hareketli ek kazanç, kesinti, sosyal yardımlar bulunmuştur. Puantaja eklensin mi?`;
  return (await app.askUser('Uyarı!', text, ['Evet', 'Hayır'])) === 'Evet';
}

/**
 * Fetches what a timesheet needs of its employee, asks whether his items shall be added, and returns a patch with all
 * that. What the user has typed stays. Empties the employee, after telling the user, if his card can't be read.
 * Undefined if he was changed again in the meantime.
 */
async function fetchEmployeeValues(
  form: TimesheetForm,
  app: AppServices,
  { field, by, value, row = value }: FieldChange,
): Promise<Maybe<FormPatch<Timesheet>>> {
  const [person, month] = [keyOf(form.values._key_per_personel), form.values.duzenlemetarihi];
  const [isNew, isMonth, seesCard] = [
    form.mode === 'New' || form.isCopy,
    field === 'duzenlemetarihi',
    form.hasRight(EMPLOYEE_CARD_RIGHT),
  ];
  // The card is only read for another employee: it is the same for each month.
  const hasCard = isMonth && sameKey(form.values.$card, person);
  if (!hasKey(person) || (isMonth && by !== 'user')) return undefined;
  /**
   * Fetches the employee's card. Without the right to see it, returns the picked row; if the card is known already, the
   * form's own values. Undefined without an answer.
   */
  const fetchCard = async (): Promise<Card | undefined> => {
    if (hasCard || (isMonth && !seesCard)) return form.values;
    const card = seesCard
      ? resultOf(await app.callServer<Employee>('per_personel_getir', { key: person }))
      : row;
    return card && withoutOldLeavingDay(card);
  };
  /** Fetches an employee's monthly payments and deductions. */
  const fetchItems = (employeeKey: unknown, month: unknown) =>
    app
      .callServer<ItemsOfMonth>(methods.puantajPersonel, { _key_per_personel: employeeKey, ay: month })
      .then(resultOf);
  const { _key_per_personel: first, duzenlemetarihi: then } = form.record;
  /** Returns the employee's branch for a new timesheet. Undefined if the user may not work there. */
  const branchForNew = (card?: Card) =>
    !hasCard && isNew
      ? data.subeListIslem.find(one => sameKey(one._key, keyOf(card?._key_sis_sube)))?._key
      : undefined;
  const reading = fetchCard();
  const [set, card, itemsNow, itemsOfSource, leaves] = await Promise.all([
    reading.then(card => fetchPayrollParameters(form, app, branchForNew(card))),
    reading,
    isNew ? fetchItems(person, month) : undefined,
    form.isCopy ? fetchItems(keyOf(first), then) : {},
    isNew ? fetchUnpaidLeaves(person, String(month ?? ''), app.callServer) : [],
  ]);
  const isOld =
    !sameKey(keyOf(form.values._key_per_personel), person) || form.values.duzenlemetarihi !== month;
  if (isOld) return undefined;
  if (!card) {
    app.showMessage('Personel bilgileri okunamadı. Personeli yeniden seçin.');
    return { set: { _key_per_personel: null } };
  }
  const hasSet = typeof set !== 'string';
  if (!hasSet) await app.askUser('Uyarı!', set, ['Tamam']);
  const items = itemsOfSource && itemsNow;
  if (isNew && !items) await app.askUser('Uyarı!', NOT_READ, ['Tamam']);
  if (
    LINES_FIELDS.some(linesField =>
      form.lines(linesField).some(line => isWorkOfCopiedMonth(form, linesField, line)),
    )
  )
    app.showMessage(NOT_COPIED);
  const addsItems = await confirmItems(
    items,
    form.values._key_per_personel?.adisoyadi ?? card.adisoyadi ?? '',
    app,
  );
  const { isebaslamatarihi: hired, istenayrilmatarihi: left } = card;
  const days = countInsuredDays(String(month ?? ''), hired, left, hasSet && set.aygunsayisi);
  /** The user hasn't typed these values since he chose the employee. */
  const mayFillIn = (...names: string[]) =>
    !names.includes(form.lastSetByUser('_key_per_personel', ...names) ?? '');
  const taken = (
    seesCard ? [...WAGE_FIELDS, ...DATE_FIELDS] : DATE_FIELDS.filter(name => name in card)
  ).filter(name => mayFillIn(name));
  const branch = branchForNew(card);
  return {
    set: {
      ...(!hasCard && Object.fromEntries(taken.map(name => [name, card[name] ?? null]))),
      ...(branch && { _key_sis_sube: branch }),
      ...(mayFillIn('toplamsigortagun', 'toplamsigortasaat') && { toplamsigortagun: days.toFixed(2) }),
      ...Object.fromEntries(
        FIELDS_OF_ONE_MONTH.filter(name => form.values[name] && mayFillIn(name)).map(name => [name, null]),
      ),
      $card: person,
      // `warnAboutUnpaidLeaves` reads them.
      $izinler: leaves,
    },
    ...(isNew && { lines: createAllLines(form, addsItems, items, itemsOfSource) }),
  };
}

/**
 * Fills in wage, dates, days and lines after the user has chosen an employee or a month. For a new timesheet it asks
 * each time whether his items shall be added.
 */
export const employeeRule: FieldRule<Timesheet> = {
  on: ['_key_per_personel', 'duzenlemetarihi'],
  alsoRunsFor: 'form',
  run: (form, app, change) => ({
    // Until the new employee's card is read, the form has values of the one before.
    ...(change.field === '_key_per_personel' && { set: { $card: null } }),
    later: fetchEmployeeValues(form, app, change),
  }),
};
