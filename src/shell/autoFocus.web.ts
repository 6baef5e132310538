import { useContext, useEffect, useEffectEvent } from 'react';
import { navigation, ScreenIdContext, useFrontScreenId } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';
import { hasMouse, isVisible } from '@/ui/fields/visibility';

const WRITABLE_FIELDS =
  'input:not([type=file]):not([readonly]):not([disabled]), textarea:not([readonly]):not([disabled])';
/** How long to wait for a field to appear. */
const MAX_WAIT_MS = 4000;
/** How long the server may take to fill a field that was empty when it was focused. */
const MAX_FILL_MS = 20_000;

/** The element that had the focus last on each open screen. */
const lastFocused = new Map<string, HTMLElement>();

/** Returns whether no element has the focus. */
const isNothingFocused = () => !document.activeElement || document.activeElement === document.body;
/** Returns whether there is an element and it is visible. */
const isOnScreen = (element: HTMLElement | undefined): element is HTMLElement =>
  Boolean(element && isVisible(element));

/** Returns whether the middle of an element can be clicked: not scrolled away and not covered. */
function isUncovered(element: HTMLElement): boolean {
  const { left, top, width, height } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}

/** For each screen the function that returns which field to fill first. */
const firstFieldNames = new Observable<ReadonlyMap<string | undefined, () => string>>(new Map());

/**
 * Tells `useAutoFocus` which field of this form to focus. `nameOf` returns the field's name, "" to focus none. Focuses
 * nothing itself.
 */
export function useFirstFieldName(nameOf: () => string): void {
  const id = useContext(ScreenIdContext);
  const ask = useEffectEvent(nameOf);
  useEffect(() => {
    firstFieldNames.set(new Map(firstFieldNames.get()).set(id, () => ask()));
    return () => {
      const others = new Map(firstFieldNames.get());
      others.delete(id);
      firstFieldNames.set(others);
    };
  }, [id]);
}

/** How long a closing dialog can still cover the field. */
const COVERED_MS = 1000;

/**
 * Returns the visible field with this name, or else the page around all fields, from which Tab leads to the first one.
 * Undefined while the field is covered or missing, for the first second. Focuses nothing. `waited` is in milliseconds.
 */
function findFieldOrPage(name: string, waited: number): HTMLElement | undefined {
  const seen = (id: string) =>
    [...document.querySelectorAll<HTMLElement>(`[data-testid="${id}"]`)].find(isOnScreen);
  const field = name ? seen(name) : undefined;
  if (field && isUncovered(field)) return field;
  if (name && waited < COVERED_MS) return undefined;
  const page = seen('vertical-dynamic-android');
  if (page) Object.assign(page, { tabIndex: -1 }).style.outline = 'none';
  return page;
}

/**
 * Returns the first empty field on the page that can be used, the main menu's first entry, or the button that opens the
 * company. Undefined if there is none.
 */
const findEmptyField = () =>
  [
    ...document.querySelectorAll<HTMLInputElement>(
      `:is(main, [role=main]) :is(${WRITABLE_FIELDS}, [data-testid=main-menu] button, [data-testid=connect])`,
    ),
  ].find(place => !place.value && isOnScreen(place) && isUncovered(place));

/**
 * Focuses a field when a screen comes to the front, in a browser with a mouse: the one focused last there, or else the
 * one to fill first. Gives up as soon as the user does something, or if there is none within 4 seconds.
 */
export function useAutoFocus(): void {
  const front = useFrontScreenId();
  const firstField = useObservable(firstFieldNames, all => all.get(front));
  useEffect(() => {
    if (!front || !hasMouse()) return;
    for (const id of lastFocused.keys()) if (!navigation.isOpen(id)) lastFocused.delete(id);
    const begun = performance.now();
    const remember = ({ target }: FocusEvent) => {
      const inScreen = target instanceof HTMLElement && target.closest('main, [role=main]');
      if (inScreen) lastFocused.set(front, target);
    };
    /** The empty field that this hook has focused. */
    let empty: HTMLElement | undefined;
    let name: string | undefined;
    /** Focuses the field if it is there by now. */
    const look = () => {
      const waited = performance.now() - begun;
      if (empty && document.activeElement === empty && waited < MAX_FILL_MS) {
        if (firstField ? firstField() === name : !(empty as HTMLInputElement).value) return;
        // The server has filled the field: take the focus away, or the next key would replace its value.
        empty.blur();
        lastFocused.delete(front);
      } else if (!isNothingFocused() || waited > MAX_WAIT_MS) return stop();
      const place = lastFocused.get(front);
      if (isOnScreen(place)) return place.focus();
      name = firstField?.();
      empty = name === undefined ? findEmptyField() : findFieldOrPage(name, waited);
      empty?.focus({ preventScroll: true });
    };
    const timer = setInterval(look, 100);
    const stop = () => clearInterval(timer);
    // Stop when the user does something. Ignore the key that has opened this screen.
    const onAct = ({ timeStamp }: Event) => timeStamp > begun && stop();
    const acts = ['pointerdown', 'keydown'] as const;
    for (const act of acts) document.addEventListener(act, onAct, true);
    document.addEventListener('focusin', remember);
    return () => {
      stop();
      for (const act of acts) document.removeEventListener(act, onAct, true);
      document.removeEventListener('focusin', remember);
    };
  }, [front, firstField]);
}
