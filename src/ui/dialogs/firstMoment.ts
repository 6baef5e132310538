import { useEffect, useState } from 'react';

const FIRST_MOMENT_MS = 300;

/**
 * Whatever has just come to the front, or under the finger, takes no tap in its first moments: the second half of a
 * double tap was meant for what stood there before.
 */
export function useFirstMoment(front: unknown): boolean {
  const [known, setKnown] = useState(front);
  const isFirstMoment = known !== front;
  useEffect(() => {
    if (!isFirstMoment) return;
    const timer = setTimeout(() => setKnown(front), FIRST_MOMENT_MS);
    return () => clearTimeout(timer);
  }, [front, isFirstMoment]);
  return isFirstMoment;
}
