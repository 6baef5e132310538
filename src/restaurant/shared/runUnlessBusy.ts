import type { Observable } from '@/core/observable';

/**
 * Runs a task and returns its result. While another one with the same `isBusy` is running it does nothing and returns
 * undefined, so that a second tap has no effect.
 */
export async function runUnlessBusy<T>(
  isBusy: Observable<boolean>,
  task: () => Promise<T>,
): Promise<T | undefined> {
  if (isBusy.get()) return undefined;
  isBusy.set(true);
  try {
    return await task();
  } finally {
    isBusy.set(false);
  }
}

/** Runs a task after those with the same `isBusy` that are still running, and returns its result. */
export async function runInTurn<T>(isBusy: Observable<boolean>, task: () => Promise<T>): Promise<T> {
  while (isBusy.get()) await isBusy.until(busy => !busy);
  return (await runUnlessBusy(isBusy, task)) as T;
}
