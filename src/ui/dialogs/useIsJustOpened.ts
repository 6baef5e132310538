import { useEffect, useState } from 'react';

const JUST_OPENED_MS = 300;

/**
 * Returns true for 300 ms after `front` has changed, not when the component first appears. The caller ignores taps
 * then, because the second half of a double tap was meant for what was there before.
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
