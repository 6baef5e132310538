/** Turns off the selection by the library: it comes so late that the next key would replace the first ones. */
export const selectOnFocusProps = { selectTextOnFocus: false };

/**
 * Selects the text of an input that has just got the focus, so that the next key replaces it, also after the mouse
 * press that gave it the focus. Call it after whatever changes the text on focus.
 */
export function selectTextOnFocus({ target }: { target: unknown }): void {
  const box = target as HTMLInputElement;
  // Runs after the field is drawn with the text for editing, and before the next key.
  queueMicrotask(() => document.activeElement === box && box.select());
  // The first mouse press puts the cursor into the text, also if the input got the focus by the keyboard before. Typed
  // digits would be added to the old number. So the text is selected again, unless the user has selected a part of it.
  const stopSelecting = new AbortController();
  const end = () => stopSelecting.abort();
  const selectAgain = () => {
    if (!stopSelecting.signal.aborted && box.selectionStart === box.selectionEnd) box.select();
  };
  const onRelease = () => {
    selectAgain();
    // A browser drops the selection a moment after the press, on a busy device even after the first key.
    const markAgain = () => {
      selectAgain();
      end();
    };
    setTimeout(markAgain);
    box.addEventListener('keydown', markAgain, { signal: stopSelecting.signal, capture: true });
  };
  document.addEventListener('mouseup', onRelease, { signal: stopSelecting.signal });
  for (const event of ['beforeinput', 'keydown', 'blur'])
    box.addEventListener(event, end, { signal: stopSelecting.signal });
}

/** Selects the whole text of an input. */
export const selectAll = (box: unknown, _text: string): void => (box as HTMLInputElement).select();
