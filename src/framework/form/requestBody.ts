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
 * Returns what is sent of one line. New lines get the key 0, except copied ones with `keepsKey`: they name their
 * source.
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
 * Returns a tab's lines as they are sent (`linesToSend` says which), and the keys of removed lines if the server has
 * the record (`isStored`).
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

/** Returns the record's values as the server expects them, without lines. */
function createFieldsBody(form: FormModel): Values {
  const body: Values = {};
  // A copy also sends the source's values that the form has never shown.
  for (const name of form.isCopy ? [...form.neverShownNames, ...form.sentNames] : form.sentNames) {
    if (name in form.values) body[name] = toServerValue(form.widgetTypeOf(name), form.values[name]);
  }
  return body;
}

/** Returns what is sent to the server when the form is saved. Sends nothing, and changes nothing in the form. */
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
 * Returns what a line form hands back to the form above when the line is accepted: all its values, and which of them
 * are sent and were changed.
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
