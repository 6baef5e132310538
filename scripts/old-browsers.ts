// Finds features in the browser build (dist) that the oldest supported browsers lack. Run `npm run build` first.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import compat from '@mdn/browser-compat-data' with { type: 'json' };
import { type Node, parse } from 'acorn';
import { polyfills } from '../src/platform/polyfills.ts';

/** The last versions for Windows 7 and 8, and for phones that stay with iOS 15. */
const OLDEST_VERSIONS: Record<string, number> = { chrome: 109, edge: 109, firefox: 115, safari: 15 };

/**
 * Missing features that do no harm: the libraries check for them first, or never use them. Look that up before adding
 * one.
 */
const NOT_REPORTED = [
  'Crypto.randomUUID',
  'Document.wasDiscarded',
  'Error.captureStackTrace',
  'Navigator.canShare',
  'Navigator.connection',
  'Navigator.locks',
  'Navigator.pdfViewerEnabled',
  'Navigator.share',
  'Navigator.wakeLock',
  'Symbol.dispose',
  'Uint8Array.fromHex',
  'Window.BroadcastChannel',
  'Window.cancelIdleCallback',
  'Window.clearImmediate',
  'Window.crossOriginIsolated',
  'Window.navigation',
  'Window.reportError',
  'Window.requestIdleCallback',
  'Window.setImmediate',
];

/** Features that aren't reported: those above, and those that the app adds by itself. */
const known = new Set(NOT_REPORTED);
for (const { name, members } of polyfills)
  for (const member of Object.keys(members)) known.add(`${name}.${member}`);

const builtins = compat.javascript.builtins!;
const tables: Record<string, any> = { ...compat.api, ...builtins };
const globals: Record<string, any> = {
  ...compat.api,
  ...compat.api.Window,
  ...builtins,
  ...builtins.globals,
};
const OBJECTS: Record<string, string> = {
  window: 'Window',
  self: 'Window',
  globalThis: 'Window',
  document: 'Document',
  navigator: 'Navigator',
  crypto: 'Crypto',
  performance: 'Performance',
};
/** Types whose methods are recognised by their names alone, as the build doesn't tell on what they are called. */
const METHODS = { Array, String, Map, Set, Promise, RegExp };

const ownValue = (table: any, name: string) =>
  table && Object.hasOwn(table, name) ? table[name] : undefined;

/**
 * Returns whether one of the oldest browsers lacks a feature, given its entry in the compatibility data. False without
 * an entry.
 */
function isMissing(entry: any): boolean {
  const support = entry?.__compat?.support;
  return (
    !!support &&
    Object.entries(OLDEST_VERSIONS).some(([browser, oldest]) => {
      const since = [support[browser]].flat().find(one => !one.flags && !one.prefix && !one.alternative_name);
      return !(Number.parseFloat(String(since?.version_added).replace('≤', '')) <= oldest);
    })
  );
}

/** Returns the missing features that a piece of code uses, such as ["Array.toSpliced"]. [] if there are none. */
function findNeeds(node: any, parent: any): string[] {
  if (node.type === 'StaticBlock') return ['static { } in a class'];
  if (/\(\?<[=!]/.test(node.regex?.pattern)) return ['(?<= ) in an expression'];
  const text = node.type === 'TemplateElement' ? node.value.cooked : node.value;
  if (typeof text === 'string')
    return [...text.matchAll(/(?<!:):([a-z-]+)\(/g)].flatMap(([selector, name]) =>
      isMissing(ownValue(compat.css.selectors, name!)) ? [`${selector}) in a selector`] : [],
    );
  const name = node.type === 'Identifier' ? node.name : node.property?.name;
  if (!name || node.computed) return [];
  if (node.type === 'Identifier') {
    const isName = (parent.property === node || parent.key === node) && !parent.computed;
    return !isName && isMissing(ownValue(globals, name)) ? [`Window.${name}`] : [];
  }
  const owner = ownValue(OBJECTS, node.object.name) ?? node.object.name;
  if (owner && isMissing(ownValue(ownValue(tables, owner), name))) return [`${owner}.${name}`];
  if (parent.callee !== node) return [];
  const owners = Object.entries(METHODS).filter(([, type]) => name in type.prototype);
  return owners.every(([type]) => isMissing(ownValue(tables[type], name)))
    ? owners.map(([type]) => `${type}.${name}`)
    : [];
}

/** Missing features, with a place where they are used. */
const found = new Map<string, string>();
/** Adds the missing features in this node, and in all nodes below it, to `found`. */
function checkNode(file: string, code: string, node: any, parent: any): void {
  for (const need of findNeeds(node, parent))
    if (!known.has(need))
      found.set(need, `${file}: … ${code.slice(Math.max(0, node.start - 40), node.end + 20)} …`);
  for (const part of Object.values(node).flat()) if ((part as Node)?.type) checkNode(file, code, part, node);
}

const folder = join(import.meta.dirname, '..', 'dist', '_expo', 'static', 'js', 'web');
for (const file of readdirSync(folder)) {
  const code = readFileSync(join(folder, file), 'utf8');
  checkNode(file, code, parse(code, { ecmaVersion: 2022 }), {});
}
for (const [need, where] of found)
  console.error(`${need} isn't in every browser that the app serves:\n  ${where}`);
process.exit(found.size ? 1 : 0);
