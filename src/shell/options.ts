import { data, type OptionName, options } from '@/core/data';
import { parseStored } from '@/core/json';
import { Observable, useObservable } from '@/core/observable';
import { storage } from '@/platform/storage';

const keyOf = (name: OptionName) => `@erp:${name}`;
/** Raised with every change: the values stand in `data`, for all who only read them. */
const changes = new Observable(0);
const tell = () => changes.set(changes.get() + 1);

/** The user's switches, as this device keeps them. */
export async function loadOptions(): Promise<void> {
  const names = Object.keys(options) as OptionName[];
  await Promise.all(
    names.map(async name => {
      data[name] = parseStored<unknown>(await storage.get(keyOf(name))) === true;
    }),
  );
  tell();
}

export function toggleOption(name: OptionName): void {
  data[name] = !data[name];
  tell();
  storage.set(keyOf(name), String(data[name])).catch(() => {});
}

export const useOption = (name: OptionName): boolean => useObservable(changes, () => data[name]);
