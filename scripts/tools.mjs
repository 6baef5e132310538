// Shared by the commands of package.json. Plain JavaScript: it also runs on the machine's own, older Node.
import { execFile, spawn } from 'node:child_process';
import { existsSync, readFileSync, statSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));
const bin = join(root, 'node_modules', '.bin');

/** The project brings its own Node, first on the path of all that it starts. */
export const env = {
  ...process.env,
  PATH: [bin, process.env.PATH].join(delimiter),
  EXPO_NO_TELEMETRY: '1',
  EXPO_NO_TYPESCRIPT_SETUP: '1',
};

/** Setting of the builds that are only made to be tried out. */
export const testTools = { EXPO_PUBLIC_TEST_TOOLS: '1' };

export function start(command, args, options = {}) {
  return spawn(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
    ...options,
    env: { ...options.env, ...env },
  });
}

export function run(command, args, options) {
  return new Promise(resolve => {
    const child = start(command, args, options);
    child.on('error', () => resolve(127));
    child.on('exit', code => resolve(code ?? 1));
  });
}

/** What a command prints; its failure carries that too, as `stdout` and `stderr`. */
export const output = (command, args, options = {}) =>
  promisify(execFile)(command, args, {
    cwd: root,
    env,
    maxBuffer: 2 ** 26,
    shell: process.platform === 'win32',
    ...options,
  });

/** Builds the browser app as tests need it, and returns its folder. `npm run build` makes the one for people. */
export async function buildForTests() {
  const folder = join(root, 'build', 'test');
  const args = ['export', '--platform', 'web', '--output-dir', folder];
  if (await run('expo', args, { env: testTools, stdio: ['ignore', 'ignore', 'inherit'] }))
    throw new Error('The browser app for the tests could not be built.');
  return folder;
}

/** Installs the dependencies when they are missing or older than the list of them. */
export async function install() {
  const mark = join(root, 'node_modules', '.package-lock.json');
  const lock = join(root, 'package-lock.json');
  if (existsSync(mark) && statSync(mark).mtimeMs >= statSync(lock).mtimeMs - 1000) return;
  console.log('Installing dependencies …');
  const code = await run('npm', ['install', '--no-audit', '--no-fund', '--loglevel=error']);
  if (code) process.exit(code);
}

const onPath = name =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .map(folder => join(folder, name))
    .find(file => existsSync(file));

/** What `find` looks for, if need be out of Debian's packages. */
async function findOrInstall(find, packages) {
  if (!find() && process.getuid?.() === 0 && onPath('apt-get')) {
    console.log(`Installing ${packages} …`);
    await run('sh', ['-c', `apt-get update -qq && apt-get install -y -qq ${packages} >/dev/null`]);
  }
  return find();
}

const QUICK = 'chromium-headless-shell';
/**
 * For the tests: a setting, or what the machine has. The quick one does without windows, and without what belongs to them, as a page
 * that shows a PDF. Undefined: Playwright brings both.
 */
export function browsers() {
  const { CHROMIUM } = process.env;
  const whole =
    CHROMIUM || ['chromium', 'chromium-browser', 'google-chrome', 'chrome'].map(onPath).find(Boolean);
  return whole ? { whole, quick: CHROMIUM || onPath(QUICK) || whole } : undefined;
}

/** Fetches what is missing of them. */
export async function fetchBrowsers() {
  const find = () => (!process.env.CHROMIUM && onPath('chromium') ? onPath(QUICK) : browsers());
  await findOrInstall(find, `chromium ${QUICK} fonts-liberation`);
  if (browsers() || !(await run('playwright', ['install', 'chromium']))) return;
  console.error(
    'The browser tests need Chromium. With a connection this fetches it: npx playwright install chromium',
  );
  process.exit(1);
}

export const WEBKIT = 'webkit2gtk-driver xvfb';
/** Whether the engine of iPhones is there, and a screen for it. */
export const hasWebKit = () =>
  findOrInstall(() => ['WebKitWebDriver', 'Xvfb'].every(onPath), `--no-install-recommends ${WEBKIT}`);

export const version = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).version;
