/**
 * Runs the action once the mouse or finger is released; at once if nothing is pressed. If the action opened a question
 * sooner, that would cover the pressed button, and the press would be lost. With `afterClick` the click is handled
 * before the action.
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

/**
 * Returns the props of an input that call `onPress` when the user presses into it. Inputs have no `onPressIn` in a
 * browser.
 */
export const pressInProps = (onPress?: () => void): object => ({ onPointerDown: onPress });

/** Props of a control whose press leaves the focus in the input where it is. */
export const keepFocusProps: object = {
  onMouseDown: (event: { preventDefault(): void }) => event.preventDefault(),
};
