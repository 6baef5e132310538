import { useState } from 'react';

/**
 * Answers come in any order, and whoever has waited for long asks again: only that of the newest question is taken. Whoever
 * waits for an older one goes on without it.
 */
export function createTakeLatest() {
  let last: unknown;
  return async <T>(answer: Promise<T>, take: (value: T) => void): Promise<void> => {
    last = answer;
    const value = await answer;
    if (last === answer) take(value);
  };
}

export const useTakeLatest = () => useState(createTakeLatest)[0];
