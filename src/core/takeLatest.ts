import { useState } from 'react';

type TakeLatest = <T>(answer: Promise<T>, take: (value: T) => void) => Promise<void>;

/**
 * Returns a function that waits for an answer and passes it to `take`, unless the function was called again meanwhile:
 * an old answer never replaces a newer one. Rejects if the answer does.
 */
export function createTakeLatest(): TakeLatest {
  let last: unknown;
  return async <T>(answer: Promise<T>, take: (value: T) => void): Promise<void> => {
    last = answer;
    const value = await answer;
    if (last === answer) take(value);
  };
}

/** Returns one such function for the lifetime of a component. See `createTakeLatest`. */
export const useTakeLatest = (): TakeLatest => useState(createTakeLatest)[0];
