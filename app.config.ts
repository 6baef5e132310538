import type { ConfigContext, ExpoConfig } from 'expo/config';
import { type ConfigPlugin, withAndroidManifest } from 'expo/config-plugins';

/** A company's own server in its own network speaks plain HTTP; Android would refuse to talk to it. */
const withLocalServers: ConfigPlugin = config =>
  withAndroidManifest(config, mod => {
    const app = mod.modResults.manifest.application?.[0];
    if (app) app.$['android:usesCleartextTraffic'] = 'true';
    return mod;
  });

/** What app.json can't say: parts that depend on the build's settings. */
export default ({ config }: ConfigContext): ExpoConfig => {
  const key = process.env.EXPO_PUBLIC_MAPS_KEY;
  const maps: NonNullable<ExpoConfig['plugins']> = key
    ? [['react-native-maps', { androidGoogleMapsApiKey: key }]]
    : [];
  const full = { ...config, plugins: [...(config.plugins ?? []), ...maps] } as ExpoConfig;
  return withLocalServers(full);
};
