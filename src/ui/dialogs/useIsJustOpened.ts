import { useEffect, useState } from 'react';

const JUST_OPENED_MS = 300;

/**
 * Whatever has just come to the front, or under the finger, takes no tap in its first moments: the second half of a
 * double tap was meant for what stood there before.
 */
export function useIsJustOpened(front: unknown): boolean {
  const [shownBefore, setShownBefore] = useState(front);
  const isJustOpened = shownBefore !== front;
  useEffect(() => {
    if (!isJustOpened) return;
    const timer = setTimeout(() => setShownBefore(front), JUST_OPENED_MS);
    return () => clearTimeout(timer);
  }, [front, isJustOpened]);
  return isJustOpened;
}
