import { useSyncExternalStore } from 'react';

/** One value that many can watch: whoever shows it redraws when it changes, and nobody else. All shared state is held so. */
export class Observable<T> {
  private readonly watchers = new Set<() => void>();

  constructor(private value: T) {}

  get = (): T => this.value;

  set(value: T): void {
    if (Object.is(value, this.value)) return;
    this.value = value;
    for (const watcher of [...this.watchers]) watcher();
  }

  /** Some parts of a record; the others stay. */
  change(changes: Partial<T>): void {
    this.set({ ...this.value, ...changes });
  }

  watch = (watcher: () => void): (() => void) => {
    this.watchers.add(watcher);
    return () => void this.watchers.delete(watcher);
  };

  /** Waits until the value is as wanted. */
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

/** The value, or what `read` takes from it: that must be the same object for as long as nothing changed. */
export function useObservable<T>(cell: Observable<T>): T;
export function useObservable<T, S>(cell: Observable<T>, select: (value: T) => S): S;
export function useObservable<T>(
  cell: Observable<T>,
  select: (value: T) => unknown = value => value,
): unknown {
  const now = () => select(cell.get());
  return useSyncExternalStore(cell.watch, now, now);
}
