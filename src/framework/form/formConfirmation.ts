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

/**
 * Returns a field's value as a text for the user: the name of a lookup's record or of a choice, a formatted number or
 * day, "Evet" or "Hayır" for a check box. "" if it is empty, or if only the key of a lookup's record is known: it
 * fetches nothing.
 */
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
      const { decimals, minDecimals } = decimalsOfField(field);
      return formatNumber(value, decimalsToShow(value, decimals, minDecimals));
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
 * Returns lines for the question before a save, without asking it: the record's kind, and its date unless that is
 * today. A date outside the fiscal period is always named, with a warning; the user can save all the same. `period`:
 * code of that period, the open one if not given.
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
 * Returns the lines of the question before a save, without asking it: the values of the form's `leadingFields`, unless
 * a rule adds a line in large letters, then what the rules add. If there is nothing but warnings, also what the user
 * has typed. Never empty: at least the record's kind is there. `period`: code of its fiscal period, if that isn't the
 * open one.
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

/**
 * Returns "title: value" for the first three fields that the user has typed, and "title: number of lines" for each tab
 * that has any. [] if there is neither. Long texts are cut after 80 letters.
 */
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
 * Returns "title: value" for those of these fields that the user hasn't set, such as "Ücret Türü: Brüt". Leaves out
 * fields that are hidden or empty.
 */
export const describeUnsetFields = (form: LiveForm, names: readonly string[]): string[] =>
  form.shownFields.flatMap(field => {
    const name = valueName(field.fieldname);
    const text = names.includes(name) && !form.lastSetByUser(name) && formatValue(field, form.values[name]);
    return text ? `${translate._(field.title ?? '')}: ${text}` : [];
  });

/**
 * Returns the values of the form's `leadingFields` as lines for the question before a save, for a tab the sum of its
 * amounts. The first text and the amounts are in large letters. Leaves out empty fields and amounts of 0, but says so
 * if the customer or supplier is missing.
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
