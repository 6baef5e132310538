import type { Cell } from '@/core/cell';

/** One step at a time, however often somebody taps meanwhile. Undefined: another one isn't over yet. */
export async function alone<T>(isBusy: Cell<boolean>, step: () => Promise<T>): Promise<T | undefined> {
  if (isBusy.get()) return undefined;
  isBusy.set(true);
  try {
    return await step();
  } finally {
    isBusy.set(false);
  }
}
