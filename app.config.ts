import type { ConfigContext, ExpoConfig } from 'expo/config';
import { AndroidConfig, type ConfigPlugin, withAndroidManifest } from 'expo/config-plugins';
import { withAuthority } from './config/authority.ts';
import { checkSettings } from './config/settings.ts';
import { withReleaseSigning } from './config/signing.ts';
import { build, runtime, version } from './config/version.ts';

const { getMainActivityOrThrow, getMainApplicationOrThrow } = AndroidConfig.Manifest;

/** A company's own server in its own network speaks plain HTTP; Android would refuse to talk to it. */
const withLocalServers: ConfigPlugin = config =>
  withAndroidManifest(config, mod => {
    getMainApplicationOrThrow(mod.modResults).$['android:usesCleartextTraffic'] = 'true';
    return mod;
  });

/** Google Play offers an app that may use these only to devices that have them: not to every hand scanner. */
const USEFUL = ['camera', 'camera.autofocus', 'location', 'location.gps', 'location.network'];

const withoutCamera: ConfigPlugin = config =>
  withAndroidManifest(config, mod => {
    const features = USEFUL.map(name => ({
      $: { 'android:name': `android.hardware.${name}`, 'android:required': 'false' as const },
    }));
    mod.modResults.manifest['uses-feature'] = features;
    return mod;
  });

/**
 * For these changes Android would end the window and make a new one, and with it what stands in an open form. The first
 * comes when a Bluetooth scanner connects, which is a keyboard.
 */
const KEPT_THROUGH = [
  'navigation',
  'fontScale',
  'fontWeightAdjustment',
  'density',
  'locale',
  'layoutDirection',
];

const withLastingWindow: ConfigPlugin = config =>
  withAndroidManifest(config, mod => {
    const activity = getMainActivityOrThrow(mod.modResults).$;
    const handled = activity['android:configChanges']?.split('|') ?? [];
    activity['android:configChanges'] = [...new Set([...handled, ...KEPT_THROUGH])].join('|');
    return mod;
  });

/** Code from the network runs only when it is signed: without a certificate there are no updates. */
function updates(url?: string, certificate?: string): ExpoConfig['updates'] {
  if (!url || !certificate) return { enabled: false };
  return {
    url,
    codeSigningCertificate: certificate,
    codeSigningMetadata: { keyid: 'main', alg: 'rsa-v1_5-sha256' },
    // The login names the channel and asks; a header can only be changed when the build has it.
    checkAutomatically: 'NEVER',
    requestHeaders: { 'expo-channel-name': 'none' },
  };
}

/** What app.json can't say: parts that depend on the build's settings. */
export default ({ config, projectRoot }: ConfigContext): ExpoConfig => {
  checkSettings(projectRoot);
  const {
    EXPO_PUBLIC_MAPS_KEY,
    EXPO_PUBLIC_SERVICE_DOMAIN,
    IOS_TEAM,
    PUSH_ANDROID,
    PUSH_IOS,
    SERVER_AUTHORITY,
    UPDATE_URL,
    UPDATE_CERTIFICATE,
  } = process.env;
  const plugins: NonNullable<ExpoConfig['plugins']> = [
    ...(config.plugins ?? []),
    [
      'expo-notifications',
      {
        icon: './assets/notification-icon.png',
        color: '#17304F',
        enableRemoteNotifications: Boolean(PUSH_IOS),
        mode: PUSH_IOS || undefined,
      },
    ],
  ];
  if (EXPO_PUBLIC_MAPS_KEY)
    plugins.push(['react-native-maps', { androidGoogleMapsApiKey: EXPO_PUBLIC_MAPS_KEY }]);
  const app = {
    ...config,
    version,
    plugins,
    android: { ...config.android, versionCode: build, googleServicesFile: PUSH_ANDROID || undefined },
    ios: { ...config.ios, buildNumber: String(build), appleTeamId: IOS_TEAM || undefined },
    runtimeVersion: runtime,
    updates: updates(UPDATE_URL, UPDATE_CERTIFICATE),
  } as ExpoConfig;
  const phone = withReleaseSigning(withoutCamera(withLastingWindow(withLocalServers(app))));
  return SERVER_AUTHORITY
    ? withAuthority(phone, { file: SERVER_AUTHORITY, domain: EXPO_PUBLIC_SERVICE_DOMAIN! })
    : phone;
};
