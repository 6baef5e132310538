// Functions for the commands of package.json. Plain JavaScript, as it also has to run on an older Node, before ours is
// installed.
import { execFile, spawn } from 'node:child_process';
import { existsSync, readFileSync, statSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';

export const root = dirname(dirname(fileURLToPath(import.meta.url)));
const bin = join(root, 'node_modules', '.bin');

/** The environment of all commands that are started: the project's own Node comes first on the path. */
export const env = {
  ...process.env,
  PATH: [bin, process.env.PATH].join(delimiter),
  EXPO_NO_TELEMETRY: '1',
  EXPO_NO_TYPESCRIPT_SETUP: '1',
};

/** Environment of builds that contain the test tools, such as `openScreen` and a simulated printer. */
export const testTools = { EXPO_PUBLIC_TEST_TOOLS: '1' };

/** Starts a command in the project's folder, and returns its process. */
export function start(command, args, options = {}) {
  return spawn(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
    ...options,
    env: { ...options.env, ...env },
  });
}

/** Runs a command and shows its output. Returns its exit code: 0 if it succeeded. */
export function run(command, args, options) {
  return new Promise(resolve => {
    const child = start(command, args, options);
    child.on('error', () => resolve(127));
    child.on('exit', code => resolve(code ?? 1));
  });
}

/** Runs a command and returns `{ stdout, stderr }`. Throws if it fails; the error has both, too. */
export const output = (command, args, options = {}) =>
  promisify(execFile)(command, args, {
    cwd: root,
    env,
    maxBuffer: 2 ** 26,
    shell: process.platform === 'win32',
    ...options,
  });

/**
 * The folder of the browser build for the tests: DIST, or one for each E2E_PORT, so that test runs don't delete each
 * other's.
 */
export const testBuild = process.env.DIST ?? join(root, 'build', `test${process.env.E2E_PORT ?? ''}`);

/**
 * Builds the browser app with the test tools, and returns its folder. With DIST only returns that. Throws if it fails.
 * `npm run build` makes the one for users.
 */
export async function buildForTests() {
  if (process.env.DIST) return testBuild;
  const args = ['export', '--platform', 'web', '--output-dir', testBuild];
  if (await run('expo', args, { env: testTools, stdio: ['ignore', 'ignore', 'inherit'] }))
    throw new Error('The browser app for the tests could not be built.');
  return testBuild;
}

/** Installs the dependencies if they are missing or older than package-lock.json. Ends the program if that fails. */
export async function install() {
  const mark = join(root, 'node_modules', '.package-lock.json');
  const lock = join(root, 'package-lock.json');
  if (existsSync(mark) && statSync(mark).mtimeMs >= statSync(lock).mtimeMs - 1000) return;
  console.log('Installing dependencies …');
  const code = await run('npm', ['install', '--no-audit', '--no-fund', '--loglevel=error']);
  if (code) process.exit(code);
}

/** Returns the path of an installed program. Undefined if there is none. */
const onPath = name =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .map(folder => join(folder, name))
    .find(file => existsSync(file));

/**
 * Returns what `find` finds. If that is nothing, first installs Debian packages, if this machine has them and we are
 * root.
 */
async function findOrInstall(find, packages) {
  if (!find() && process.getuid?.() === 0 && onPath('apt-get')) {
    console.log(`Installing ${packages} …`);
    await run('sh', ['-c', `apt-get update -qq && apt-get install -y -qq ${packages} >/dev/null`]);
  }
  return find();
}

const QUICK = 'chromium-headless-shell';
/**
 * Returns the paths of the browsers for the tests: CHROMIUM, or what is installed. `quick` has no windows and starts
 * faster, but can't show a PDF; `whole` can. Undefined if nothing is installed: Playwright then uses its own.
 */
export function browsers() {
  const { CHROMIUM } = process.env;
  const whole =
    CHROMIUM || ['chromium', 'chromium-browser', 'google-chrome', 'chrome'].map(onPath).find(Boolean);
  return whole ? { whole, quick: CHROMIUM || onPath(QUICK) || whole } : undefined;
}

/** Installs the browsers for the tests if they are missing. Ends the program if it can't. */
export async function fetchBrowsers() {
  const find = () => (!process.env.CHROMIUM && onPath('chromium') ? onPath(QUICK) : browsers());
  await findOrInstall(find, `chromium ${QUICK} fonts-liberation`);
  if (browsers() || !(await run('playwright', ['install', 'chromium']))) return;
  console.error(
    'The browser tests need Chromium. With a connection this fetches it: npx playwright install chromium',
  );
  process.exit(1);
}

/** The Debian packages for tests in WebKit. */
export const WEBKIT = 'webkit2gtk-driver xvfb';
/** Returns whether WebKit, the engine of iPhones, and a virtual screen for it are installed, or could be. */
export const hasWebKit = () =>
  findOrInstall(() => ['WebKitWebDriver', 'Xvfb'].every(onPath), `--no-install-recommends ${WEBKIT}`);

export const version = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).version;
