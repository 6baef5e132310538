import { useEffect, useState } from 'react';

const SETTLING_MS = 300;

/**
 * Whatever has just come to the front, or under the finger, takes no tap in its first moments: the second half of a
 * double tap was meant for what stood there before.
 */
export function useSettling(front: unknown): boolean {
  const [settled, setSettled] = useState(front);
  const isSettling = settled !== front;
  useEffect(() => {
    if (!isSettling) return;
    const timer = setTimeout(() => setSettled(front), SETTLING_MS);
    return () => clearTimeout(timer);
  }, [front, isSettling]);
  return isSettling;
}
