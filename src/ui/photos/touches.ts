import type { GestureResponderEvent } from 'react-native';

/** Where one finger is in the window or, with two, the middle between them. In pixels. */
export interface Touch {
  x: number;
  y: number;
  /** Distance between two fingers; 0 for one. */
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

/** Returns whether more than one finger touches the screen. */
export const isPinch = (event: GestureResponderEvent): boolean =>
  (event.nativeEvent.touches?.length ?? 0) > 1;

/**
 * Returns a style that leaves the browser only these gestures. Otherwise two fingers would enlarge the whole page with
 * its buttons.
 */
export const limitBrowserGestures = (allowed: 'none' | 'pan-x' | 'pan-x pan-y'): object =>
  ({ touchAction: allowed }) as object;
