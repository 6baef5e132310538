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
  warnAboutUnpaidWork,
  withoutOldLeavingDay,
} from './employeeRule';
import { timesheetChecks } from './timesheetChecks';
import { roundToHalfDays, timesheetDay } from './timesheetDays';
import { computeTotals, EARNINGS, totalControls } from './timesheetTotals';
import { warnAboutUnpaidLeaves } from './unpaidLeaves';

/** Whether the wage is gross or net. */
const WAGE_KINDS: [string, string][] = [
  ['B', "Brüt'ten Nete"],
  ['N', "Net'ten Brüte"],
];
/** Kinds of social insurance. */
const INSURANCE_KINDS: [string, string][] = [
  ['1', 'Sigorta Yok'],
  ['2', 'Sigortalı'],
  ['3', 'Emekli'],
  ['4', 'Stajyer veya Çırak'],
  ['5', 'Yabancı'],
  ['6', 'Diğer'],
];

/** The month of the timesheet that was saved last. The next one is usually for the same month. */
let lastEntered: { login: number; month: string } | undefined;

/**
 * Returns the month of a new timesheet, as its last day: the one that the list shows, else that of the timesheet saved
 * last since the login, else the last one of the fiscal period if today is later. Undefined if the template's own
 * default, today, is right.
 */
function initialMonth(form: Form<Timesheet>): string | undefined {
  const { ay = '' } = form.screenParams;
  if (/^[\d-]{10}$/.test(ay)) return ay;
  if (lastEntered?.login === data.loginNumber) return lastEntered.month;
  const last = timesheetDay(form.defaults.bookingDay);
  return (form.values.duzenlemetarihi ?? '') > last ? last : undefined;
}

/** Insured hours of a day: 30 days are 225 hours. */
const HOURS_OF_DAY = 7.5;
/** Insured days follow from hours, and hours from days. */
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

/**
 * Returns the states of the timesheet's fields. Locked is what follows from the employee or from other values, and the
 * month of a stored timesheet. Users who may not see employees' cards neither see nor send wages.
 */
function fieldStates(form: Form<Timesheet>): FieldStates<Timesheet> {
  const isNew = form.mode === 'New';
  const group = INSURANCE_KINDS.filter(([key]) => !isNew && key === String(form.values.sigortagrubu));
  return {
    ...statesFor('per_personel.isebaslamatarihi per_personel.istenayrilmatarihi', { locked: true }),
    ...statesFor('toplambordrogun toplamfazlamesaisaat', { locked: true }),
    toplamsigortagun: { shown: true },
    // The server computes it, also for a copy.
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
    // A stored rate can't be changed. The rate of a newly chosen currency can be typed if none was found.
    dovizkuru: {
      required: hasKey(keyOf(form.values._key_sis_doviz)),
      locked: isInMainCurrency(form) || (!isNew && form.values.$dovizkuru !== null),
    },
    ...((isNew || form.isCopy) && { argefaaliyetgunsayisi: { shown: true } }),
    // So a copy doesn't take over a wage that the user can't see.
    ...(!form.hasRight(EMPLOYEE_CARD_RIGHT) &&
      statesFor(WAGE_FIELDS.join(' '), { shown: 'hiddenAndNotSent' })),
  };
}

/**
 * Returns the row design of a line's card: what it is for, its amount, gross or net, and for extra earnings also days
 * and hours.
 */
const createLineCard = (linesField: LinesField) => {
  const { kindField } = LINE_KINDS[linesField];
  const head = [
    `${kindField}.kodu+${kindField}.aciklama #FF6D00 14 bold left 3`,
    'tutar black 14 right 2 para',
  ];
  const side = 'netbrut #1E8CCC 14 right 1';
  const time = ['"Gün:"+gun black 14 left 2', '"Saat:"+saat black 14 left 2', side];
  return rowDesign<string[]>(head, linesField === EARNINGS ? time : [side]);
};

