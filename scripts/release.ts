// `npm run release` builds the Android app into build/release; `npm run release ios`, on a Mac, the iPhone app.
import { cpSync, globSync, mkdirSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { readSettings } from '../config/settings.ts';
import { version } from '../config/version.ts';
import { root, run } from './tools.mjs';

const system = process.argv[2] ?? 'android';
const env = readSettings(root, [system === 'ios' ? 'IOS_TEAM' : 'ANDROID_KEYSTORE']);
const project = join(root, system);
const folder = join(root, 'build', 'release');
mkdirSync(folder, { recursive: true });

/** Runs a command, and ends this program if it fails. */
async function runOrExit(command: string, ...args: string[]): Promise<void> {
  // `run` gives the exit code, so anything but 0 ends the program here. `expo` and `node` work
  // from the project's root; `xcodebuild` and `gradlew` need the native folder, as `./gradlew` and
  // the workspace's name are relative to it.
  if (await run(command, args, { cwd: ['expo', 'node'].includes(command) ? root : project, env }))
    process.exit(1);
}

if (system === 'ios') {
  // `--clean` deletes the native folder and generates it anew, so whatever is looked up or written
  // in there has to come after this.
  await runOrExit('expo', 'prebuild', '--clean', '--platform', 'ios');
  const [workspace] = globSync('*.xcworkspace', { cwd: project });
  const archive = join(folder, `nuv-mobile-${version}.xcarchive`);
  // The scheme has the workspace's name: `Shop.xcworkspace` gives `Shop`.
  const scheme = basename(workspace!, '.xcworkspace');
  const made = ['-workspace', workspace!, '-scheme', scheme, '-configuration', 'Release'];
  await runOrExit('xcodebuild', ...made, '-archivePath', archive, '-allowProvisioningUpdates', 'archive');
  const options = join(project, 'export.plist');
  // `||` and not `??`, so that an empty setting also gets the default.
  const method = env.IOS_DISTRIBUTION || 'app-store-connect';
  writeFileSync(
    options,
    `<plist version="1.0"><dict><key>method</key><string>${method}</string></dict></plist>`,
  );
  const exported = ['-archivePath', archive, '-exportPath', folder, '-exportOptionsPlist', options];
  await runOrExit('xcodebuild', '-exportArchive', ...exported, '-allowProvisioningUpdates');
} else {
  await runOrExit('expo', 'prebuild', '--clean', '--platform', 'android', '--no-install');
  // An .apk for phones and an .aab for Google Play.
  await runOrExit(
    process.platform === 'win32' ? 'gradlew.bat' : './gradlew',
    'assembleRelease',
    'bundleRelease',
  );
  // Both extensions have four characters with their dot, so `slice(-4)` turns
  // `app/build/outputs/…/app-release.aab` into `.aab`.
  for (const file of globSync('app/build/outputs/**/app-release.{apk,aab}', { cwd: project }))
    cpSync(join(project, file), join(folder, `nuv-mobile-${version}${file.slice(-4)}`));
}
// Reached only if the build succeeded, since `runOrExit` doesn't return after a failure.
await runOrExit('node', 'scripts/licenses.ts', folder);
console.log(`build/release holds ${version}`);
