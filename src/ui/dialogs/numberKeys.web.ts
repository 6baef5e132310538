import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { hear, passCode } from '../scanner/hearing';
import { type Hears, KeyStream } from '../scanner/keyStream';
import { refuseCode } from '../scanner/read';
import type { NumberKeys, Shown } from './numberKeys';

/**
 * A keyboard types into the number, too, whichever large key was pressed before; Return is a yes. A code that is scanned
 * meanwhile is none of it.
 */
export function useNumberKeys({ box, shown, show, type, done }: NumberKeys): void {
  /** How the number stood before each key of the keyboard. */
  const before = useRef<Shown[]>([]);
  const press = useEffectEvent((text: string) => {
    const isWritten = text.length > before.current.length;
    before.current = [...before.current.slice(0, text.length), ...(isWritten ? [shown] : [])];
    const key = text.at(-1) ?? '';
    if (!isWritten) type(shown.text.slice(0, -1));
    else type(shown.text + key);
  });
  const refuse = useEffectEvent((code: string, typed: string) => {
    show(before.current[typed.length]!);
    before.current = [];
    if (!passCode(code)) refuseCode(code);
  });
  const end = useEffectEvent(done);
  useLayoutEffect(() => {
    const to: Hears = {
      typing: (text, isHand) => void (isHand || press(text)),
      typed: () => end(),
      scanned: (code, typed) => refuse(code, typed),
    };
    const owns = (target: HTMLElement) =>
      !target.matches('button') || (box.current as HTMLElement).contains(target);
    return hear({ keys: new KeyStream(to), to, owns });
  }, [box]);
}
