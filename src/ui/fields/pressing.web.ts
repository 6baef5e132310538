/**
 * A browser takes the focus from a field as soon as something else is touched. Whatever the field leads to waits until that is
 * let go: a question would lie over the button by then, and the press would be lost.
 */
export function afterPress(leave: () => void): void {
  if (!document.querySelector(':active')) {
    leave();
    return;
  }
  const released = new AbortController();
  const end = () => {
    released.abort();
    leave();
  };
  for (const event of ['mouseup', 'touchend', 'touchcancel'])
    document.addEventListener(event, end, { capture: true, signal: released.signal });
}
