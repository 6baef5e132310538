import type { GestureResponderEvent } from 'react-native';

export interface Touch {
  /** Between the fingers, in the window. */
  x: number;
  y: number;
  /** How far two fingers are apart; 0 for one. */
  spread: number;
}

export function touchIn({ nativeEvent }: GestureResponderEvent): Touch {
  const [a = nativeEvent, b] = nativeEvent.touches ?? [];
  if (!b) return { x: a.pageX, y: a.pageY, spread: 0 };
  return {
    x: (a.pageX + b.pageX) / 2,
    y: (a.pageY + b.pageY) / 2,
    spread: Math.max(1, Math.hypot(a.pageX - b.pageX, a.pageY - b.pageY)),
  };
}

export const isPinch = (event: GestureResponderEvent): boolean =>
  (event.nativeEvent.touches?.length ?? 0) > 1;

/** A browser would otherwise enlarge the whole page, with its buttons, under two fingers. */
export const limitBrowserGestures = (allowed: 'none' | 'pan-x' | 'pan-x pan-y') =>
  ({ touchAction: allowed }) as object;
