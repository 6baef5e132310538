import { useEffect, useEffectEvent, useRef } from 'react';
import { WRITES } from '../fields/editing';
import { typedAs } from '../fields/numberTyping';
import { isText } from '../scanner/earlyKeys';
import { TypedKeys } from '../scanner/pace';
import { refuseCode } from '../scanner/read';
import { passCode } from '../scanner/useScannerFocus';
import type { NumberKeys } from './numberKeys';

/**
 * A keyboard types into the number, too, whichever large key was pressed before; Return is a yes. A code that is scanned
 * meanwhile is none of it.
 */
export function useNumberKeys({ box, shown, show, type, done }: NumberKeys): void {
  const begin = () => ({ keys: new TypedKeys(), all: '', before: shown });
  const run = useRef<ReturnType<typeof begin>>(undefined);
  const take = useEffectEvent((event: KeyboardEvent) => {
    const keys = box.current as HTMLElement;
    const target = event.target as HTMLElement;
    if (!keys.closest('[role=dialog]')?.contains(target) || target.matches(WRITES)) return;
    const { key, timeStamp } = event;
    const isEnd = key === 'Enter';
    if (!isEnd && key !== 'Backspace' && (!isText(event) || key === ' ')) return;
    const scanned = isEnd && run.current?.keys.code(timeStamp);
    // The other buttons are pressed by it.
    if (isEnd && !scanned && target.matches('button') && !keys.contains(target)) return;
    event.preventDefault();
    event.stopPropagation();
    if (scanned) {
      const { code, quantity } = scanned;
      show(quantity ? typedAs(quantity) : run.current!.before);
      if (!passCode(code)) refuseCode(code);
    } else if (isEnd && !event.repeat) done();
    if (isEnd || key === 'Backspace') run.current = undefined;
    if (isEnd) return;
    if (key === 'Backspace') return type(shown.text.slice(0, -1));
    run.current ??= begin();
    const { keys: typed, all } = run.current;
    run.current.all += key;
    typed.add(all, run.current.all, timeStamp);
    type(shown.text + key);
  });
  useEffect(() => {
    const onKey = (event: KeyboardEvent) => take(event);
    document.addEventListener('keydown', onKey, true);
    return () => document.removeEventListener('keydown', onKey, true);
  }, []);
}
