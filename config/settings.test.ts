import { spawnSync } from 'node:child_process';
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { readSettings, settingFaults } from './settings';

test('the examples in .env.example are right, apart from files that are only made later', () => {
  const lines = readFileSync('.env.example', 'utf8').matchAll(/^# (\w+)=(.*)$/gm);
  const example = Object.fromEntries([...lines].map(([, name, value]) => [name, value || 'x']));
  const faults = settingFaults(example, '.');
  expect(faults.filter(fault => !/"keys\/.* has to be a (PEM )?file$/.test(fault))).toEqual([]);
});

test('what Expo’s own server sets stops nothing', () => {
  expect(settingFaults({ EXPO_PUBLIC_PROJECT_ROOT: '/work' }, '.')).toEqual([]);
});

test.each([
  [{ EXPO_PUBLIC_SERVICE_DOMIAN: 'erp.example.com' }, 'no setting'],
  [{ EXPO_PUBLIC_SERVICE_DOMAIN: 'https://erp.example.com' }, 'a domain'],
  [{ EXPO_PUBLIC_LAN_PREFIX: '192.168.1' }, 'a point behind each'],
  [{ EXPO_PUBLIC_PROOF_SUFFIX: 'x' }, 'needs EXPO_PUBLIC_PROOF_PREFIX'],
  [{ SERVER_AUTHORITY: 'package.json', EXPO_PUBLIC_SERVICE_DOMAIN: 'a.b' }, 'a PEM file'],
  [{ UPDATE_URL: 'https://a.b/updates' }, 'needs UPDATE_CERTIFICATE'],
])('%j stops a build', (given, why) => {
  expect(settingFaults(given, '.')).toEqual([expect.stringContaining(why)]);
});

test('no phone would find an update behind two slashes', () =>
  expect(settingFaults({ UPDATE_URL: 'https://a.b/updates/' }, '.')[0]).toContain('ends without a slash'));

test('npm run build refuses the test tools, with their simulated payment device', () => {
  const env = { ...process.env, EXPO_PUBLIC_TEST_TOOLS: '1' };
  const { status, stderr } = spawnSync('npm', ['run', 'build'], { env, encoding: 'utf8', timeout: 20_000 });
  expect([status, stderr]).toEqual([1, expect.stringContaining('EXPO_PUBLIC_TEST_TOOLS has no place')]);
}, 30_000);

test('no release is made with what is only there for trying out', () => {
  process.env.EXPO_PUBLIC_TEST_TOOLS = '1';
  expect(() => readSettings('.', [])).toThrow('EXPO_PUBLIC_TEST_TOOLS has no place');
  process.env.EXPO_PUBLIC_TEST_TOOLS = '';
});

test('a build takes no settings from files that only Expo reads', () => {
  const folder = mkdtempSync(join(tmpdir(), 'settings-'));
  copyFileSync('.env.example', join(folder, '.env.example'));
  writeFileSync(join(folder, '.env'), 'EXPO_PUBLIC_SERVICE_DOMAIN=erp.example.com');
  writeFileSync(join(folder, '.env.local'), 'EXPO_PUBLIC_TEST_TOOLS=1');
  const script = `
    import { load } from '@expo/env';
    import { readSettings } from './config/settings.ts';
    readSettings(${JSON.stringify(folder)}, []);
    const env = load(${JSON.stringify(folder)}, { silent: true });
    console.log(env.EXPO_PUBLIC_SERVICE_DOMAIN, env.EXPO_PUBLIC_TEST_TOOLS);`;
  const { EXPO_NO_DOTENV, EXPO_PUBLIC_TEST_TOOLS, ...env } = process.env;
  const { stdout } = spawnSync('node', ['--input-type=module', '-e', script], {
    env: { ...env, NODE_ENV: 'production' },
    encoding: 'utf8',
  });
  rmSync(folder, { recursive: true });
  expect(stdout).toBe('erp.example.com undefined\n');
});
