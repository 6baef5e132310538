/** Turns off the selection by the library: it comes so late that the next key would replace the first ones. */
export const selectOnFocusProps = { selectTextOnFocus: false };

/**
 * Selects the text of an input that has just got the focus, so that the next key replaces it, also after the mouse
 * press that gave it the focus. Call it after whatever changes the text on focus.
 */
export function selectTextOnFocus({ target }: { target: unknown }): void {
  const box = target as HTMLInputElement;
  // After the field has been drawn with the text that is edited, and before the next key is heard.
  queueMicrotask(() => document.activeElement === box && box.select());
  // The first press puts the cursor where it was pressed, unless it has marked a part of the text: also in a field that
  // the keyboard has led to, where what is typed then would stand behind the old number.
  const stopSelecting = new AbortController();
  const end = () => stopSelecting.abort();
  const selectAgain = () => {
    if (!stopSelecting.signal.aborted && box.selectionStart === box.selectionEnd) box.select();
  };
  const onRelease = () => {
    selectAgain();
    // What was marked already and is pressed on is dropped a moment later. On a busy device the first key is there before that.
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
