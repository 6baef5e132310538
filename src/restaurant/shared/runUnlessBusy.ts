import type { Observable } from '@/core/observable';

/**
 * Runs a task and returns its result. If another one with the same `isBusy` is running, returns undefined at once, and
 * the task is never run: a second tap has no effect. An error of the task is thrown on.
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
