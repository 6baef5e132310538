/*
 * Makes the browser apps that the benchmark loads, and tells how large their scripts are when
 * compressed. A build is a small Expo project, written into a folder of its own and exported for
 * the web by the expo command. It holds hardly any code itself: its index.ts imports this
 * project's sources. Generated screens can be passed in as further files, to see what a larger app
 * costs. The result lies in a second folder, whose path is returned and is what the size is later
 * read from.
 */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { versionSettings } from '../../config/version.ts';
import { root, run, testTools } from '../tools.mjs';

/**
 * The generated files reach the project by '../../../', so a build's folder must stay exactly
 * three levels below the root.
 */
const home = join(root, 'build', 'bench');

/**
 * Builds a browser app whose index.ts is `entry`, with this project's sources and libraries, and returns its folder.
 * `more`: further files. With KEEP=1 it returns the last build, if there is one.
 */
export async function build(name: string, entry: string, more: Record<string, string> = {}): Promise<string> {
  const folder = join(home, name);
  const dist = join(home, `${name}-dist`);
  // Goes by index.html alone: changes to the entry or the sources since then are not noticed.
  if (process.env.KEEP && existsSync(join(dist, 'index.html'))) return dist;
  // Starts from an empty folder, so that no screen of an earlier, larger build is left over.
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
  // `watchFolders` lets Metro read sources outside the build's folder, and `paths` makes '@/' lead
  // to them. The paths of the assets are lengthened for the same reason. As `more` comes last, a
  // file in it replaces one of the same name.
  const files: Record<string, string> = {
    'package.json': JSON.stringify({ name: `bench-${name}`, version: '1.0.0', main: 'index.ts' }),
    'app.json': readFileSync(join(root, 'app.json'), 'utf8').replaceAll('./assets', '../../../assets'),
    'tsconfig.json': JSON.stringify({ compilerOptions: { paths: { '@/*': ['../../../src/*'] } } }),
    'metro.config.js': `const config = require('expo/metro-config').getDefaultConfig(__dirname);
config.watchFolders = [${JSON.stringify(root)}];
config.resolver.assetExts.push('wasm');
module.exports = config;`,
    'index.ts': entry,
    ...more,
  };
  for (const [file, text] of Object.entries(files)) writeFileSync(join(folder, file), text);
  const args = ['export', '--platform', 'web', '--output-dir', dist];
  const code = await run('expo', args, {
    cwd: folder,
    env: { ...versionSettings, ...testTools },
    stdio: ['ignore', 'ignore', 'inherit'],
  });
  // Checks the page as well as the exit code, so that the caller never gets a folder without an
  // index.html.
  if (code || !existsSync(join(dist, 'index.html'))) throw new Error(`The build "${name}" failed.`);
  return dist;
}

/** Returns the compressed size of a built file in bytes. */
export const compressedSize = (dist: string, path: string): number =>
  gzipSync(readFileSync(join(dist, path))).length;

/** Screens in each invented area. */
const AREA = 10;

/** Returns the files of so many invented list screens, in areas of ten that share a file. more.ts lists them. */
export function createScreens(count: number): Record<string, string> {
  const files: Record<string, string> = {};
  // Invents field names by arithmetic, not at random, so that each run builds the same code.
  // `words(1, 2)` gives alan7919 and alan12657, the latter from 112648 % 99991.
  const words = (at: number, size: number) =>
    Array.from({ length: size }, (_, i) => `alan${(at * 7919 + i * 104729) % 99991}`);
  // Each area has 300 names, of which `pick` gives a screen every seventh: 42 or 43.
  for (let area = 0; area < count / AREA; area++)
    files[`shared${area}.ts`] =
      `export const fields = ${JSON.stringify(words(area, 300))};\nexport const pick = (at: number) => fields.filter((_, i) => i % 7 === at % 7);`;
  // Screen 37 imports shared3, as do 30 to 39. Adding 1000 gives its own 40 names another start
  // than those of the areas.
  for (let at = 0; at < count; at++)
    files[`screen${at}.ts`] = `import { defineList } from '@/framework/list/defineList';
import { recordForm, removeAction, viewAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';
import { pick } from './shared${Math.floor(at / AREA)}';
export const More${at} = defineList<any>({
  code: 'More${at}', title: 'Liste ${at}', method: 'more${at}_listele', rights: { list: 'more${at}' },
  searchFields: [...pick(${at}), ${words(at + 1000, 40)
    .map(word => `'${word}'`)
    .join()}],
  row: { nameField: 'kod', design: rowDesign(['kod'], ['ad']) }, record: recordForm('More${at}', 'Kart'), rowMenu: [viewAction, removeAction],
});`;
  const rows = Array.from(
    { length: count },
    (_, at) => `  More${at}: () => import('./screen${at}').then(m => m.More${at}),`,
  );
  // Each screen is imported only when it is opened, so its code can stay out of what loads at the
  // start.
  files['more.ts'] =
    `import type { ScreenTable } from '@/core/screenRegistry';\nexport const more: ScreenTable = {\n${rows.join('\n')}\n};`;
  return files;
}
