import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { output, root } from '../tools.mjs';

/** A package whose native code becomes part of the apps. Our own (modules/) have no version. */
export interface LinkedPackage {
  name: string;
  version: string;
  path: string;
  duplicates: { version: string; path: string }[];
}

/** Returns all packages with native code. */
export async function findLinkedPackages(): Promise<LinkedPackage[]> {
  const { stdout } = await output('expo-modules-autolinking', ['verify', '--json']);
  const { dependencies, duplicates, searchPaths } = JSON.parse(stdout);
  return [...dependencies, ...duplicates, ...searchPaths];
}

const major = (version: string) => /\d+/.exec(version)?.[0];

/**
 * Returns packages that are installed twice, or in another major version than this Expo SDK needs. npm installs the
 * newest version of a package that only another one depends on, and the SDK may not compile with it.
 */
export function findVersionFaults(linked: LinkedPackage[]): string[] {
  const fitting = JSON.parse(readFileSync(join(root, 'node_modules/expo/bundledNativeModules.json'), 'utf8'));
  return linked.flatMap(({ name, version, duplicates }) => [
    ...duplicates.map(other => `${name} is there twice: ${version} and ${other.version} (${other.path})`),
    ...(fitting[name] && major(fitting[name]) !== major(version)
      ? [`${name} ${version} doesn't belong to this SDK: name it in the dependencies as ${fitting[name]}`]
      : []),
  ]);
}
