import { useEffect, useEffectEvent, useState } from 'react';
import { navigation } from '@/core/navigation';
import { ask, warn } from '@/ui/dialogs/dialogs';
import { isInPeriod } from './house';

/**
 * Loads a board that was opened from the menu. `load` answers why it can't be used: that is said, and it closes.
 * Answers how to load it anew.
 */
export function useOpening(componentId: string, load: () => Promise<string | undefined>): () => void {
  const [tries, setTries] = useState(0);
  const open = useEffectEvent(async (isOver: () => boolean) => {
    if (isInPeriod()) {
      const problem = await load();
      if (!problem || isOver()) return;
      await warn(problem);
    } else await ask({ type: 'Warning', title: 'Dönem Kontrolü', text: 'rst00282', choices: ['Kapat'] });
    navigation.pop(componentId);
  });
  useEffect(() => {
    let over = false;
    void open(() => over);
    return () => {
      over = true;
    };
  }, [tries]);
  return () => setTries(tries + 1);
}
