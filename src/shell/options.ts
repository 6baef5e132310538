import { data, type OptionName, options } from '@/core/data';
import { parseStored } from '@/core/json';
import { Observable, useObservable } from '@/core/observable';
import { storage } from '@/platform/storage';

/** Returns the name under which the device stores a setting. */
const storageNameOf = (name: OptionName) => `@erp:${name}`;
/** Grows with every change of a setting. The values themselves are in `data`. */
const changes = new Observable(0);
/** Draws the components again that read settings with `useOption`. */
const redrawOptions = () => changes.set(changes.get() + 1);

/** Reads the user's settings from the device into `data`. Those that he never changed are false. */
export async function loadOptions(): Promise<void> {
  const names = Object.keys(options) as OptionName[];
  await Promise.all(
    names.map(async name => {
      data[name] = parseStored<unknown>(await storage.get(storageNameOf(name))) === true;
    }),
  );
  redrawOptions();
}

/** Changes a setting to its opposite and stores it on the device. */
export function toggleOption(name: OptionName): void {
  data[name] = !data[name];
  redrawOptions();
  storage.set(storageNameOf(name), String(data[name])).catch(() => {});
}

/** Returns a setting and draws the component again when it changes. */
export const useOption = (name: OptionName): boolean => useObservable(changes, () => data[name]);
