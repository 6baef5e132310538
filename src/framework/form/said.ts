import { showDay } from '@/core/days';
import { keyOf, sameKey } from '@/core/keys';
import { decimalsOf, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { choicesOf, type FieldDefinition, isSet } from './template';

/** A value in words, as its field shows it; "" for none. */
export function said(field: FieldDefinition, value: any): string {
  switch (field.widgettype) {
    case 'lookup': {
      const row = Array.isArray(value) ? value[0] : value;
      const names = [...(field.infofields ?? []), field.targetresultkey ?? ''];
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
      return typeof value === 'object' ? '' : String(value ?? '');
  }
}
