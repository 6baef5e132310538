import { isYes } from '@/core/flags';
import { keyOf } from '@/core/keys';
import { translate } from '@/core/translate';
import { optionOf } from '@/ui/fields/options';
import type { KeptForm } from './kept';
import type { FormModel, Typed } from './model';
import { selectedKey } from './offered';
import { formatValue } from './said';
import { isLinePage, valueNames } from './shown';
import { choicesOf, type FieldDefinition } from './template';

/**
 * The office can take fields, choices and tabs out of a form while somebody's copy of it lies on his device. What stood there
 * would go out unseen, and a server that refuses it would refuse every save.
 */

/** What stood in a field or a tab, in words, if its user has put it there. `isChoice`: the form itself offered it. */
type Place = [told: string, isChoice: boolean];
export type Places = Record<string, Place>;

const fieldsIn = ({ template }: FormModel): Map<string, FieldDefinition> =>
  new Map(
    template
      .flatMap(page => (isLinePage(page) ? [] : (page.alanlar ?? [])))
      .filter(field => isYes(field.show))
      .flatMap(field => valueNames(field).map(name => [name, field])),
  );

const offers = (field: FieldDefinition, value: unknown): boolean =>
  field.widgettype === 'combo' && !!optionOf(choicesOf(field), keyOf(selectedKey(value)));

export function placesIn(form: FormModel, { values, sought }: Typed): Places {
  const own = new Set(form.typedNames);
  const fields = fieldsIn(form);
  const places = new Map<string, Place>();
  for (const name of Object.keys({ ...values, ...sought })) {
    const field = fields.get(name);
    if (!field) continue;
    const told = [translate._(field.title ?? name), formatValue(field, values[name])]
      .filter(Boolean)
      .join(': ');
    places.set(name, [own.has(name) ? told : '', offers(field, values[name])]);
  }
  for (const tag of form.tags) {
    const page = form.linePage(tag);
    const { list, removed } = form.tabLines(tag).toJSON();
    const count = list.length + removed.length || (form.editing?.tag === tag ? 1 : 0);
    if (page && count)
      places.set(tag, [`${translate._(page.pagename)}: ${count} ${translate._('satır')}`, false]);
  }
  return Object.fromEntries(places);
}

/** Names of what has no place any more. What a rule has set needs none. */
export function goneFrom(form: FormModel, { places = {}, typed }: KeptForm): string[] {
  const fields = fieldsIn(form);
  return Object.entries(places).flatMap(([name, [, isChoice]]) => {
    const field = fields.get(name);
    const isThere = field ? !isChoice || offers(field, typed.values[name]) : !!form.linePage(name);
    const { by = 'user' } = typed.origins[name] ?? {};
    return isThere || by !== 'user' ? [] : [name];
  });
}

export function without(gone: readonly string[], typed: Typed): Typed {
  const stays = (name: string) => !gone.includes(name);
  const pick = <T>(all: Record<string, T>) =>
    Object.fromEntries(Object.entries(all).filter(([name]) => stays(name)));
  return {
    ...typed,
    values: pick(typed.values),
    base: pick(typed.base),
    origins: pick(typed.origins),
    sought: pick(typed.sought),
    going: typed.going?.filter(stays),
    typing: typed.typing?.filter(([name]) => stays(name)),
    asked: typed.asked?.filter(({ field }) => stays(field)),
  };
}
