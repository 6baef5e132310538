/** Checks the Android and iPhone projects that Expo generates: permissions, texts, keys and settings. */
import {
  cpSync,
  existsSync,
  globSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { AndroidConfig } from 'expo/config-plugins';
import { env, output, root } from '../tools.mjs';
import type { LinkedPackage } from './packages.ts';

const { getMainActivityOrThrow, getMainApplicationOrThrow, readAndroidManifestAsync } =
  AndroidConfig.Manifest;

/** All permissions of the Android app, also those that packages add. */
const PERMISSIONS = `
  INTERNET ACCESS_NETWORK_STATE ACCESS_WIFI_STATE CHANGE_NETWORK_STATE
  BLUETOOTH BLUETOOTH_ADMIN BLUETOOTH_CONNECT BLUETOOTH_SCAN
  ACCESS_COARSE_LOCATION ACCESS_FINE_LOCATION CAMERA MODIFY_AUDIO_SETTINGS
  POST_NOTIFICATIONS RECEIVE_BOOT_COMPLETED VIBRATE
  READ_EXTERNAL_STORAGE WRITE_EXTERNAL_STORAGE`;

/** Hardware that has to be declared as optional: otherwise Google Play hides the app from devices without it. */
const OPTIONAL = 'bluetooth camera camera.autofocus location location.gps location.network';

/**
 * Permissions for which the iPhone app has a text. Without it the iPhone ends the app; one too many, and Apple may
 * refuse it.
 */
const QUESTIONS = 'Camera LocalNetwork LocationWhenInUse PhotoLibrary PhotoLibraryAdd';

/**
 * Changes that the app has to declare as handled: for any other Android recreates its window, and typed text is lost.
 */
const CHANGES = {
  'a keyboard or scanner connects': 'keyboard keyboardHidden navigation',
  'text gets larger or bolder': 'fontScale fontWeightAdjustment',
  'the phone is turned or folded, or shows all larger':
    'orientation screenLayout screenSize smallestScreenSize density',
  'the language changes': 'locale layoutDirection',
  'night mode begins': 'uiMode',
};

/** Every setting that changes the generated projects, so that all of their parts are generated and checked. */
const SETTINGS = {
  SERVER_AUTHORITY: 'some.pem',
  EXPO_PUBLIC_SERVICE_DOMAIN: 'erp.example.com',
  EXPO_PUBLIC_MAPS_KEY: 'a-key-for-maps',
  PUSH_ANDROID: 'services.json',
  PUSH_IOS: 'production',
  IOS_TEAM: 'ABCDE12345',
  UPDATE_URL: 'https://app.example.com/updates',
  UPDATE_CERTIFICATE: 'some.pem',
};

const words = (text: string) => new Set(text.trim().split(/\s+/));
/** Returns the fault unless the condition holds. */
const faultUnless = (holds: boolean, fault: string): string[] => (holds ? [] : [fault]);

function differences(what: string, found: Set<string>, wanted: Set<string>): string[] {
  return [
    ...[...wanted.difference(found)].map(one => `${what}: ${one} is missing`),
    ...[...found.difference(wanted)].map(one => `${what}: nothing needs ${one}`),
  ];
}

type Entry = Record<string, string>;

/**
 * Reads the Android manifests of the app and its packages. Returns a function that gives all their entries of a kind.
 */
async function readManifestEntries(app: string, linked: LinkedPackage[]) {
  const packages = linked.map(({ path }) => join(path, 'android/src/main/AndroidManifest.xml'));
  const manifests = await Promise.all([app, ...packages.filter(existsSync)].map(readAndroidManifestAsync));
  return (kind: 'uses-permission' | 'uses-feature') =>
    manifests.flatMap(({ manifest }) => manifest[kind] ?? []).map(({ $ }) => $ as Entry);
}

/** Returns the names of the entries whose attribute has this value. Without `mark`, of all. */
const namesWhere = (entries: Entry[], mark = '', value?: string) =>
  new Set(
    entries
      .filter(one => one[mark] === value)
      .map(one => one['android:name']!.replace(/^android\.(permission|hardware)\./, '')),
  );

async function findAndroidFaults(project: string, linked: LinkedPackage[]): Promise<string[]> {
  const path = join(project, 'app/src/main/AndroidManifest.xml');
  const manifest = await readAndroidManifestAsync(path);
  const handled = words(
    (getMainActivityOrThrow(manifest).$['android:configChanges'] ?? '').replaceAll('|', ' '),
  );
  const resource = (name: string) => readFileSync(join(project, 'app/src/main/res', name), 'utf8');
  const strings = resource('values/strings.xml');
  const network = getMainApplicationOrThrow(manifest).$['android:networkSecurityConfig'];
  const trust = resource(`${network?.slice(1)}.xml`);
  const gradle = readFileSync(join(project, 'app/build.gradle'), 'utf8');
  const entries = await readManifestEntries(path, linked);
  const asked = entries('uses-permission');
  const permissions = namesWhere(asked).difference(namesWhere(asked, 'tools:node', 'remove'));
  const optional = namesWhere(entries('uses-feature'), 'android:required', 'false');
  const whole = readFileSync(path, 'utf8');
  return [
    ...differences('Android permissions', permissions, words(PERMISSIONS)),
    ...[...words(OPTIONAL).difference(optional)].map(
      one => `Google Play hides the app from devices without ${one}`,
    ),
    ...faultUnless(whole.includes(SETTINGS.EXPO_PUBLIC_MAPS_KEY), 'Android draws no map: its key is missing'),
    ...faultUnless(whole.includes(SETTINGS.UPDATE_URL), 'Android looks for no updates'),
    ...faultUnless(gradle.includes('com.google.gms.google-services'), 'Android gets no messages'),
    ...Object.entries(CHANGES).flatMap(([when, changes]) =>
      [...words(changes).difference(handled)].map(
        change => `Android recreates the window when ${when}: configChanges lacks ${change}`,
      ),
    ),
    ...faultUnless(
      getMainApplicationOrThrow(manifest).$['android:usesCleartextTraffic'] === 'true',
      "Android refuses to talk to a company's own server: usesCleartextTraffic is missing",
    ),
    ...faultUnless(
      getMainApplicationOrThrow(manifest).$['android:allowBackup'] === 'false',
      'Android copies what the app stores into a backup',
    ),
    ...faultUnless(
      /<base-config cleartextTrafficPermitted="true" \/>.*>erp\.example\.com<.*@raw\/server_authority/s.test(
        trust,
      ),
      "Android doesn't trust a company's own certificate authority for its domain alone",
    ),
    ...faultUnless(
      (gradle.match(/signingConfig signingConfigs\.\w+/g) ?? [])
        .join()
        .endsWith('debug,signingConfig signingConfigs.release'),
      'Android releases are signed with the key that everybody has',
    ),
    ...faultUnless(
      /user_interface_style"[^>]*>light</.test(strings),
      'On a dark Android phone the date picker is dark',
    ),
  ];
}

function findIosFaults(project: string): string[] {
  const [path] = globSync('*/Info.plist', { cwd: project });
  const info = readFileSync(join(project, path!), 'utf8');
  const [rights] = globSync('*/*.entitlements', { cwd: project });
  const [updates] = globSync('*/Supporting/Expo.plist', { cwd: project });
  const questions = new Set([...info.matchAll(/<key>NS(\w+)UsageDescription</g)].map(([, name]) => name!));
  return [
    ...faultUnless(
      /aps-environment<\/key>\s*<string>production</.test(readFileSync(join(project, rights!), 'utf8')),
      'An iPhone gets no messages',
    ),
    ...faultUnless(
      readFileSync(join(project, updates!), 'utf8').includes(SETTINGS.UPDATE_URL),
      'An iPhone looks for no updates',
    ),
    ...differences('What the iPhone asks', questions, words(QUESTIONS)),
    ...[...info.matchAll(/<string>(Allow .*)</g)].map(([, text]) => `The iPhone asks in English: ${text}`),
    ...faultUnless(
      /UIUserInterfaceStyle<\/key>\s*<string>Light</.test(info),
      'On a dark iPhone the date picker is dark',
    ),
  ];
}

/** Generates both projects in a temporary folder and returns what is wrong with them. */
export async function findProjectFaults(linked: LinkedPackage[]): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'phone-'));
  try {
    for (const name of [
      'app.json',
      'app.config.ts',
      'package.json',
      '.env.example',
      'assets',
      'config',
      'modules',
    ])
      cpSync(join(root, name), join(folder, name), { recursive: true });
    symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'), 'junction');
    writeFileSync(join(folder, 'some.pem'), '-----BEGIN CERTIFICATE-----');
    writeFileSync(join(folder, 'services.json'), '{}');
    const options = { cwd: folder, env: { ...env, ...SETTINGS, CI: '1', EXPO_OFFLINE: '1' } };
    await output('expo', ['prebuild', '--no-install'], options);
    return [
      ...(await findAndroidFaults(join(folder, 'android'), linked)),
      // Expo generates no iPhone project on Windows.
      ...(process.platform === 'win32' ? [] : findIosFaults(join(folder, 'ios'))),
    ];
  } catch (error) {
    return [`The phone projects can't be made: ${error}`];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
