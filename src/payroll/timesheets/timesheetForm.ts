import { data, defaultBranch } from '@/core/data';
import { hasKey, keyOf } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type {
  Timesheet,
  TimesheetBenefit,
  TimesheetDeduction,
  TimesheetEarning,
} from '@/core/records/personnel';
import { defineForm, defineLineForm } from '@/framework/form/defineForm';
import { CURRENCY_AND_RATE, isInMainCurrency, rateRule } from '@/framework/form/rates';
import type {
  FieldRule,
  FieldStates,
  Form,
  LineFormDefinition,
  LinesTab,
  LinkedFields,
  Values,
} from '@/framework/form/types';
import { hiddenAmounts, statesFor } from '@/framework/form/vouchers';
import { EMPLOYEE_CARD_RIGHT } from '@/framework/records/amountRights';
import { copyGrossOrNetRule } from '@/framework/records/employee';
import { rowDesign } from '@/framework/rows/rowDesign';
import {
  employeeRule,
  LINE_KINDS,
  LINES_FIELDS,
  type LinesField,
  TIME_FIELDS,
  WAGE_FIELDS,
  warnAboutCopiedLines,
  withoutOldLeavingDay,
} from './employeeRule';
import { timesheetChecks } from './timesheetChecks';
import { roundToHalfDays, timesheetDay } from './timesheetDays';
import { computeTotals, EARNINGS, totalControls } from './timesheetTotals';
import { warnAboutUnpaidLeaves } from './unpaidLeaves';

const WAGE_KINDS: [string, string][] = [
  ['B', "Brüt'ten Nete"],
  ['N', "Net'ten Brüte"],
];
const INSURANCE_KINDS: [string, string][] = [
  ['1', 'Sigorta Yok'],
  ['2', 'Sigortalı'],
  ['3', 'Emekli'],
  ['4', 'Stajyer veya Çırak'],
  ['5', 'Yabancı'],
  ['6', 'Diğer'],
];

/** The month that was entered last: a whole company's timesheets follow one another. */
let lastEntered: { login: number; month: string } | undefined;

/** The month that the list shows, else the one entered last; never one that the books haven't reached. */
function initialMonth(form: Form<Timesheet>): string | undefined {
  const { ay = '' } = form.screenParams;
  if (/^[\d-]{10}$/.test(ay)) return ay;
  if (lastEntered?.login === data.loginNumber) return lastEntered.month;
  const last = timesheetDay(form.defaults.bookingDay);
  return (form.values.duzenlemetarihi ?? '') > last ? last : undefined;
}

/** An insured day has so many hours: 30 days are 225. */
const HOURS_OF_DAY = 7.5;
/** Days give hours, and hours give days. */
const insuredTime: LinkedFields<Timesheet> = {
  fields: ['toplamsigortagun', 'toplamsigortasaat'],
  compute: ({ values }, [last]) =>
    last === 'toplamsigortasaat'
      ? {
          toplamsigortagun: roundToHalfDays(toBigOrZero(values.toplamsigortasaat).div(HOURS_OF_DAY)).toFixed(
            2,
          ),
        }
      : { toplamsigortasaat: toBigOrZero(values.toplamsigortagun).times(HOURS_OF_DAY).toFixed(2) },
};

function fieldStates(form: Form<Timesheet>): FieldStates<Timesheet> {
  const isNew = form.mode === 'New';
  const group = INSURANCE_KINDS.filter(([key]) => !isNew && key === String(form.values.sigortagrubu));
  return {
    ...statesFor('per_personel.isebaslamatarihi per_personel.istenayrilmatarihi', { locked: true }),
    ...statesFor('toplambordrogun toplamfazlamesaisaat', { locked: true }),
    toplamsigortagun: { shown: true },
    // The server works it out, also for a copy.
    sigortamatrahi: { shown: 'hiddenAndNotSent' },
    'per_personel.sigortagrubu': {
      locked: true,
      ...(group.length && { choices: group }),
      ...(!form.hasRight(EMPLOYEE_CARD_RIGHT) && { shown: 'hiddenAndNotSent' }),
    },
    ucretturu: { choices: WAGE_KINDS },
    duzenlemetarihi: { locked: form.mode === 'Modify' && !form.isCopy },
    'per_personel_puantaj._key_sis_sube': isNew
      ? { choices: data.subeListIslem.map(row => [row._key, row.subeadi]) }
      : { locked: true },
    // A stored rate stays; that of a currency chosen since then can be typed where none was found.
    dovizkuru: {
      required: hasKey(keyOf(form.values._key_sis_doviz)),
      locked: isInMainCurrency(form) || (!isNew && form.values.$dovizkuru !== null),
    },
    ...((isNew || form.isCopy) && { argefaaliyetgunsayisi: { shown: true } }),
    // Nor does a copy take over the wage of its source unseen.
    ...(!form.hasRight(EMPLOYEE_CARD_RIGHT) &&
      statesFor(WAGE_FIELDS.join(' '), { shown: 'hiddenAndNotSent' })),
  };
}

const createLineCard = (tag: LinesField) => {
  const { kindField } = LINE_KINDS[tag];
  const head = [
    `${kindField}.kodu+${kindField}.aciklama #FF6D00 14 bold left 3`,
    'tutar black 14 right 2 para',
  ];
  const side = 'netbrut #1E8CCC 14 right 1';
  const time = ['"Gün:"+gun black 14 left 2', '"Saat:"+saat black 14 left 2', side];
  return rowDesign<string[]>(head, tag === EARNINGS ? time : [side]);
};

