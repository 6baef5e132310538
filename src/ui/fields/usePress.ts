import { useEffect, useEffectEvent, useState } from 'react';
import { finishEditing } from './editing';

/**
 * What a press does, once the text that was being written speaks for good. If that had to ask what was meant, the press goes on
 * when everything is drawn with the answer.
 */
export function usePress(press: () => void): () => void {
  const [late, setLate] = useState(0);
  const pressNow = useEffectEvent(press);
  useEffect(() => {
    if (late) pressNow();
  }, [late]);
  return () => {
    let isAtOnce = true;
    finishEditing(() => (isAtOnce ? press() : setLate(times => times + 1)));
    isAtOnce = false;
  };
}
