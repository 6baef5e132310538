import { formatDay, today } from '@/core/days';
import { fiscalPeriodOf, formatFiscalPeriod, isInFiscalPeriod } from '@/core/fiscalPeriod';
import { isYes } from '@/core/flags';
import { keyOf, sameKey } from '@/core/keys';
import { decimalsToShow, formatNumber, sumField, toBigOrZero } from '@/core/numbers';
import { translate } from '@/core/translate';
import {
  type ConfirmationLine,
  type ConfirmationRule,
  collectConfirmationLines,
  confirmationLines,
  large,
  type RuleAnswer,
  warning,
} from '@/framework/question/confirmationRules';
import { currencyTextOf } from '@/framework/records/amountCurrency';
import type { FormModel } from './formModel';
import { choicesIn, selectedKey } from './optionEntries';
import {
  branchOrWarehouseName,
  choicesOf,
  decimalsOfField,
  type FieldDefinition,
  valueName,
} from './template';
import type { LiveForm } from './types';

/** Returns a value as the user reads it in its field. "" for none. */
export function formatValue(field: FieldDefinition, value: any): string {
  switch (field.widgettype) {
    case 'lookup': {
      const row = Array.isArray(value) ? value[0] : value;
      const names = [...(field.infofields ?? []), field.targetresultkey ?? ''];
      return typeof row === 'object' ? String(names.map(name => row?.[name]).find(Boolean) ?? '') : '';
    }
    case 'mlookup':
      return [value ?? []]
        .flat()
        .map(row => formatValue({ ...field, widgettype: 'lookup' }, row))
        .filter(Boolean)
        .join(', ');
    case 'combo': {
      const choices = [...choicesOf(field), ...choicesIn(value)];
      const choice = choices.find(([key]) => sameKey(key, keyOf(selectedKey(value))));
      return choice ? translate._(String(choice[1])) : (branchOrWarehouseName(value) ?? '');
    }
    case 'numeric': {
      const { decimals, least } = decimalsOfField(field);
      return formatNumber(value, decimalsToShow(value, decimals, least));
    }
    case 'date':
    case 'datetime':
      return formatDay(value);
    case 'check':
      return translate._(isYes(value) ? 'Evet' : 'Hayır');
    default:
      return typeof value === 'object' ? '' : String(value ?? '');
  }
}

/** Nobody checks more typed fields at a glance, or more letters of a long note. */
const MAX_FIELDS = 3;
const MAX_LETTERS = 80;

export const NO_ACCOUNT = 'Cari hesap seçilmedi';
const ACCOUNT = '_key_scf_carikart';
/** Fields with the date on which a record is booked. */
const DATE_FIELDS = ['tarih', 'bordrotarihi'];

const OUTSIDE_PERIOD = 'Tarih açık dönemin dışında: kayıt bu dönemin listelerinde görünmeyebilir.';

/**
 * Returns lines for the question before a save: the record's kind, and its date unless that is today. Warns of a date
 * outside the fiscal period with the code `period`, or the open one if not given.
 */
export function describeKindAndDate(kind: string, day: unknown, period?: number): RuleAnswer {
  const date = String(day ?? '').slice(0, 10);
  const isOutside = date && !isInFiscalPeriod(date, period);
  return [
    { text: translate._(kind), kind: 'recordKind' },
    (isOutside || (date && date !== today())) && `${translate._('Tarih')}: ${formatDay(date)}`,
    isOutside && [
      warning(`${translate._('Dönem')}: ${formatFiscalPeriod(fiscalPeriodOf(period))}`),
      warning(OUTSIDE_PERIOD),
    ],
  ];
}

/**
 * Returns what the question before a save says of a form: its leading fields, else what the user has typed, then what
 * the form's rules add. If a rule adds a line in large letters, the leading fields are left out. At least the record's
 * kind is always there. `period`: code of the record's fiscal period, if that isn't the open one.
 */
export async function formConfirmationLines(
  form: FormModel,
  kind: string,
  rules: readonly ConfirmationRule<LiveForm>[] = [],
  period?: number,
): Promise<ConfirmationLine[]> {
  const ruleLines = await collectConfirmationLines(rules, form);
  const leading = ruleLines.some(line => line.kind === 'large') ? [] : describeLeadingFields(form);
  const dateField = form.shownFields
    .map(({ fieldname }) => valueName(fieldname))
    .find(name => DATE_FIELDS.includes(name));
  const isDescribed = leading.length > 0 || ruleLines.some(line => line.kind !== 'warning');
  const lines = confirmationLines([
    isDescribed && dateField && describeKindAndDate(kind, form.values[dateField], period),
    isDescribed ? leading : describeTypedFields(form),
    ruleLines,
  ]);
  return lines.length ? lines : confirmationLines({ text: translate._(kind), kind: 'recordKind' });
}

/** Returns the first fields that the user has typed, and the number of lines in each tab. */
function describeTypedFields(form: FormModel): RuleAnswer {
  const typed = form.shownFields
    .filter(({ fieldname }) => form.namesSetByUser.includes(valueName(fieldname)))
    .map(field => [
      field.title ?? '',
      formatValue(field, form.values[valueName(field.fieldname)]).slice(0, MAX_LETTERS),
    ]);
  const lines = form.linesFields.map(linesField => [
    form.linePage(linesField)?.pagename ?? '',
    form.lines(linesField).length || '',
  ]);
  return [...typed.slice(0, MAX_FIELDS), ...lines]
    .filter(([title, text]) => title && text)
    .map(([title, text]) => `${translate._(String(title))}: ${text}`);
}

/**
 * Returns the leading fields that have a value. The first text and the amounts are in large letters; a missing account
 * is named as missing.
 */
function describeLeadingFields(form: FormModel): RuleAnswer[] {
  const { def, values, shownFields } = form;
  let hasLargeText = false;
  const descriptions = (def.leadingFields ?? []).map((lead): RuleAnswer => {
    const page = form.linePage(lead);
    if (page) {
      const sum = sumField(form.hiddenLineFields(lead).includes('tutar') ? [] : form.lines(lead), 'tutar');
      return !sum.eq(0) && large(formatNumber(sum, 2), page.pagename);
    }
    const field = shownFields.find(one => valueName(one.fieldname) === lead);
    const text = field && formatValue(field, values[lead]);
    if (!field || !(text || lead === ACCOUNT)) return undefined;
    // A choice such as "Acente" isn't understood without the name of its field.
    if (field.widgettype === 'combo') return `${translate._(field.title ?? '')}: ${text}`;
    if (field.widgettype !== 'numeric') {
      const first = !hasLargeText && large(text || translate._(NO_ACCOUNT));
      hasLargeText = true;
      return first || text || translate._(NO_ACCOUNT);
    }
    return (
      !toBigOrZero(values[lead]).eq(0) &&
      large(`${text} ${currencyTextOf(field.fieldname, values)}`.trim(), field.title)
    );
  });
  return descriptions.filter(Boolean);
}
