// Finds in the browser build what the oldest browsers don't have. There it would fail only once somebody gets that far.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import compat from '@mdn/browser-compat-data' with { type: 'json' };
import { type Node, parse } from 'acorn';
import { polyfills } from '../src/platform/polyfills.ts';

/** The last ones for Windows 7 and 8, and for phones that stay with iOS 15. */
const OLDEST_VERSIONS: Record<string, number> = { chrome: 109, edge: 109, firefox: 115, safari: 15 };

/** Used only where they are there, or never reached: each was looked at in the libraries' code. */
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
/** Their methods are recognised by name, whatever they are called on. Iterators have the names of lists: there types help. */
const METHODS = { Array, String, Map, Set, Promise, RegExp };

const ownValue = (table: any, name: string) =>
  table && Object.hasOwn(table, name) ? table[name] : undefined;

/** Nothing is said of names that the tables don't know: those are the app's own. */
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

/** What an expression needs, as "Array.toSpliced". */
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

const found = new Map<string, string>();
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
