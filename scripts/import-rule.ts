// Imports go down only. This is what lets an area be read, changed and loaded on its own.
import { globSync, readFileSync } from 'node:fs';
import { dirname, join, normalize, relative } from 'node:path';

const src = join(import.meta.dirname, '..', 'src');
const LAYERS = ['platform', 'utils', 'core', 'ui', 'shell', 'framework'];
const REASONS = {
  area: 'an area never imports another one: open its screen by name, or move what both need down into framework, ui or core',
  up: 'imports go down only (area → framework → shell → ui → core → platform): what stands below can be used without what stands above',
};

const roomOf = (file: string) => file.split('/')[0] ?? '';
const level = (room: string) => (LAYERS.includes(room) ? LAYERS.indexOf(room) : LAYERS.length);

const faults: string[] = [];
for (const path of globSync('**/*.{ts,tsx}', { cwd: src })) {
  const file = path.replaceAll('\\', '/');
  if (!file.includes('/') || /\.test\.tsx?$/.test(file)) continue;
  const from = roomOf(file);
  readFileSync(join(src, file), 'utf8')
    .split('\n')
    .forEach((line, i) => {
      const name = /(?:from|import|import\()\s*\(?['"]((?:@\/|\.)[^'"]*)['"]/.exec(line)?.[1];
      if (!name) return;
      const target = name.startsWith('@/')
        ? name.slice(2)
        : relative(src, normalize(join(src, dirname(file), name)));
      const to = roomOf(`${target.replaceAll('\\', '/')}${target.includes('/') ? '' : '/'}`);
      if (to === from || to.startsWith('..')) return;
      const why =
        level(to) === LAYERS.length && level(from) === LAYERS.length
          ? 'area'
          : level(to) > level(from)
            ? 'up'
            : undefined;
      if (why) faults.push(`src/${file}:${i + 1} imports ${name}: ${REASONS[why]}`);
    });
}
for (const fault of faults) console.error(fault);
process.exit(faults.length ? 1 : 0);
