import { useContext, useEffect, useEffectEvent } from 'react';
import { navigation, ScreenIdContext, useFrontScreenId } from '@/core/navigation';
import { Observable, useObservable } from '@/core/observable';
import { hasMouse, isVisible } from '@/ui/fields/shown';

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
  Boolean(element && isVisible(element));

/** Not scrolled away, and nothing lies over it. */
function isInSight(element: HTMLElement): boolean {
  const { left, top, width, height } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}

/** The label of the field that is filled first, by screen. */
const forms = new Observable<ReadonlyMap<string | undefined, () => string>>(new Map());

/** A form names the field that is filled first, or none: then the keys go nowhere until one is chosen. */
export function useFirstField(nameOf: () => string): void {
  const id = useContext(ScreenIdContext);
  const ask = useEffectEvent(nameOf);
  useEffect(() => {
    forms.set(new Map(forms.get()).set(id, () => ask()));
    return () => {
      const others = new Map(forms.get());
      others.delete(id);
      forms.set(others);
    };
  }, [id]);
}

/** A dialog that is just closing still lies over the field. */
const COVERED_MS = 1000;

/** The field, or the page around all of them: from there Tab leads to the first one. */
function placeIn(name: string, waited: number): HTMLElement | undefined {
  const seen = (id: string) =>
    [...document.querySelectorAll<HTMLElement>(`[data-testid="${id}"]`)].find(isSeen);
  const field = name ? seen(name) : undefined;
  if (field && isInSight(field)) return field;
  if (name && waited < COVERED_MS) return undefined;
  const page = seen('vertical-dynamic-android');
  if (page) Object.assign(page, { tabIndex: -1 }).style.outline = 'none';
  return page;
}

/** The search of a list, a field that waits for something, the menu's first entry, or the way into the company that is offered. */
const firstPlace = () =>
  [
    ...document.querySelectorAll<HTMLInputElement>(
      `:is(main, [role=main]) :is(${WRITES}, [data-testid=main-menu] button, [data-testid=connect])`,
    ),
  ].find(place => !place.value && isSeen(place) && isInSight(place));

/** With mouse and keyboard one goes on at once, where one was or where something is to be typed. */
export function useFocusPlace(): void {
  const front = useFrontScreenId();
  const firstField = useObservable(forms, all => all.get(front));
  useEffect(() => {
    if (!front || !hasMouse()) return;
    for (const id of places.keys()) if (!navigation.isOpen(id)) places.delete(id);
    const begun = performance.now();
    const remember = ({ target }: FocusEvent) => {
      const inScreen = target instanceof HTMLElement && target.closest('main, [role=main]');
      if (inScreen) places.set(front, target);
    };
    /** Where the focus was put because something was to be typed there. */
    let empty: HTMLElement | undefined;
    let name: string | undefined;
    const look = () => {
      const waited = performance.now() - begun;
      if (empty && document.activeElement === empty && waited < FILLED_MS) {
        if (firstField ? firstField() === name : !(empty as HTMLInputElement).value) return;
        // A number has come meanwhile: the next key or code would take its place.
        empty.blur();
        places.delete(front);
      } else if (!isFree() || waited > PATIENCE_MS) return stop();
      const place = places.get(front);
      if (isSeen(place)) return place.focus();
      name = firstField?.();
      empty = name === undefined ? firstPlace() : placeIn(name, waited);
      empty?.focus({ preventScroll: true });
    };
    const timer = setInterval(look, 100);
    const stop = () => clearInterval(timer);
    // Whoever has begun to do something isn't led elsewhere. The key that has brought him here is still under way.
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
