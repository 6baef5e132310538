/*
 * Puts form values into words. The widget type decides how one value reads, and the leads of a
 * form's definition pick which shown fields are read, in the order of the definition. Nothing is
 * changed in the form.
 */
import { showDay } from '@/core/days';
import { keyOf, sameKey } from '@/core/keys';
import { amount, decimalsOf, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { currencyBeside } from '../records/currencies';
import type { FormModel } from './model';
import { choicesOf, type FieldDefinition, isSet, valueName } from './template';

/** A value in words, as its field shows it; "" for none. */
export function said(field: FieldDefinition, value: any): string {
  switch (field.widgettype) {
    case 'lookup': {
      const row = Array.isArray(value) ? value[0] : value;
      const names = [...(field.infofields ?? []), field.targetresultkey ?? ''];
      // The first name with a non-empty value wins, info fields before the result key. A bare key
      // instead of a row gives "", while null passes typeof and needs the ?. above all.
      return typeof row === 'object' ? String(names.map(name => row?.[name]).find(Boolean) ?? '') : '';
    }
    case 'combo': {
      const choice = choicesOf(field).find(([key]) => sameKey(key, keyOf(value)));
      return choice ? translate._(String(choice[1])) : '';
    }
    case 'numeric':
      return showNumber(
        value,
        decimalsOf(
          value,
          field.precision === undefined ? undefined : Number(field.precision),
          field.leastprecision,
        ),
      );
    case 'date':
    case 'datetime':
      return showDay(value);
    case 'check':
      return translate._(isSet(value) ? 'Evet' : 'Hayır');
    default:
      // Keeps 0 and false as words, since ?? replaces only undefined here.
      return typeof value === 'object' ? '' : String(value ?? '');
  }
}

/** What people look the record up for, in words: whose it is, and what it comes to. */
export function leadsOf({ def, v, shownFields }: FormModel): string[] {
  return (def.lead ?? []).flatMap(lead => {
    const field = shownFields.find(one => valueName(one.fieldname) === lead);
    const text = field && said(field, v[lead]);
    // An empty array makes flatMap drop leads that are hidden or empty. Other text goes out
    // without its title.
    if (!text || field.widgettype !== 'numeric') return text || [];
    if (amount(v[lead]).eq(0)) return [];
    return `${translate._(field.title ?? '')}: ${text} ${currencyBeside(field.fieldname, v)}`.trim();
  });
}
