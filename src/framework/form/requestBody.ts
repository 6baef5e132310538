import type { FormModel } from './formModel';
import type { Line, LineList, LineResult } from './lineList';
import { isSameFieldValue, type Page, subpageOf, toServerValue, valueName } from './template';
import type { LinesTab, Values } from './types';

/** Returns "kalemler" for "m_kalemler". */
const withoutPrefix = (linesField: string) => linesField.replace(/^m_/, '');

/** Returns the type of each field's control, by value name. */
function widgetTypesOf(page: Page | undefined): Map<string, string> {
  return new Map((page?.alanlar ?? []).map(field => [valueName(field.fieldname), field.widgettype]));
}

/**
 * Returns what is sent of one line: the values in its `names`, as the server expects them, and the lines within it. New
 * lines get the key 0, except copied ones with `keepsKey`, which name their source by it.
 */
function createLineBody(line: Line, page: Page | undefined, keepsKey = false): Values {
  const widgets = widgetTypesOf(page);
  const body: Values = {};
  for (const name of line.names) {
    if (!name.startsWith('$') && name in line.values)
      body[name] = toServerValue(widgets.get(name), line.values[name]);
  }
  for (const [linesField, lines] of Object.entries(line.inner ?? {})) {
    Object.assign(
      body,
      createLinesBody(lines, lines.tab ?? { linesField }, subpageOf(page, linesField), line.state !== 'new'),
    );
  }
  return { ...body, _key: line.state === 'new' && !keepsKey ? 0 : (line.values._key ?? 0) };
}

/**
 * Returns the lines of a tab as they are sent: new and changed ones, or what `linesToSend` says. If the server has the
 * record (`isStored`), also the keys of removed lines, in a field of their own: { m_kalemler: […],
 * m_silinecek_kalemler: [17] }.
 */
function createLinesBody(lines: LineList, tab: LinesTab, page: Page | undefined, isStored: boolean): Values {
  const {
    linesField,
    linesToSend = 'changed',
    removedKeysField = `m_silinecek_${withoutPrefix(linesField)}`,
  } = tab;
  const sent = lines.list.flatMap(line => {
    if (tab.isNotSent?.(line.values)) return [];
    if (line.state !== 'unchanged' || linesToSend === 'all' || linesToSend === 'allWithEveryField')
      return [createLineBody(line, page, tab.keepsKeysInCopy)];
    return linesToSend === 'changedOrNull' ? [null] : [];
  });
  return {
    [linesField]: sent,
    ...(removedKeysField && isStored && { [removedKeysField]: [...lines.removed] }),
  };
}

/**
 * Returns the record's values as the server expects them, without lines and without the key: all that were shown at
 * least once or set by a rule. A copy also sends the source's values that the form has never shown.
 */
function createFieldsBody(form: FormModel): Values {
  const body: Values = {};
  for (const name of form.isCopy ? [...form.neverShownNames, ...form.sentNames] : form.sentNames) {
    if (name in form.values) body[name] = toServerValue(form.widgetTypeOf(name), form.values[name]);
  }
  return body;
}

/**
 * Returns what is sent to the server when the form is saved: its values, its lines and, for a stored record, the key,
 * as changed by the definition's `prepareBody`. Sends nothing, checks nothing, and changes nothing in the form.
 */
export function createRequestBody(form: FormModel): Values {
  const body = createFieldsBody(form);
  for (const linesField of form.linesFields) {
    const tab = form.linesTab(linesField) ?? { linesField, removedKeysField: false };
    Object.assign(
      body,
      createLinesBody(form.lineList(linesField), tab, form.linePage(linesField), !form.isNew),
    );
  }
  if (form.storedKey !== undefined) body._key = form.storedKey;
  return form.def.prepareBody?.(body, form) ?? body;
}

/**
 * Returns what a line form hands back to the form above when the line is accepted: all its values, and the names of
 * those that are sent and of those that were changed. Closes nothing and changes nothing.
 */
export function createLineResult(form: FormModel): LineResult {
  const plain = createFieldsBody(form);
  const sent = form.def.prepareBody?.({ ...plain }, form) ?? plain;
  const values: Values = { ...form.values, ...form.originsForNextOpening };
  // Lookups keep their whole rows, which the line's card shows. Only values that `prepareBody` has changed are
  // replaced.
  for (const [name, value] of Object.entries(sent))
    if (!isSameFieldValue(value, plain[name])) values[name] = value;
  const inner = Object.fromEntries(
    form.linesFields.map(linesField => [linesField, form.lineList(linesField)]),
  );
  for (const [linesField, lines] of Object.entries(inner)) values[linesField] = lines.values;
  return {
    values,
    names: Object.keys(sent),
    groups: form.changedFieldGroups,
    typed: form.namesSetByUser,
    ...(form.linesFields.length && { inner }),
  };
}
