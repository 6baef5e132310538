/**
 * A browser takes the focus from a field as soon as something else is touched. Whatever the field leads to waits until that is
 * let go: a question would lie over the button by then, and the press would be lost.
 * @param isLast also until what was pressed has heard of it
 */
export function afterPress(leave: () => void, isLast = false): void {
  if (!document.querySelector(':active')) {
    leave();
    return;
  }
  const released = new AbortController();
  const end = () => {
    released.abort();
    if (isLast) setTimeout(leave);
    else leave();
  };
  for (const event of ['mouseup', 'touchend', 'touchcancel'])
    document.addEventListener(event, end, { capture: true, signal: released.signal });
}

/** Texts in a browser have no `onPressIn`. */
export const pressInto = (press?: () => void): object => ({ onPointerDown: press });
