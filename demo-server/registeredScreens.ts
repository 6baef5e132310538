/** Finds all screens of the app, for tests. */
import { globSync, readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

const screenEntry = /(\w+): \(\) =>\s*import\('(.+?)'\)\.then\(\w+ => \w+\.([\w.]+)\)/g;

/**
 * Returns all screens of the app by name, each with a function that loads it. `load` is the test's `require`. Reads the
 * files `screens.ts`, because jest can't follow their `import()`.
 */
export const registeredScreens = (
  load: (file: string) => any,
  folder = process.cwd(),
): Map<string, () => any> =>
  new Map(
    globSync(join(folder, 'src/**/screens.ts')).flatMap(file =>
      [...readFileSync(file, 'utf8').matchAll(screenEntry)].map(
        ([, name, path, exported]): [string, () => any] => [
          name!,
          () =>
            exported!.split('.').reduce((value, part) => value?.[part], load(resolve(dirname(file), path!))),
        ],
      ),
    ),
  );
