/**
 * Lets the keyboard work the choices and groups of a page through one listener on the document. A
 * key either clicks the focused element or moves the focus to what `nextOf` finds; otherwise the
 * browser handles it as usual.
 */
const CHOICES = '[role=switch],[role=checkbox],[role=radio],[role=tab],[role=combobox]';
const GROUPS = '[role=radiogroup],[role=tablist],[role=group]';
const STEPS: Record<string, readonly [x: number, y: number]> = {
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
};

/**
 * The keys that everybody knows from other programs: Space moves a switch and takes a choice, the arrows go through
 * a group, whatever its shape, and from the search above a list into the list.
 */
export function listenToKeys(): () => void {
  const onKey = (event: KeyboardEvent) => {
    const { key, target } = event;
    if (!(target instanceof HTMLElement) || event.defaultPrevented) return;
    if (event.altKey || event.ctrlKey || event.metaKey) return;
    const opens = key === 'ArrowDown' && target.matches('[role=combobox]');
    if (opens || (key === ' ' && target.matches(CHOICES))) {
      event.preventDefault();
      // A held key is still swallowed but clicks once; otherwise a switch would flip with each
      // repeat.
      if (!event.repeat) target.click();
      return;
    }
    const next = STEPS[key] && nextOf(target, STEPS[key]);
    if (!next) return;
    event.preventDefault();
    next.focus();
  };
  document.addEventListener('keydown', onKey);
  return () => document.removeEventListener('keydown', onKey);
}

function nextOf(from: HTMLElement, [x, y]: readonly [number, number]): HTMLElement | undefined {
  if (from instanceof HTMLInputElement)
    return y > 0
      ? (from.closest('[role=dialog]')?.querySelector<HTMLElement>('[role=radio],[role=checkbox]') ??
          undefined)
      : undefined;
  if (!from.matches(`button,${CHOICES}`)) return undefined;
  const start = from.getBoundingClientRect();
  let next: HTMLElement | undefined;
  let nearest = Number.POSITIVE_INFINITY;
  for (const one of from.closest(GROUPS)?.querySelectorAll<HTMLElement>(`button,${CHOICES}`) ?? []) {
    const place = one.getBoundingClientRect();
    const [right, down] = [place.left - start.left, place.top - start.top];
    const along = right * x + down * y;
    // Being off the line counts three times: 40 ahead and aligned gives 40, while 10 ahead and 20
    // aside gives 70 and loses.
    const distance = along + 3 * Math.abs(x ? down : right);
    // The starting element has 0 along the direction, so this also skips it. Of two equal
    // distances the earlier one stays.
    if (along < 1 || distance >= nearest) continue;
    next = one;
    nearest = distance;
  }
  return next;
}
