import type { FormModel } from './formModel';
import type { Line, LineList, LineResult } from './lineList';
import { isSameFieldValue, type Page, subpageOf, toServerValue, valueName } from './template';
import type { LinesTab, Values } from './types';

const withoutPrefix = (linesField: string) => linesField.replace(/^m_/, '');

function widgetTypesOf(page: Page | undefined): Map<string, string> {
  return new Map((page?.alanlar ?? []).map(field => [valueName(field.fieldname), field.widgettype]));
}

/** @param keepsKey a copied line names its source */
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

/** @param isStored the server knows the record, so it can be told what was removed */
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

function createFieldsBody(form: FormModel): Values {
  const body: Values = {};
  // A copy is a whole new record: what the form never showed comes from the source.
  for (const name of form.isCopy ? [...form.neverShownNames, ...form.sentNames] : form.sentNames) {
    if (name in form.values) body[name] = toServerValue(form.widgetTypeOf(name), form.values[name]);
  }
  return body;
}

/** What the server is sent. Nothing else writes it, and writing it changes nothing in the form. */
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

/** What a line form hands back to the form above it. */
export function createLineResult(form: FormModel): LineResult {
  const plain = createFieldsBody(form);
  const sent = form.def.prepareBody?.({ ...plain }, form) ?? plain;
  const values: Values = { ...form.values, ...form.originsForNextOpening };
  // Lookups keep their names for the line's card; only what the last word changed replaces them.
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
