import { isYes } from '@/core/flags';
import { keyOf } from '@/core/keys';
import { translate } from '@/core/translate';
import { findOption } from '@/ui/fields/options';
import { formatValue } from './formConfirmation';
import type { FormDraft } from './formDraft';
import type { FormDraftValues, FormModel } from './formModel';
import { isLinePage, valueNames } from './formView';
import { selectedKey } from './optionEntries';
import { choicesOf, type FieldDefinition } from './template';

/**
 * A company can remove fields, choices and tabs from a form while a draft of it lies on somebody's device. Restored,
 * their values would be sent without being seen, and a server that refuses them would refuse every save.
 */

/**
 * What stood in a field or tab, as a text for the user ("" if he hadn't set it), and whether it was one of the field's
 * choices.
 */
type DraftField = [told: string, isChoice: boolean];
export type DraftFields = Record<string, DraftField>;

/**
 * Returns the fields that the template shows, by value name, also those that the definition's `fieldStates` hide at
 * present. Fields of lines aren't among them.
 */
const shownFieldsByName = ({ template }: FormModel): Map<string, FieldDefinition> =>
  new Map(
    template
      .flatMap(page => (isLinePage(page) ? [] : (page.alanlar ?? [])))
      .filter(field => isYes(field.show))
      .flatMap(field => valueNames(field).map(name => [name, field])),
  );

/** Whether the value is one of the choices that the field offers. False for fields without choices. */
const isOfferedChoice = (field: FieldDefinition, value: unknown): boolean =>
  field.widgettype === 'combo' && !!findOption(choicesOf(field), keyOf(selectedKey(value)));

/**
 * Returns for each field and tab in a draft its title and value as a text ("Tutar: 120,00"), to be stored with the
 * draft: if the company removes the field, the user can still be told what couldn't be restored.
 */
export function describeDraftFields(form: FormModel, { values, sought }: FormDraftValues): DraftFields {
  const own = new Set(form.namesSetByUser);
  const fields = shownFieldsByName(form);
  const places = new Map<string, DraftField>();
  for (const name of Object.keys({ ...values, ...sought })) {
    const field = fields.get(name);
    if (!field) continue;
    const told = [translate._(field.title ?? name), formatValue(field, values[name])]
      .filter(Boolean)
      .join(': ');
    places.set(name, [own.has(name) ? told : '', isOfferedChoice(field, values[name])]);
  }
  for (const linesField of form.linesFields) {
    const page = form.linePage(linesField);
    const { list, removed } = form.lineList(linesField).toJSON();
    const count = list.length + removed.length || (form.openLine?.linesField === linesField ? 1 : 0);
    if (page && count)
      places.set(linesField, [`${translate._(page.pagename)}: ${count} ${translate._('satır')}`, false]);
  }
  return Object.fromEntries(places);
}

/**
 * Returns the names of the values and tabs in a draft that the form doesn't have any more, or whose choice it no longer
 * offers; [] if there are none. Leaves out what the user hasn't set himself. Tells him nothing: `finishRestoring` does.
 */
export function removedFieldsIn(form: FormModel, { places = {}, typed }: FormDraft): string[] {
  const fields = shownFieldsByName(form);
  return Object.entries(places).flatMap(([name, [, isChoice]]) => {
    const field = fields.get(name);
    const isThere = field ? !isChoice || isOfferedChoice(field, typed.values[name]) : !!form.linePage(name);
    const { by = 'user' } = typed.origins[name] ?? {};
    return isThere || by !== 'user' ? [] : [name];
  });
}

/**
 * Returns a copy of a draft's values without these fields, also without what else is noted of them. The draft stays as
 * it is, and so does what is stored on the device.
 */
export function withoutFields(removedNames: readonly string[], draft: FormDraftValues): FormDraftValues {
  const stays = (name: string) => !removedNames.includes(name);
  const pick = <T>(all: Record<string, T>) =>
    Object.fromEntries(Object.entries(all).filter(([name]) => stays(name)));
  return {
    ...draft,
    values: pick(draft.values),
    base: pick(draft.base),
    origins: pick(draft.origins),
    sought: pick(draft.sought),
    going: draft.going?.filter(stays),
    typing: draft.typing?.filter(([name]) => stays(name)),
    asked: draft.asked?.filter(({ field }) => stays(field)),
  };
}
