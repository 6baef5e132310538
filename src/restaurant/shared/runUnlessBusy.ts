import type { Observable } from '@/core/observable';

/**
 * Runs a step unless the one before it is still running: then a second tap does nothing, and undefined is answered.
 */
export async function alone<T>(isBusy: Observable<boolean>, step: () => Promise<T>): Promise<T | undefined> {
  if (isBusy.get()) return undefined;
  isBusy.set(true);
  try {
    return await step();
  } finally {
    isBusy.set(false);
  }
}

/** The same, but the second step follows the first: whoever has chosen it with care believes that it was taken. */
export async function inTurn<T>(isBusy: Observable<boolean>, step: () => Promise<T>): Promise<T> {
  while (isBusy.get()) await isBusy.until(busy => !busy);
  return (await alone(isBusy, step)) as T;
}
