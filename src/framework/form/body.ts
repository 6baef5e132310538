import type { Line, LineResult, Lines } from './lineList';
import type { FormModel } from './model';
import { isSame, outgoing, type Page, subpageOf, valueName } from './template';
import type { LinesTab, Values } from './types';

const stem = (tag: string) => tag.replace(/^m_/, '');

function widgetsOf(page: Page | undefined): Map<string, string> {
  return new Map((page?.alanlar ?? []).map(field => [valueName(field.fieldname), field.widgettype]));
}

/** @param keepsKey a copied line names its source */
function lineBody(line: Line, page: Page | undefined, keepsKey = false): Values {
  const widgets = widgetsOf(page);
  const body: Values = {};
  for (const name of line.names) {
    if (!name.startsWith('$') && name in line.values)
      body[name] = outgoing(widgets.get(name), line.values[name]);
  }
  for (const [linesField, lines] of Object.entries(line.inner ?? {})) {
    Object.assign(
      body,
      linesBody(lines, lines.tab ?? { linesField }, subpageOf(page, linesField), line.state !== 'new'),
    );
  }
  return { ...body, _key: line.state === 'new' && !keepsKey ? 0 : (line.values._key ?? 0) };
}

/** @param stored the server knows the record, so it can be told what was removed */
function linesBody(lines: Lines, tab: LinesTab, page: Page | undefined, stored: boolean): Values {
  const { linesField, linesToSend = 'touched', removedKeysField = `m_silinecek_${stem(linesField)}` } = tab;
  const sent = lines.list.flatMap(line => {
    if (tab.isNotSent?.(line.values)) return [];
    if (line.state !== 'kept' || linesToSend === 'all' || linesToSend === 'whole')
      return [lineBody(line, page, tab.keepsKeysInCopy)];
    return linesToSend === 'gaps' ? [null] : [];
  });
  return {
    [linesField]: sent,
    ...(removedKeysField && stored && { [removedKeysField]: [...lines.removed] }),
  };
}

function plainBody(form: FormModel): Values {
  const body: Values = {};
  // A copy is a whole new record: what the form never showed comes from the source.
  for (const name of form.isCopy ? [...form.hidden, ...form.sent] : form.sent) {
    if (name in form.values) body[name] = outgoing(form.widget(name), form.values[name]);
  }
  return body;
}

/** What the server is sent. Nothing else writes it, and writing it changes nothing in the form. */
export function bodyOf(form: FormModel): Values {
  const body = plainBody(form);
  for (const linesField of form.tags) {
    const tab = form.tab(linesField) ?? { linesField, removedKeysField: false };
    Object.assign(body, linesBody(form.tabLines(linesField), tab, form.linePage(linesField), !form.isNew));
  }
  if (form.key !== undefined) body._key = form.key;
  return form.def.prepareBody?.(body, form) ?? body;
}

/** What a line form hands back to the form above it. */
export function lineResult(form: FormModel): LineResult {
  const plain = plainBody(form);
  const sent = form.def.prepareBody?.({ ...plain }, form) ?? plain;
  const values: Values = { ...form.values, ...form.remembered };
  // Lookups keep their names for the line's card; only what the last word changed replaces them.
  for (const [name, value] of Object.entries(sent)) if (!isSame(value, plain[name])) values[name] = value;
  const inner = Object.fromEntries(form.tags.map(tag => [tag, form.tabLines(tag)]));
  for (const [tag, lines] of Object.entries(inner)) values[tag] = lines.values;
  return {
    values,
    names: Object.keys(sent),
    groups: form.groups,
    typed: form.typedNames,
    ...(form.tags.length && { inner }),
  };
}
