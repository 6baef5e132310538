/**
 * A browser takes the focus from a field as soon as something else is touched. Whatever the field leads to waits until that is
 * let go: a question would lie over the button by then, and the press would be lost.
 * @param afterClick also until what was pressed has heard of it
 */
export function runAfterPress(action: () => void, afterClick = false): void {
  if (!document.querySelector(':active')) {
    action();
    return;
  }
  const released = new AbortController();
  const end = () => {
    released.abort();
    if (afterClick) setTimeout(action);
    else action();
  };
  for (const event of ['mouseup', 'touchend', 'touchcancel'])
    document.addEventListener(event, end, { capture: true, signal: released.signal });
}

/** Texts in a browser have no `onPressIn`. */
export const pressInProps = (onPress?: () => void): object => ({ onPointerDown: onPress });
