import { existsSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { versionSettings } from './version.ts';

/** .env.example is the one list of all settings, each with what it means. */
const namesIn = (example: string) => [...example.matchAll(/^# (\w+)=/gm)].map(([, name]) => name!);

const file = (value: string, root: string) => existsSync(resolve(root, value));
const pem = (value: string, root: string) =>
  file(value, root) && readFileSync(resolve(root, value), 'utf8').includes('-----BEGIN ');
const folder = (value: string) => /^https?:\/\/\S+\/$/.test(value);

const RULES: Record<string, [holds: (value: string, root: string) => boolean, wanted: string]> = {
  EXPO_PUBLIC_SERVICE_DOMAIN: [
    value => /^[\w-]+(\.[\w-]+)+$/.test(value),
    'a domain, such as erp.example.com',
  ],
  EXPO_PUBLIC_LAN_PREFIX: [
    value => /^(\d{1,3}\.){3}$/.test(value),
    'three numbers with a point behind each, such as 192.168.1.',
  ],
  EXPO_PUBLIC_BANK_ICONS_URL: [folder, 'an address that ends with a slash'],
  EXPO_PUBLIC_CHAT_ICONS_URL: [folder, 'an address that ends with a slash'],
  EXPO_PUBLIC_PLATFORM_ICONS_URL: [folder, 'an address that ends with a slash'],
  EXPO_PUBLIC_MAILING_LIST_URL: [
    value => value.startsWith('https://'),
    'an address that begins with https://',
  ],
  EXPO_PUBLIC_TEST_TOOLS: [value => value === '1', '1, or left out'],
  SERVER_AUTHORITY: [pem, 'a PEM file'],
  PUSH_ANDROID: [file, 'a file'],
  PUSH_IOS: [value => ['development', 'production'].includes(value), 'development or production'],
  ANDROID_KEYSTORE: [file, 'a file'],
  IOS_DISTRIBUTION: [
    value => ['app-store-connect', 'enterprise', 'release-testing'].includes(value),
    'app-store-connect, enterprise or release-testing',
  ],
  UPDATE_URL: [
    value => /^https:\/\/\S*[^\s/]$/.test(value),
    'an address that begins with https:// and ends without a slash',
  ],
  UPDATE_CERTIFICATE: [pem, 'a PEM file'],
  UPDATE_KEY: [pem, 'a PEM file'],
};
/** The first is of no use without the others. */
const TOGETHER = [
  ['EXPO_PUBLIC_PROOF_PREFIX', 'EXPO_PUBLIC_PROOF_SUFFIX'],
  ['EXPO_PUBLIC_PROOF_SUFFIX', 'EXPO_PUBLIC_PROOF_PREFIX'],
  ['EXPO_PUBLIC_DEMO_MEMBER', 'EXPO_PUBLIC_DEMO_USER'],
  ['SERVER_AUTHORITY', 'EXPO_PUBLIC_SERVICE_DOMAIN'],
  ['ANDROID_KEYSTORE', 'ANDROID_KEYSTORE_PASSWORD', 'ANDROID_KEY_ALIAS'],
  ['UPDATE_URL', 'UPDATE_CERTIFICATE'],
  ['UPDATE_CERTIFICATE', 'UPDATE_URL'],
];

type Settings = Record<string, string | undefined>;

export function settingFaults(given: Settings, root: string): string[] {
  const known = new Set([
    ...namesIn(readFileSync(join(root, '.env.example'), 'utf8')),
    ...Object.keys(versionSettings),
    // Expo's own server tells the app by it where it stands.
    'EXPO_PUBLIC_PROJECT_ROOT',
  ]);
  const isSet = (name: string) => !!given[name];
  return [
    ...Object.keys(given)
      .filter(name => name.startsWith('EXPO_PUBLIC_') && !known.has(name))
      .map(name => `${name} is no setting`),
    ...Object.entries(RULES)
      .filter(([name, [holds]]) => isSet(name) && !holds(given[name]!, root))
      .map(([name, [, wanted]]) => `${name} is "${given[name]}" and has to be ${wanted}`),
    ...TOGETHER.flatMap(([name, ...others]) =>
      isSet(name!) ? others.filter(other => !isSet(other)).map(other => `${name} needs ${other}`) : [],
    ),
  ];
}

/** A build with wrong settings would only fail in somebody's hand. */
export function checkSettings(root: string, needed: string[] = []): void {
  const faults = [
    ...settingFaults(process.env, root),
    ...needed.filter(name => !process.env[name]).map(name => `${name} is missing`),
  ];
  if (faults.length) throw new Error(`Settings (see .env.example):\n  ${faults.join('\n  ')}`);
}

/**
 * Reads and checks the settings for a build that people work with, and throws if they are wrong. Builds for tests and
 * `npm start` call Expo directly, which reads .env by itself.
 */
export function readSettings(root: string, needed: string[]): Record<string, string> {
  const file = join(root, '.env');
  if (existsSync(file) && !process.env.EXPO_NO_DOTENV) process.loadEnvFile(file);
  checkSettings(root, needed);
  if (process.env.EXPO_PUBLIC_TEST_TOOLS)
    throw new Error('EXPO_PUBLIC_TEST_TOOLS has no place in a release: its payment device takes no money.');
  // Expo would add what .env.local and .env.production say, which nobody has checked.
  process.env.EXPO_NO_DOTENV = '1';
  return process.env as Record<string, string>;
}
