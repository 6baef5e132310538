/** Finds the areas of the demo company: each folder here that has an index.ts. Nothing else names them. */
import { globSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Area } from './core.ts';

const files = globSync(join(process.cwd(), 'demo-server', '*', 'index.ts')).sort();
const areasByFolder = new Map<string, Area>();
const addArea = (file: string, module: { area?: Area }) => {
  if (!module.area) throw new Error(`${file} exports no \`area\``);
  areasByFolder.set(basename(dirname(file)), module.area);
};

/**
 * Loads all areas. Await it before the first `createErp`. Under jest they are loaded together with this file, as tests
 * can't wait there.
 */
export async function loadAreas(): Promise<void> {
  if (!areasByFolder.size) for (const file of files) addArea(file, await import(pathToFileURL(file).href));
}
if (typeof require === 'function') for (const file of files) addArea(file, require(file));

/**
 * Returns the areas, each after those that it depends on, because its rows refer to theirs. Throws if one of them isn't
 * there.
 */
export function areasInOrder(): Area[] {
  const ordered = new Set<Area>();
  const add = (name: string, requiredBy: string) => {
    const area = areasByFolder.get(name);
    if (!area) throw new Error(`demo-server/${requiredBy} comes after "${name}", which isn't there`);
    if (ordered.has(area)) return;
    for (const dependency of area.dependsOn ?? ['documents']) add(dependency, name);
    ordered.add(area);
  };
  for (const name of areasByFolder.keys()) add(name, name);
  return [...ordered];
}
