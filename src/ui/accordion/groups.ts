import { parseJson } from '@/core/json';
import { isSameOption } from '../fields/options';

/** Index in the tree ("1.2.3"), key and text. Anything after them is ignored. */
export type AccordionRow = readonly [index: string, key: unknown, name: string, checked?: unknown];

export interface AccordionNode {
  key: unknown;
  name: string;
  items: AccordionNode[];
}
/** A top-level group. The one without a key holds the rows that are in no group. */
export type AccordionSection = Omit<AccordionNode, 'key'> & { key?: unknown };

/**
 * Returns the rows of an accordion from a list or its JSON text. Returns [] for anything else, also for invalid JSON.
 */
export function parseRows(widgetinit: unknown): AccordionRow[] {
  if (typeof widgetinit === 'string') {
    try {
      return parseRows(parseJson(widgetinit));
    } catch {
      return [];
    }
  }
  return Array.isArray(widgetinit) ? widgetinit : [];
}

/**
 * Returns the top-level groups with their rows, in order. Rows outside all groups come into a last section "Diğer", or
 * into the only one, called `title`, if there are no groups.
 */
export function groupIntoSections(rows: readonly AccordionRow[], title: string): AccordionSection[] {
  const nodes = new Map<string, AccordionNode>();
  const topNodes: AccordionNode[] = [];
  for (const [index, key, name] of rows) {
    const node = { key, name, items: [] };
    let parent = parentIndex(index);
    while (parent && !nodes.has(parent)) parent = parentIndex(parent);
    (nodes.get(parent)?.items ?? topNodes).push(node);
    nodes.set(String(index), node);
  }
  const groups = topNodes.filter(node => node.items.length);
  const items = topNodes.filter(node => !node.items.length);
  if (!groups.length) return [{ name: title, items }];
  return items.length ? [...groups, { name: 'Diğer', items }] : groups;
}

/** Returns "1.2" for "1.2.3", and "" for an index at the top. */
const parentIndex = (index: unknown): string => String(index).split('.').slice(0, -1).join('.');

/** Returns the keys of a row and of all rows below it. */
const keysInBranch = (node: AccordionNode): unknown[] => [node.key, ...node.items.flatMap(keysInBranch)];

/** Returns whether a key is among the checked ones, also if one is a text and the other a number. */
export const isChecked = (keys: readonly unknown[], key: unknown): boolean =>
  keys.some(other => isSameOption(other, key));

/** Returns how many rows are checked below a group, at any depth. Groups themselves don't count. */
export const countChecked = (
  keys: readonly unknown[],
  { items }: { items: readonly AccordionNode[] },
): number =>
  items.reduce(
    (sum, item) => sum + (item.items.length ? countChecked(keys, item) : Number(isChecked(keys, item.key))),
    0,
  );

/**
 * Returns the checked keys after a tap on one row, in the order of the rows; changes no list. All rows below it follow;
 * a group above it is checked exactly if all its rows are. Stored keys that the list no longer has stay.
 */
export function keysAfterToggle(
  rows: readonly AccordionRow[],
  sections: readonly AccordionSection[],
  keys: readonly unknown[],
  key: unknown,
): unknown[] {
  const checks = !isChecked(keys, key);
  const checked = new Set(keys.map(String));
  const setChecked = (rowKey: unknown, isOn: boolean) =>
    isOn ? checked.add(String(rowKey)) : checked.delete(String(rowKey));

  /** Changes `checked` for the tapped row and the groups above it. Returns whether the row is in this branch. */
  function updateBranch(node: AccordionNode): boolean {
    if (isSameOption(node.key, key)) {
      for (const below of keysInBranch(node)) setChecked(below, checks);
      return true;
    }
    const found = node.items.filter(updateBranch).length > 0;
    if (found)
      setChecked(
        node.key,
        node.items.every(item => checked.has(String(item.key))),
      );
    return found;
  }
  for (const section of sections) {
    if (section.key === undefined) section.items.forEach(updateBranch);
    else updateBranch(section as AccordionNode);
  }
  const notOffered = keys.filter(one => !rows.some(row => isSameOption(row[1], one)));
  return [...rows.map(row => row[1]).filter(one => checked.has(String(one))), ...notOffered];
}