/**
 * Returns the tab for one kind of lines: extra earnings, deductions or social benefits. Stored lines can't be removed,
 * because the server isn't told of removals; new ones can. Users who may not see employees' cards don't see the
 * amounts.
 */
const createLinesTab = <T extends LinesField>(linesField: T, lineForm: string): LinesTab<Timesheet, T> => ({
  linesField,
  lineForm,
  card: createLineCard(linesField),
  // Overtime pay and hours together would show the wage.
  hiddenWithoutRight: { [EMPLOYEE_CARD_RIGHT]: ['tutar'] },
  removedKeysField: false,
  keepsKeysInCopy: true,
  findRemovalProblem: (_, line, form) =>
    form.mode === 'Modify' && !form.isCopy && hasKey(line._key)
      ? 'Kayıtlı satır buradan silinemez.'
      : undefined,
});

/** Changes an employee's timesheet, from which his wage for a month is computed. */
export const TimesheetForm = defineForm<Timesheet>({
  code: 'Per2001',
  // Shown in the question before a save: a copy for another employee has earnings and deductions of the first one.
  leadingFields: ['_key_per_personel', 'duzenlemetarihi', 'toplamsigortagun', ...LINES_FIELDS],
  confirmationRules: [warnAboutUnpaidLeaves, warnAboutCopiedLines, warnAboutUnpaidWork],
  title: 'Puantaj Kartı',
  template: ['per2001', 'SHS'],
  api: 'per_personel_puantaj',
  listScreen: 'Per2000Functional',
  emptiedInCopy: ['kodu'],
  // The employee's card has newer values than the timesheet.
  convertRecord(record: Timesheet) {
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
    // Correcting an old timesheet doesn't change the month for the next new one.
    if (form.mode === 'New' || form.isCopy)
      lastEntered = { login: data.loginNumber, month: form.values.duzenlemetarihi ?? '' };
    form.screenParams.onSaved?.(form.values.duzenlemetarihi);
    return undefined;
  },
  prepareBody(body, form) {
    // The server needs to know which line of a copy comes first.
    const markFirstLine = (line: Values, i: number) =>
      hasKey(line._key) ? { ...line, anaadres: i ? '0' : '1' } : line;
    return {
      ...body,
      ...(form.isCopy &&
        Object.fromEntries(
          LINES_FIELDS.map(linesField => [linesField, body[linesField].map(markFirstLine)]),
        )),
      ...computeTotals(form),
      __from: 'data',
    };
  },
});

/** Only users who may see employees' cards see what is paid. */
const hideAmounts = (form: Form): FieldStates => hiddenAmounts(form, EMPLOYEE_CARD_RIGHT, ['tutar']);
/**
 * Returns the definition of the form for one kind of lines. Its save checks nothing and sends nothing: the timesheet is
 * checked and sent with all its lines.
 */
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

/**
 * Empties the amount when a user who can't see it changes days or hours, because the amount was for the old ones. Tells
 * him if there was one. Restores the amount with the old time.
 */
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

/** Changes an extra earning, such as overtime. */
export const TimesheetEarningForm = defineTimesheetLineForm<TimesheetEarning>(
  'm_ekkazanckalemleri',
  'Per2001EkKazancKalemleri',
  {
    mergeTogether: ['gun saat tutar netbrut'],
    rules: [emptyAmountRule],
  },
);
/** Changes a deduction. */
export const TimesheetDeductionForm = defineTimesheetLineForm<TimesheetDeduction>(
  'm_kesintikalemleri',
  'Per2001KesintiKalemleri',
  {
    prepareBody: (body, form) => (form.mode === 'New' ? { ...body, brutucretkesintisi: 'H' } : body),
  },
);
/** Changes a social benefit. */
export const TimesheetBenefitForm = defineTimesheetLineForm<TimesheetBenefit>(
  'm_yardimkalemleri',
  'Per2001YardimKalemleri',
);
