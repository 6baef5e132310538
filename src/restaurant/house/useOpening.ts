import { useEffect, useEffectEvent } from 'react';
import { navigation } from '@/core/navigation';
import { ask, warn } from '@/ui/dialogs/dialogs';
import { isInPeriod } from './house';

/** Loads a board that was opened from the menu. `load` answers why it can't be used: that is said, and it closes. */
export function useOpening(componentId: string, load: () => Promise<string | undefined>): void {
  const open = useEffectEvent(async () => {
    if (isInPeriod()) {
      const problem = await load();
      if (!problem) return;
      await warn(problem);
    } else await ask({ type: 'Warning', title: 'Dönem Kontrolu', text: 'rst00282', choices: ['Kapat'] });
    navigation.pop(componentId);
  });
  useEffect(() => void open(), []);
}
