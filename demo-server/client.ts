/** What the client's own source says: which screens exist and which rights they ask for. */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const source = join(process.cwd(), 'src');

function filesBelow(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true, recursive: true })
      .filter(entry => entry.isFile() && /\.tsx?$/.test(entry.name))
      .map(entry => join(entry.parentPath, entry.name));
  } catch {
    return [];
  }
}

/** Read at every call, so a screen stands in the menu as soon as it is written. */
export function screenNames(): Set<string> {
  const tables = filesBelow(source).filter(file => /[\\/]screens\.tsx?$/.test(file));
  const names = tables.flatMap(
    file => readFileSync(file, 'utf8').match(/\b[A-Z][a-zA-Z]+\d\w*(?=['"]?\s*[:,}])/g) ?? [],
  );
  return new Set(names);
}

export function rightNames(): Set<string> {
  const rights = new Set<string>();
  for (const file of filesBelow(source)) {
    const text = readFileSync(file, 'utf8');
    for (const right of text.match(/\b(gen\.)?[a-z]{3}\.[A-Za-z]{3}\d{4,6}[a-z]?(\.\w+)*/g) ?? [])
      rights.add(right);
    for (const [, code] of text.matchAll(/\bfive\('([\w.]+)'\)/g))
      for (let i = 0; i < 5; i++) rights.add(`${code}.0${i}`);
  }
  // Definitions may give a screen's rights by code alone ("scf2190"): its usual operations are numbered.
  for (const name of screenNames()) {
    const code = name.toLowerCase().replace('functional', '');
    for (let i = 0; i <= 30; i++) rights.add(`${code.slice(0, 3)}.${code}.${String(i).padStart(2, '0')}`);
  }
  return rights;
}
