// `npm test`: runs all checks. Those that need no browser run at the same time.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { env, fetchBrowsers, hasWebKit, install, root, run, testTools, WEBKIT } from './tools.mjs';

await install();
await fetchBrowsers();
const webkit = await hasWebKit();
// Environment variables that the machine needs. All others are removed: they could change what the tests see.
const MACHINE =
  /^(path|pathext|home|user|userprofile|(local)?appdata|systemroot|comspec|temp|tmp|tmpdir|java_home|chromium|e2e_port|playwright_.*|expo_no_.*)$/i;
for (const name of Object.keys(env)) if (!MACHINE.test(name)) delete env[name];
// Without a language a browser can't name a file "Fatura Fişi".
Object.assign(env, { CI: '1', EXPO_NO_DOTENV: '1', LANG: 'C.UTF-8' });

const results = [];
/** Runs a command and prints whether it succeeded. Returns that, too. */
async function step(name, command, ...args) {
  const began = Date.now();
  const code = await run(command, args);
  results.push({ name, code });
  console.log(`${code ? '✗' : '✓'} ${name} (${Math.round((Date.now() - began) / 1000)} s)`);
  return code === 0;
}

/** The app for browsers and phones, with the test tools. */
const testApps = join(root, 'build', 'apps');
rmSync(testApps, { recursive: true, force: true });

/**
 * Builds the browser app for users, and all apps for the tests; then opens all screens of the phones' apps. Returns
 * whether there are browser apps to test.
 */
async function buildAll() {
  const built = await step('browser build', 'npm', 'run', '--silent', 'build');
  // From here on, builds contain the test tools.
  Object.assign(env, testTools);
  // No bytecode, as Node has to run the bundles.
  const areAppsBuilt = await step(
    'apps for the tests',
    'expo',
    'export',
    '--platform',
    'web',
    '--platform',
    'android',
    '--platform',
    'ios',
    '--no-bytecode',
    '--source-maps',
    '--output-dir',
    testApps,
  );
  if (areAppsBuilt)
    await Promise.all(
      ['android', 'ios'].map(system =>
        step(`screens on ${system}`, 'node', 'scripts/phone/screens.ts', system, testApps),
      ),
    );
  return built && areAppsBuilt;
}

const [built] = await Promise.all([
  buildAll(),
  step('lint', 'npm', 'run', '--silent', 'lint'),
  step('types', 'npm', 'run', '--silent', 'types'),
  step('unit tests', 'jest', '--silent', '--maxWorkers=75%'),
  step('phone projects', 'npm', 'run', '--silent', 'phone'),
]);
if (built) {
  await step('oldest browsers', 'node', 'scripts/old-browsers.ts');
  env.DIST = testApps;
  await step('browser tests', 'playwright', 'test');
  if (webkit) await step('WebKit', 'node', 'scripts/webkit.ts');
}

const failed = results.filter(result => result.code);
if (failed.length) console.log(`Failed: ${failed.map(result => result.name).join(', ')}`);
console.log(`${results.length - failed.length} passed, ${failed.length} failed`);
if (!webkit) console.log(`Not tried in WebKit, as on iPhones. What it needs: apt-get install ${WEBKIT}`);
process.exit(failed.length || !built ? 1 : 0);
