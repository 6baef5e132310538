import { useEffect } from 'react';
import { navigation, useFrontScreen } from '@/core/navigation';
import { isShown } from '@/ui/fields/shown';

const hasMouse = () => matchMedia('(hover: hover) and (pointer: fine)').matches;
const WRITES =
  'input:not([type=file]):not([readonly]):not([disabled]), textarea:not([readonly]):not([disabled])';
/** What a screen shows may take a while to come. */
const PATIENCE_MS = 4000;

/** Where the user was on each open screen. */
const places = new Map<string, HTMLElement>();

const isFree = () => !document.activeElement || document.activeElement === document.body;
const isSeen = (element: HTMLElement | undefined): element is HTMLElement =>
  Boolean(element && isShown(element));

/** Not scrolled away, and nothing lies over it. */
function isInSight(element: HTMLElement): boolean {
  const { left, top, width, height } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}

/**
 * The search of a list, the first field of a form that waits for something, or the menu's first entry. Whoever opens a
 * record to read it isn't taken away from its beginning.
 */
const firstPlace = () =>
  [
    ...document.querySelectorAll<HTMLInputElement>(
      `:is(main, [role=main]) :is(${WRITES}, [data-testid=main-menu] button)`,
    ),
  ].find(place => !place.value && isSeen(place) && isInSight(place));

/** With mouse and keyboard one goes on at once, where one was or where something is to be typed. */
export function useFocusPlace(): void {
  const front = useFrontScreen();
  useEffect(() => {
    if (!front || !hasMouse()) return;
    for (const id of places.keys()) if (!navigation.isOpen(id)) places.delete(id);
    const begun = Date.now();
    const remember = ({ target }: FocusEvent) => {
      const inScreen = target instanceof HTMLElement && target.closest('main, [role=main]');
      if (inScreen) places.set(front, target);
    };
    const look = () => {
      const place = places.get(front);
      const next = isSeen(place) ? place : firstPlace();
      if (!isFree() || Date.now() - begun > PATIENCE_MS) stop();
      else if (next) next.focus();
    };
    const timer = setInterval(look, 100);
    const stop = () => clearInterval(timer);
    // Whoever has begun to do something isn't led elsewhere.
    const acts = ['pointerdown', 'keydown'] as const;
    for (const act of acts) document.addEventListener(act, stop, true);
    document.addEventListener('focusin', remember);
    return () => {
      stop();
      for (const act of acts) document.removeEventListener(act, stop, true);
      document.removeEventListener('focusin', remember);
    };
  }, [front]);
}
