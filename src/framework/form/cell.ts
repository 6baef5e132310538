import { useSyncExternalStore } from 'react';
import type { Form, LiveForm } from './types';

/** One value that many can watch: whoever shows it redraws when it changes, and nobody else. */
export class Cell<T> {
  private readonly watchers = new Set<() => void>();

  constructor(private value: T) {}

  get = (): T => this.value;

  set(value: T): void {
    if (Object.is(value, this.value)) return;
    this.value = value;
    for (const watcher of [...this.watchers]) watcher();
  }

  watch = (watcher: () => void): (() => void) => {
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  };
}

export const useCell = <T>(cell: Cell<T>): T => useSyncExternalStore(cell.watch, cell.get, cell.get);

/** What an own part reads of its form, read again after every change. */
export function useForm<T>(form: LiveForm, read: (form: Form) => T): T {
  'use no memo'; // The form is the same object before and after a change.
  useCell(form.revision);
  return read(form);
}
