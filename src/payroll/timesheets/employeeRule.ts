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

/** The three kinds of lines: how the person's own come, and the card that each names. */
export const LINE_KINDS = {
  m_ekkazanckalemleri: { monthField: '__ekkazanckalemleri', kindField: '_key_per_ekkazanc' },
  m_kesintikalemleri: { monthField: '__kesintikalemleri', kindField: '_key_per_kesinti' },
  m_yardimkalemleri: { monthField: '__yardimkalemleri', kindField: '_key_per_sosyalyardim' },
} as const;
export type LinesField = keyof typeof LINE_KINDS;
export const LINES_FIELDS = Object.keys(LINE_KINDS) as LinesField[];

/** A line of any of the three kinds. */
type AnyLine = TimesheetEarning & TimesheetDeduction & TimesheetBenefit;
type TimesheetLine = FormValues<AnyLine>;
/** An employee's card, or what a list shows of it. */
type Card = { [F in 'adisoyadi' | 'durum' | '_key_sis_sube' | WageField | DateField]?: Employee[F] | null };

/** Only whoever may see an employee's card sees these. */
export const WAGE_FIELDS = ['maas', 'ucretturu', 'odemeturu', 'sigortagrubu'] as const;
type WageField = (typeof WAGE_FIELDS)[number];
const DATE_FIELDS = ['isebaslamatarihi', 'istenayrilmatarihi'] as const;
type DateField = (typeof DATE_FIELDS)[number];
/** Why somebody was away, and his days of research: another month, or another person, has his own. */
const FIELDS_OF_ONE_MONTH = ['_key_per_eksikgun', 'argefaaliyetgunsayisi'] as const;

/** Whoever took back his notice still has the day on his card, where it can't be emptied. */
export const withoutOldLeavingDay = (card: Card): Card =>
  card.durum === 'A' ? { ...card, istenayrilmatarihi: null } : card;

/** A fixed line of the employee as a new line of this month. */
function createLine(line: ItemOfMonth, tag: LinesField): NewValues<AnyLine> {
  const { kindField } = LINE_KINDS[tag];
  const free: NewValues<AnyLine> = { sigortadan: 'H', damgadan: 'H', vergiden: 'H', icradahil: 'H' };
  return {
    ...line,
    ...free,
    ...(tag !== 'm_ekkazanckalemleri' && { brutucretkesintisi: 'H' }),
    [kindField]: { _key: keyOf(line[kindField]), kodu: line.kodu, aciklama: line.aciklama },
    _key: 0,
    $of: line._key,
  };
}

/** Of an earning: what is paid for it follows from these. */
export const TIME_FIELDS = ['gun', 'saat'] as const;
const isPaidByTime = (line: TimesheetLine) => TIME_FIELDS.some(name => !toBigOrZero(line[name]).eq(0));
/** Days and hours that were worked in the month of a copy's source aren't worked in another one. */
const isWorkOfCopiedMonth = (form: TimesheetForm, tag: LinesField, line: TimesheetLine): boolean =>
  form.isCopy &&
  form.values.duzenlemetarihi !== form.record.duzenlemetarihi &&
  tag === EARNINGS &&
  isPaidByTime(line) &&
  (form.record[tag] ?? []).some(
    one =>
      sameKey(one._key, line._key) &&
      TIME_FIELDS.every(name => toBigOrZero(one[name]).eq(toBigOrZero(line[name]))),
  );

/**
 * Lines that were entered here stay. Those taken over make way for the employee's `present` ones when the user wants these;
 * else they stay if he has them in this month, too. Lines of a copied timesheet don't say that they were taken over: they were
 * if its employee `had` the same.
 */
function createAllLines(
  form: TimesheetForm,
  addsItems: boolean,
  items: Partial<ItemsOfMonth> = {},
  itemsOfSource: Partial<ItemsOfMonth> = {},
) {
  // What the one was paid whose timesheet is copied isn't paid to another one by somebody who doesn't see it.
  const hidesAmounts =
    form.isCopy &&
    !form.hasRight(EMPLOYEE_CARD_RIGHT) &&
    !sameKey(keyOf(form.values._key_per_personel), keyOf(form.record._key_per_personel));
  const linesOf = (tag: LinesField): NewValues<AnyLine>[] => {
    const { monthField, kindField } = LINE_KINDS[tag];
    const now = items[monthField] ?? [];
    const then = itemsOfSource[monthField] ?? [];
    const isSame = (a: ItemOfMonth, b: TimesheetLine) =>
      sameKey(keyOf(a[kindField]), keyOf(b[kindField])) && toBigOrZero(a.tutar).eq(toBigOrZero(b.tutar));
    const stays = (line: TimesheetLine) => {
      if (isWorkOfCopiedMonth(form, tag, line)) return false;
      const of = hasKey(line._key) ? then.find(one => isSame(one, line))?._key : line.$of;
      return of === undefined || (!addsItems && now.some(one => sameKey(one._key, of)));
    };
    return [
      ...form
        .lines(tag)
        .filter(stays)
        .map(line => (hidesAmounts && hasKey(line._key) ? { ...line, tutar: null } : line)),
      ...(addsItems ? now.map(line => createLine(line, tag)) : []),
    ];
  };
  return Object.fromEntries(LINES_FIELDS.map(tag => [tag, linesOf(tag)]));
}

