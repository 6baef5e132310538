// `node scripts/licenses.ts dist` writes dist/licenses.txt: the licence texts of all packages in the last build, each
// text once.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './tools.mjs';

const packages: string[] = JSON.parse(readFileSync(join(root, 'build', 'packages.json'), 'utf8'));
const library = join(root, 'node_modules');
/**
 * Packages that contain code of another project, which their own licence file doesn't mention. Its licence is added.
 */
const BUNDLED_PARTS: Record<string, string> = { 'zxing-wasm': 'ZXing-C++ (github.com/zxing-cpp/zxing-cpp)' };

/** Returns the texts of the licence files in a package's folder. */
const textsIn = (folder: string) =>
  readdirSync(folder)
    .filter(name => /^(licen[sc]e|notice|copying)/i.test(name))
    .map(name => readFileSync(join(folder, name), 'utf8').trim());

const packagesByText = new Map<string, string[]>();
const add = (text: string, name: string) =>
  packagesByText.set(text, [...(packagesByText.get(text) ?? []), name]);
for (const folder of packages) {
  const { name, version, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  const texts = textsIn(folder);
  if (!texts.length && name.startsWith('@react-native/'))
    texts.push(...textsIn(join(library, 'react-native')));
  if (!texts.length) throw new Error(`${name} (${license}) brings no notice of its licence`);
  for (const text of texts) add(text, `${name} ${version}`);
  if (BUNDLED_PARTS[name]) add(textsIn(join(library, 'typescript'))[0]!, BUNDLED_PARTS[name]);
}
const parts = [...packagesByText].map(([text, names]) => `${names.join('\n')}\n\n${text}\n`);
writeFileSync(join(process.argv[2]!, 'licenses.txt'), parts.join(`\n${'-'.repeat(80)}\n\n`));
