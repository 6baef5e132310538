// Part of `npm run lint`. Refuses imports from a higher layer or from another area, so that each area can be read,
// changed and loaded on its own.
import { globSync, readFileSync } from 'node:fs';
import { dirname, join, normalize, relative } from 'node:path';

const src = join(import.meta.dirname, '..', 'src');
/** From the lowest to the highest. Every other folder is an area, above them all. */
const LAYERS = ['platform', 'utils', 'core', 'ui', 'shell', 'framework'];
const REASONS = {
  area: 'an area never imports another one: open its screen by name, or move what both need down into framework, ui or core',
  up: 'imports go down only (area → framework → shell → ui → core → platform): what stands below can be used without what stands above',
};

/** Returns the first folder of a path below src, such as 'core' or 'cash'. */
const folderOf = (file: string) => file.split('/')[0] ?? '';
/** Returns the layer of a first folder. All areas are in the highest one. */
const layerOf = (folder: string) => (LAYERS.includes(folder) ? LAYERS.indexOf(folder) : LAYERS.length);

const faults: string[] = [];
for (const path of globSync('**/*.{ts,tsx}', { cwd: src })) {
  const file = path.replaceAll('\\', '/');
  if (!file.includes('/') || /\.test\.tsx?$/.test(file)) continue;
  const from = folderOf(file);
  readFileSync(join(src, file), 'utf8')
    .split('\n')
    .forEach((line, i) => {
      const name = /(?:from|import|import\()\s*\(?['"]((?:@\/|\.)[^'"]*)['"]/.exec(line)?.[1];
      if (!name) return;
      const target = name.startsWith('@/')
        ? name.slice(2)
        : relative(src, normalize(join(src, dirname(file), name)));
      const to = folderOf(`${target.replaceAll('\\', '/')}${target.includes('/') ? '' : '/'}`);
      if (to === from || to.startsWith('..')) return;
      const why =
        layerOf(to) === LAYERS.length && layerOf(from) === LAYERS.length
          ? 'area'
          : layerOf(to) > layerOf(from)
            ? 'up'
            : undefined;
      if (why) faults.push(`src/${file}:${i + 1} imports ${name}: ${REASONS[why]}`);
    });
}
for (const fault of faults) console.error(fault);
process.exit(faults.length ? 1 : 0);
