import { useSyncExternalStore } from 'react';

/** Holds one shared value. Components that read it with `useObservable` are drawn again when it changes. */
export class Observable<T> {
  private readonly watchers = new Set<() => void>();

  constructor(private value: T) {}

  /** Returns the present value. */
  get = (): T => this.value;

  /** Replaces the value and calls all listeners. Does nothing if it is the same value. */
  set(value: T): void {
    if (Object.is(value, this.value)) return;
    this.value = value;
    for (const watcher of [...this.watchers]) watcher();
  }

  /** Replaces some fields of the value and keeps the others. */
  change(changes: Partial<T>): void {
    this.set({ ...this.value, ...changes });
  }

  /** Calls the listener after every change, not at once. Returns a function that ends this. */
  watch = (watcher: () => void): (() => void) => {
    this.watchers.add(watcher);
    return () => void this.watchers.delete(watcher);
  };

  /** Waits, without a time limit, until the value fulfils the condition. Resolves at once if it does already. */
  until(isWanted: (value: T) => boolean): Promise<void> {
    return new Promise(resolve => {
      const stop = this.watch(() => check());
      const check = () => {
        if (!isWanted(this.value)) return;
        stop();
        resolve();
      };
      check();
    });
  }
}

/**
 * Returns the value, or what `select` takes from it, and draws the component again when that changes. `select` must
 * return the same object as long as nothing has changed.
 */
export function useObservable<T>(cell: Observable<T>): T;
export function useObservable<T, S>(cell: Observable<T>, select: (value: T) => S): S;
export function useObservable<T>(
  cell: Observable<T>,
  select: (value: T) => unknown = value => value,
): unknown {
  const now = () => select(cell.get());
  return useSyncExternalStore(cell.watch, now, now);
}
