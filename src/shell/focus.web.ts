import { useEffect } from 'react';
import { navigation, useFrontScreen } from '@/core/navigation';
import { isShown } from '@/ui/fields/shown';

const hasMouse = () => matchMedia('(hover: hover) and (pointer: fine)').matches;
const WRITES =
  'input:not([type=file]):not([readonly]):not([disabled]), textarea:not([readonly]):not([disabled])';
/** What a screen shows may take a while to come. */
const PATIENCE_MS = 4000;
/** The server may still fill the field that was empty. */
const FILLED_MS = 20_000;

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
 * The search of a list, the first field of a form that waits for something, the menu's first entry, or the way into the
 * company that is offered. Whoever opens a record to read it isn't taken away from its beginning.
 */
const firstPlace = () =>
  [
    ...document.querySelectorAll<HTMLInputElement>(
      `:is(main, [role=main]) :is(${WRITES}, [data-testid=main-menu] button, [data-testid=connect])`,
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
    /** Where the focus was put because something was to be typed there. */
    let empty: HTMLInputElement | undefined;
    const look = () => {
      const waited = Date.now() - begun;
      if (empty && document.activeElement === empty && waited < FILLED_MS) {
        if (!empty.value) return;
        // A number has come meanwhile: the next key or code would take its place.
        empty.blur();
        places.delete(front);
      } else if (!isFree() || waited > PATIENCE_MS) return stop();
      const place = places.get(front);
      if (isSeen(place)) return place.focus();
      empty = firstPlace();
      empty?.focus();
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
