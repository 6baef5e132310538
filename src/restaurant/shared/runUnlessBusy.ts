import type { Observable } from '@/core/observable';

/**
 * Runs a step unless the one before it is still running: then a second tap does nothing, and undefined is answered.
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

/** The same, but the second step follows the first: whoever has chosen it with care believes that it was taken. */
export async function runInTurn<T>(isBusy: Observable<boolean>, task: () => Promise<T>): Promise<T> {
  while (isBusy.get()) await isBusy.until(busy => !busy);
  return (await runUnlessBusy(isBusy, task)) as T;
}
