/** Checks that the example in docs/guide.md works word for word, by the same checks that the guide names. */
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  globSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';

/**
 * Taken before the change of directory below; the links, the tools and the way back all build on
 * this absolute path.
 */
const root = process.cwd();
mkdirSync('build', { recursive: true });
/**
 * Two levels below the root, which the '../../tsconfig.json' further down relies on.
 */
const place = mkdtempSync(join(root, 'build', 'readme-'));
/**
 * Takes only code blocks that start with a path comment. That line stays part of the text.
 */
const blocks = [
  ...readFileSync('docs/guide.md', 'utf8').matchAll(
    /```ts\n(\/\/ ((?:src|demo-server)\/[\w/.]+\.ts).*?)```/gs,
  ),
].map(([, text, file]) => ({ text: text!, file: file! }));

// The checks look for files below the working directory. Here they find only the example, beside the company that it
// joins.
const put = (file: string, make: (path: string) => void) => {
  mkdirSync(join(place, dirname(file)), { recursive: true });
  make(join(place, file));
};
// Files in a fleet folder get no link, so the guide's blocks can create them here. Writing to a
// link would change the project's own file.
for (const file of globSync('demo-server/**/*.ts'))
  if (!file.includes('/fleet/')) put(file, path => symlinkSync(join(root, file), path));
for (const { text, file } of blocks) put(file, path => writeFileSync(path, text));
afterAll(() => rmSync(place, { recursive: true }));

// The example opens screens of other areas. Those have to be there, but aren't checked again.
jest.doMock('./registeredScreens.ts', () => {
  const { registeredScreens } = jest.requireActual('./registeredScreens.ts');
  const own: Map<string, unknown> = registeredScreens(require);
  // The example's own screens come last and win over a project screen of the same name.
  const all = new Map([...registeredScreens(require, root), ...own]);
  return {
    // Looping over the map gives just the example's screens, while get and has also find the
    // others.
    registeredScreens: () =>
      Object.assign(own, { get: (name: string) => all.get(name), has: (name: string) => all.has(name) }),
  };
});
// Has to come before the requires, whose checks look for files while they load. The test bodies
// run later, when the root is the working directory again.
process.chdir(place);
try {
  require('./screens.test.ts');
  require('../src/forms.test.ts');
  describe('names', () => void require('../src/names.test.ts'));
} finally {
  process.chdir(root);
}

/**
 * Throws if the tool exits with an error, which fails the calling test too.
 */
const tool = (name: string, args: string[], input?: string) =>
  execFileSync(join(root, 'node_modules/.bin', name), args, { cwd: root, input, encoding: 'utf8' });

test.each(blocks)('$file is written as the project writes', ({ text, file }) => {
  // Biome prints the corrected text, so equal text means that it had nothing to change.
  expect(tool('biome', ['check', '--write', `--stdin-file-path=${file}`], text)).toBe(text);
});

test('its types fit', () => {
  const paths = { '@/*': [join(root, 'src/*')] };
  const config = {
    extends: '../../tsconfig.json',
    compilerOptions: { paths },
    include: ['src', 'demo-server/fleet'],
  };
  writeFileSync(join(place, 'tsconfig.json'), JSON.stringify(config));
  expect(tool('tsc', ['-p', place])).toBe('');
});

test.each(['README.md', 'docs/guide.md', 'docs/first-contact.md'])(
  '%s names only files and functions that exist',
  page => {
    const text = readFileSync(page, 'utf8');
    const files = [...text.matchAll(/`((?:src|demo-server|e2e|scripts|docs|config|modules)\/[\w/.]+)`/g)].map(
      ([, file]) => file!,
    );
    // Without this, a pattern that matches nothing would let the next check pass on an empty list.
    expect(files.length).toBeGreaterThan(5);
    expect(files.filter(file => !existsSync(file))).toEqual([]);
    // Such as "`resetCopy` in `src/documents/form/initialValues.ts`".
    const named = [...text.matchAll(/`(\w+)` in\s+`([\w/.-]+\.tsx?)`/g)].map(
      ([, name, file]) => [name!, file!] as const,
    );
    expect(named.filter(([name, file]) => !readFileSync(file, 'utf8').includes(name))).toEqual([]);
  },
);
