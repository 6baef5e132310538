import { useEffect, useEffectEvent, useState } from 'react';
import { finishEditing } from './editing';

/**
 * What a press does, once the text that was being written speaks for good. If that had to ask what was meant, the press goes on
 * when everything is drawn with the answer.
 */
export function usePressAfterEditing(onPress: () => void): () => void {
  const [delayedPresses, setDelayedPresses] = useState(0);
  const runPress = useEffectEvent(onPress);
  useEffect(() => {
    if (delayedPresses) runPress();
  }, [delayedPresses]);
  return () => {
    let isAtOnce = true;
    finishEditing(() => (isAtOnce ? onPress() : setDelayedPresses(times => times + 1)));
    isAtOnce = false;
  };
}
