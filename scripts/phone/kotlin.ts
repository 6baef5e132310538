/** Compiles the project's Kotlin code (modules/) without Android: what it uses of Android is declared in stubs/. */
import { globSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { output, root } from '../tools.mjs';

const expo = 'node_modules/expo-modules-core/android/src';
const react = 'node_modules/react-native/ReactAndroid/src/main/java/com/facebook/react';
/** Libraries that our Kotlin code uses and that npm brings as source. */
const LIBRARIES = [
  `${expo}/main/java`,
  `${expo}/withoutCompose`,
  `${react}/bridge`,
  `${react}/common/JavascriptException.kt`,
  `${react}/modules/network`,
];
/** Declarations of what is used of Android and OkHttp, one file for each package. */
const STUBS = 'scripts/phone/stubs';
/** Contains an error: if the compiler doesn't report it, it has checked nothing. */
const PROOF = `${STUBS}/proof.kt`;

const classPath = globSync(
  'node_modules/kotlin-compiler/lib/{annotations-13.0,kotlin-{compiler,reflect,script-runtime,stdlib},kotlinx-coroutines-core-jvm}.jar',
  { cwd: root },
)
  .map(jar => join(root, jar))
  .join(delimiter);

/**
 * Returns the errors at which an Android build would fail in modules/. [] if there are none, or Java is missing: then
 * it prints that. Errors in the libraries are left out: they use much more of Android than the stubs have.
 */
export async function findKotlinFaults(): Promise<string[]> {
  const java = (...args: string[]) => output('java', args, { shell: false });
  try {
    await java('-version');
  } catch {
    console.log('Not checked: the Kotlin code in modules/. Its compiler needs Java, which is missing here.');
    return [];
  }
  const said: string = await java(
    ...[
      '-Xmx1500m',
      '-XX:TieredStopAtLevel=1',
      '-cp',
      classPath,
      'org.jetbrains.kotlin.cli.jvm.K2JVMCompiler',
    ],
    ...['-nowarn', '-no-stdlib', '-no-reflect', '-cp', classPath],
    ...LIBRARIES,
    ...globSync([`${STUBS}/*.{java,kt}`, 'modules/*/android/src/**/*.{java,kt}'], { cwd: root }),
  ).then(
    () => '',
    error => String(error.stderr || error).replaceAll('\\', '/'),
  );
  const faults = said.split('\n').filter(line => /^(modules|scripts)\/.*: error: /.test(line));
  const ours = faults.filter(line => !line.startsWith(PROOF));
  if (ours.length === faults.length) return [`The Kotlin compiler failed: ${said.slice(0, 2000)}`];
  if (ours.length) ours.push(`(What Android or OkHttp does have may only be missing in ${STUBS}.)`);
  return ours;
}
