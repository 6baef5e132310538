/** The library selects a moment after the focus has come: by then the first keys can be there, and the next one replaces them. */
export const selecting = { selectTextOnFocus: false };

/** Selects what stands in a line that has just got the focus. Call it after whatever changes the text then. */
export function selectEntered({ target }: { target: unknown }): void {
  const box = target as HTMLInputElement;
  // After the field has been drawn with the text that is edited, and before the next key is heard.
  queueMicrotask(() => document.activeElement === box && box.select());
  if (!box.matches(':active')) return;
  // The mouse puts the cursor where it was pressed, unless it has marked a part of the text.
  const settled = new AbortController();
  const end = () => settled.abort();
  const onRelease = () => {
    if (box.selectionStart === box.selectionEnd) box.select();
    end();
  };
  document.addEventListener('mouseup', onRelease, { signal: settled.signal });
  for (const event of ['beforeinput', 'keydown', 'blur'])
    box.addEventListener(event, end, { signal: settled.signal });
}

export const selectAll = (box: unknown, _text: string): void => (box as HTMLInputElement).select();
