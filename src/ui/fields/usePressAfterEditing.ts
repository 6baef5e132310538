import { useEffect, useEffectEvent, useState } from 'react';
import { finishEditing } from './editing';

/**
 * Returns a press handler. It makes the edited input report its value, then runs `onPress`. If the user is asked which
 * number he meant, `onPress` runs after his answer, or not at all if he takes the number back.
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