/** The server isn't told of removed lines, so those that it has stay. */
const createLinesTab = <T extends LinesField>(linesField: T, lineForm: string): LinesTab<Timesheet, T> => ({
  linesField,
  lineForm,
  card: createLineCard(linesField),
  // Overtime pay and its hours tell the wage.
  hiddenWithoutRight: { [EMPLOYEE_CARD_RIGHT]: ['tutar'] },
  removedKeysField: false,
  keepsKeysInCopy: true,
  findRemovalProblem: (_, line, form) =>
    form.mode === 'Modify' && !form.isCopy && hasKey(line._key)
      ? 'Kayıtlı satır buradan silinemez.'
      : undefined,
});

export const TimesheetForm = defineForm<Timesheet>({
  code: 'Per2001',
  // The wage follows the days. A copy for another employee brings along what the first one was paid and had kept back.
  leadingFields: ['_key_per_personel', 'duzenlemetarihi', 'toplamsigortagun', ...LINES_FIELDS],
  confirmationRules: [warnAboutUnpaidLeaves, warnAboutCopiedLines],
  title: 'Puantaj Kartı',
  template: ['per2001', 'SHS'],
  api: 'per_personel_puantaj',
  listScreen: 'Per2000Functional',
  emptiedInCopy: ['kodu'],
  // What is the employee's own stands on his card.
  convertRecord(record) {
    const person = withoutOldLeavingDay(record._key_per_personel ?? {});
    const own = (['isebaslamatarihi', 'istenayrilmatarihi', 'sigortagrubu'] as const).filter(
      name => person[name],
    );
    return { ...record, ...Object.fromEntries(own.map(name => [name, person[name]])) };
  },
  initialValues: form => ({
    duzenlemetarihi: initialMonth(form),
    _key_sis_sube: defaultBranch(),
    ucretturu: form.hasRight(EMPLOYEE_CARD_RIGHT) ? 'B' : undefined,
  }),
  fieldStates,
  linkedFields: [insuredTime],
  mergeTogether: [`maas ucretturu odemeturu ${CURRENCY_AND_RATE}`],
  rules: [employeeRule, rateRule('_key_sis_doviz', 'dovizkuru', { day: form => form.defaults.today })],
  controls: totalControls,
  tabs: [
    createLinesTab('m_ekkazanckalemleri', 'Per2001EkKazancKalemleri'),
    createLinesTab('m_kesintikalemleri', 'Per2001KesintiKalemleri'),
    createLinesTab('m_yardimkalemleri', 'Per2001YardimKalemleri'),
  ],
  saveChecks: timesheetChecks,
  async afterSave(_, form) {
    // Who corrects an older one goes on where he was.
    if (form.mode === 'New' || form.isCopy)
      lastEntered = { login: data.loginNumber, month: form.values.duzenlemetarihi ?? '' };
    form.screenParams.onSaved?.(form.values.duzenlemetarihi);
    return undefined;
  },
  prepareBody(body, form) {
    // The server tells the first line of a copy's source from the others.
    const ofSource = (line: Values, i: number) =>
      hasKey(line._key) ? { ...line, anaadres: i ? '0' : '1' } : line;
    return {
      ...body,
      ...(form.isCopy && Object.fromEntries(LINES_FIELDS.map(tag => [tag, body[tag].map(ofSource)]))),
      ...computeTotals(form),
      __from: 'data',
    };
  },
});

const hideAmounts = (form: Form): FieldStates => hiddenAmounts(form, EMPLOYEE_CARD_RIGHT, ['tutar']);
/** A line may be incomplete: the timesheet's own fields are checked when it is saved. */
const defineTimesheetLineForm = <L extends object>(
  linesField: LinesField,
  code: string,
  { rules = [], ...more }: Partial<LineFormDefinition<L, Timesheet>> = {},
) =>
  defineLineForm<L, Timesheet>({
    code,
    saveChecks: [],
    fieldStates: hideAmounts,
    mergeTogether: ['tutar netbrut'],
    rules: [copyGrossOrNetRule(LINE_KINDS[linesField].kindField), ...rules],
    ...more,
  });

/** Whoever changes the time and doesn't see what was paid for it leaves the pay to those who do, as in a new line. */
const emptyAmountRule: FieldRule<TimesheetEarning, Timesheet> = {
  on: [...TIME_FIELDS],
  run(form, app) {
    if (!('tutar' in hideAmounts(form))) return undefined;
    const isAsRead = TIME_FIELDS.every(name =>
      toBigOrZero(form.values[name]).eq(toBigOrZero(form.record[name])),
    );
    if (!isAsRead && !toBigOrZero(form.record.tutar).eq(0))
      app.showMessage('Tutar boşaltıldı: ücretleri gören biri yeniden girmeli.', 'Warning');
    return { set: { tutar: isAsRead ? form.record.tutar : null } };
  },
};

export const TimesheetEarningForm = defineTimesheetLineForm<TimesheetEarning>(
  'm_ekkazanckalemleri',
  'Per2001EkKazancKalemleri',
  {
    mergeTogether: ['gun saat tutar netbrut'],
    rules: [emptyAmountRule],
  },
);
export const TimesheetDeductionForm = defineTimesheetLineForm<TimesheetDeduction>(
  'm_kesintikalemleri',
  'Per2001KesintiKalemleri',
  {
    prepareBody: (body, form) => (form.mode === 'New' ? { ...body, brutucretkesintisi: 'H' } : body),
  },
);
export const TimesheetBenefitForm = defineTimesheetLineForm<TimesheetBenefit>(
  'm_yardimkalemleri',
  'Per2001YardimKalemleri',
);
