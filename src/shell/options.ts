import { useSyncExternalStore } from 'react';
import { data, type OptionName, options } from '@/core/data';
import { readStored } from '@/core/json';
import { storage } from '@/platform/storage';

const keyOf = (name: OptionName) => `@erp:${name}`;
const listeners = new Set<() => void>();
const tell = () => {
  for (const listener of listeners) listener();
};

/** The user's switches, as this device keeps them. */
export async function loadOptions(): Promise<void> {
  const names = Object.keys(options) as OptionName[];
  await Promise.all(
    names.map(async name => {
      data[name] = readStored<unknown>(await storage.get(keyOf(name))) === true;
    }),
  );
  tell();
}

export function toggleOption(name: OptionName): void {
  data[name] = !data[name];
  tell();
  storage.set(keyOf(name), String(data[name])).catch(() => {});
}

const subscribe = (listener: () => void) => {
  listeners.add(listener);
  return () => void listeners.delete(listener);
};

export const useOption = (name: OptionName): boolean =>
  useSyncExternalStore(
    subscribe,
    () => data[name],
    () => data[name],
  );
