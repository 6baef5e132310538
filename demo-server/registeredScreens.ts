/** The client's screens for tests: jest can't follow `import()`, so what the tables of contents say is done by hand. */
import { globSync, readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';

const screenEntry = /(\w+): \(\) =>\s*import\('(.+?)'\)\.then\(\w+ => \w+\.([\w.]+)\)/g;

/** Registered name to a function that loads what stands behind it. */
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
