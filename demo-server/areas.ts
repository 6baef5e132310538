/** Every folder here with an index.ts is an area; nothing else names it. */
import { globSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Area } from './core.ts';

const files = globSync(join(process.cwd(), 'demo-server', '*', 'index.ts')).sort();
const found = new Map<string, Area>();
const keep = (file: string, module: { area?: Area }) => {
  if (!module.area) throw new Error(`${file} exports no \`area\``);
  found.set(basename(dirname(file)), module.area);
};

/** Once, before the first io. Tests under jest can't wait while they load: there `require` has it done by now. */
export async function findAreas(): Promise<void> {
  if (!found.size) for (const file of files) keep(file, await import(pathToFileURL(file).href));
}
if (typeof require === 'function') for (const file of files) keep(file, require(file));

/** In the order of their rows: what an area refers to stands before it. */
export function areasInOrder(): Area[] {
  const done = new Set<Area>();
  const add = (name: string, from: string) => {
    const area = found.get(name);
    if (!area) throw new Error(`demo-server/${from} comes after "${name}", which isn't there`);
    if (done.has(area)) return;
    for (const other of area.after ?? ['documents']) add(other, name);
    done.add(area);
  };
  for (const name of found.keys()) add(name, name);
  return [...done];
}