/** What somebody was paid, or has worked, once more. What he gets each month stands on his card, and is taken from there. */
export function warnAboutCopiedLines(form: TimesheetForm): RuleAnswer {
  const names = LINES_FIELDS.flatMap(tag =>
    form.lines(tag).flatMap((line: TimesheetLine) => {
      const name = hasKey(line._key) && line[LINE_KINDS[tag].kindField]?.aciklama;
      const hours = tag === EARNINGS && toBigOrZero(line.saat).gt(0) && ` ${formatNumber(line.saat)} saat`;
      return name ? `${name}${hours || ''}` : [];
    }),
  );
  return form.isCopy && names.length > 0 && warning(`Kopyalandı: ${names.join(', ')}`);
}

const NOT_READ =
  'Personelin sabit ek kazanç, kesinti ve sosyal yardımları okunamadı. Varsa satırlarını kendiniz ekleyin.';

const NOT_COPIED = 'Başka ayda çalışılan gün ve saatler kopyalanmadı.';

async function confirmItems(
  items: Partial<ItemsOfMonth> | undefined,
  name: string,
  app: AppServices,
): Promise<boolean> {
  if (!items || !LINES_FIELDS.some(tag => items[LINE_KINDS[tag].monthField]?.length)) return false;
  const text = `Personele ${name} işlenmiş sabit/hareketli ek kazanç, kesinti, sosyal yardımlar bulunmuştur. Puantaja eklensin mi?`;
  return (await app.askUser('Uyarı!', text, ['Evet', 'Hayır'])) === 'Evet';
}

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
  // The card is the same for every month; a copy begins with the wage of its source.
  const hasCard = isMonth && sameKey(form.values.$card, person);
  if (!hasKey(person) || (isMonth && by !== 'user')) return undefined;
  const readCard = async (): Promise<Card | undefined> => {
    if (hasCard || (isMonth && !seesCard)) return form.values;
    const card = seesCard
      ? resultOf(await app.callServer<Employee>('per_personel_getir', { key: person }))
      : row;
    return card && withoutOldLeavingDay(card);
  };
  const readOwn = (whose: unknown, ay: unknown) =>
    app.callServer<ItemsOfMonth>(methods.puantajPersonel, { _key_per_personel: whose, ay }).then(resultOf);
  const { _key_per_personel: first, duzenlemetarihi: then } = form.record;
  // A new timesheet is one of his branch, if the user may work there.
  const branchOf = (card?: Card) =>
    !hasCard && isNew
      ? data.subeListIslem.find(one => sameKey(one._key, keyOf(card?._key_sis_sube)))?._key
      : undefined;
  const reading = readCard();
  const [set, card, present, had, leaves] = await Promise.all([
    reading.then(card => fetchPayrollParameters(form, app, branchOf(card))),
    reading,
    isNew ? readOwn(person, month) : undefined,
    form.isCopy ? readOwn(keyOf(first), then) : {},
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
  const own = had && present;
  if (isNew && !own) await app.askUser('Uyarı!', NOT_READ, ['Tamam']);
  if (LINES_FIELDS.some(tag => form.lines(tag).some(line => isWorkOfCopiedMonth(form, tag, line))))
    app.showMessage(NOT_COPIED);
  const isWanted = await confirmItems(
    own,
    form.values._key_per_personel?.adisoyadi ?? card.adisoyadi ?? '',
    app,
  );
  const { isebaslamatarihi: hired, istenayrilmatarihi: left } = card;
  const days = countInsuredDays(String(month ?? ''), hired, left, hasSet && set.aygunsayisi);
  // What was typed for him stays.
  const isOpen = (...names: string[]) =>
    !names.includes(form.lastSetByUser('_key_per_personel', ...names) ?? '');
  const taken = (
    seesCard ? [...WAGE_FIELDS, ...DATE_FIELDS] : DATE_FIELDS.filter(name => name in card)
  ).filter(name => isOpen(name));
  const branch = branchOf(card);
  return {
    set: {
      ...(!hasCard && Object.fromEntries(taken.map(name => [name, card[name] ?? null]))),
      ...(branch && { _key_sis_sube: branch }),
      ...(isOpen('toplamsigortagun', 'toplamsigortasaat') && { toplamsigortagun: days.toFixed(2) }),
      ...Object.fromEntries(
        FIELDS_OF_ONE_MONTH.filter(name => form.values[name] && isOpen(name)).map(name => [name, null]),
      ),
      $card: person,
      // For the question before the save.
      $izinler: leaves,
    },
    ...(isNew && { lines: createAllLines(form, isWanted, own, had) }),
  };
}

/**
 * What a timesheet takes from its employee: wage and dates from his card, the days of the month, and his fixed lines,
 * which a new timesheet asks for again with each month.
 */
export const employeeRule: FieldRule<Timesheet> = {
  on: ['_key_per_personel', 'duzenlemetarihi'],
  alsoRunsFor: 'form',
  run: (form, app, change) => ({
    // Until his card is there, what stands here is another's.
    ...(change.field === '_key_per_personel' && { set: { $card: null } }),
    later: fetchEmployeeValues(form, app, change),
  }),
};
