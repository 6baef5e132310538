import { type ConfigPlugin, withAppBuildGradle } from 'expo/config-plugins';

const DEBUG = 'signingConfig signingConfigs.debug';
/** Read while it builds: no password stands in a generated file. Gradle itself stops where the keystore isn't there. */
const CONFIG = `
        release {
            def setting = { name -> System.getenv(name) ?: null }
            storeFile rootDir.parentFile.toPath().resolve(setting('ANDROID_KEYSTORE') ?: 'ANDROID_KEYSTORE isn\\'t set').toFile()
            storePassword setting('ANDROID_KEYSTORE_PASSWORD')
            keyAlias setting('ANDROID_KEY_ALIAS')
            keyPassword setting('ANDROID_KEY_PASSWORD') ?: setting('ANDROID_KEYSTORE_PASSWORD')
        }`;

/** A generated project signs its releases with the key for trying out, which everybody has: anybody could make an "update". */
export const withReleaseSigning: ConfigPlugin = config =>
  withAppBuildGradle(config, mod => {
    const { contents } = mod.modResults;
    const at = contents.lastIndexOf(DEBUG);
    if (!contents.includes('signingConfigs {') || at < contents.indexOf('release {'))
      throw new Error('The Android project has changed: its releases would be signed with the wrong key.');
    mod.modResults.contents = (
      contents.slice(0, at) +
      DEBUG.replace('debug', 'release') +
      contents.slice(at + DEBUG.length)
    ).replace('signingConfigs {', `signingConfigs {${CONFIG}`);
    return mod;
  });
