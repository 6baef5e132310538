/** Tells a `NameChecker` which names a form has, and which ones its definition uses without a function. */
import type { FormModel } from '@/framework/form/formModel';
import { type FieldDefinition, valueName } from '@/framework/form/template';
import type { FormBase, LineFormDefinition } from '@/framework/form/types';
import { fieldsInDesign } from '@/framework/rows/rowDesign';
import { screenCodeOf } from '@/ui/lookup/lookup';
import type { NameChecker } from './nameChecker.ts';

/** Returns the names of all fields outside of lines, hidden ones included. */
export const fieldNames = ({ template }: FormModel): string[] =>
  template.flatMap(page => (page.tagname ? [] : page.alanlar)).map(field => field.fieldname);

/** Returns the keys of the buttons that a form's rules react to. */
export const buttonsWithRules = ({ rules = [] }: FormBase): string[] =>
  rules.flatMap(({ on }) => on).flatMap(on => (on.startsWith('press:') ? on.slice('press:'.length) : []));

/**
 * Tells `names` which fields, lines and buttons a form has. Call it again after the form was filled: lines and
 * remembered values add names.
 */
export function addFormNames(names: NameChecker, form: FormModel): void {
  const { def, template, record, values, linesFields } = form;
  const { code, tabs = [], menuActions = [], buttons = [], saveChecks = [] } = def;
  const fields = fieldNames(form);
  const pages = template.flatMap(({ pagename, tagname }) => [`tab:${pagename}`, `tab:${tagname}`]);
  names.addExisting(`${code}'s values`, Object.keys(values));
  names.addExisting(`${code}'s record`, ['_key', ...Object.keys(record), ...fields.map(valueName)]);
  names.addExisting(`${code}'s fields`, [...fields, ...pages].map(valueName));
  names.addExisting(`${code}'s tabs`, linesFields);
  for (const { tagname: tag, alanlar } of template) {
    if (!tag) continue;
    const columns = alanlar.map(field => valueName(field.fieldname));
    const rows = form.lines(tag);
    const told = rows.map(row => form.linesTab(tag)?.cardTexts?.(row) ?? {});
    names.addExisting(`${code}'s ${tag}`, [...columns, ...[...rows, ...told].flatMap(Object.keys)]);
  }
  const own = [...menuActions, ...buttons, ...tabs.flatMap(tab => tab.lineActions ?? [])].map(
    ({ key }) => key,
  );
  const checked = saveChecks.flatMap(check => (typeof check === 'string' ? check.replace('press:', '') : []));
  names.addExisting('the buttons', [...own, ...checked, ...fields.map(valueName)]);
}

/** Tells `names` which columns and buttons a form's definition names. */
export function useNamesOfDefinition(names: NameChecker, def: FormBase): void {
  const { code, tabs = [], leadingFields = [], keptForNextLine = [], components } = def as LineFormDefinition;
  names.addUsed(`${code}'s record`, [...leadingFields, ...keptForNextLine], code);
  for (const { linesField, card = [], hiddenWithoutRight = {}, choiceTexts = {} } of tabs) {
    const shown = Array.isArray(card) ? card : fieldsInDesign(card);
    names.addUsed(
      `${code}'s ${linesField}`,
      [...shown, ...Object.values(hiddenWithoutRight).flat(), ...Object.keys(choiceTexts)],
      code,
    );
  }
  const { barcodeBar } = def;
  if (barcodeBar) names.addUsed(`${code}'s fields`, [`tab:${barcodeBar.page}`], code);
  // Forms share rules, so it is enough if one of them has the button. Components have buttons that aren't known here.
  if (!components) names.addUsed('the buttons', buttonsWithRules(def), code);
}

/**
 * Tells `names` which columns a lookup field uses of its list. `columnsOf` returns the columns of a list, or undefined
 * for an unknown screen, which is then reported.
 */
export function useNamesOfLookup(
  names: NameChecker,
  code: string,
  field: FieldDefinition,
  columnsOf: (screen: string) => string[] | undefined,
): void {
  const { fieldname, widgettype, targetscreenid, targetresultkey, infofields = [], filter = [] } = field;
  if (!/lookup/.test(widgettype) || !targetscreenid) return;
  const screen = screenCodeOf(targetscreenid);
  const columns = columnsOf(screen);
  const at = `${code} ${fieldname}`;
  const used = [targetresultkey ?? '_key', ...infofields, ...[filter].flat().map(one => one.field)];
  const missing = used.filter(name => !columns?.includes(name));
  if (columns) names.addUsed(`the rows of ${screen}`, missing, at);
  else names.addUsed('the registry', [screen], at);
}
