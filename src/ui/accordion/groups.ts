import { parseJson } from '@/core/json';
import { isSameOption } from '../fields/options';

/** Place in the tree ("1.2.3"), key, text; what follows is not read. */
export type AccordionRow = readonly [index: string, key: unknown, name: string, checked?: unknown];

export interface AccordionNode {
  key: unknown;
  name: string;
  items: AccordionNode[];
}
/** Without a key it only holds together what has no group of its own. */
export type AccordionSection = Omit<AccordionNode, 'key'> & { key?: unknown };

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

/** Groups become sections; rows beside them share a last one, and a list without groups has that one only. */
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

const parentIndex = (index: unknown): string => String(index).split('.').slice(0, -1).join('.');

const keysInBranch = (node: AccordionNode): unknown[] => [node.key, ...node.items.flatMap(keysInBranch)];

export const isChecked = (keys: readonly unknown[], key: unknown): boolean =>
  keys.some(other => isSameOption(other, key));

/** How many are checked below a group, those in closed groups too. */
export const countChecked = (
  keys: readonly unknown[],
  { items }: { items: readonly AccordionNode[] },
): number =>
  items.reduce(
    (sum, item) => sum + (item.items.length ? countChecked(keys, item) : Number(isChecked(keys, item.key))),
    0,
  );

/**
 * The keys after a tap on a box, in the order of the rows. What stands below follows; a group above is checked
 * exactly when all that it holds is.
 */
export function keysAfterToggle(
  rows: readonly AccordionRow[],
  sections: readonly AccordionSection[],
  keys: readonly unknown[],
  key: unknown,
): unknown[] {
  const checks = !isChecked(keys, key);
  const checked = new Set(keys.map(String));
  const setChecked = (one: unknown, to: boolean) =>
    to ? checked.add(String(one)) : checked.delete(String(one));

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
  // A stored key that the list no longer offers is not this tap's business.
  const notOffered = keys.filter(one => !rows.some(row => isSameOption(row[1], one)));
  return [...rows.map(row => row[1]).filter(one => checked.has(String(one))), ...notOffered];
}
