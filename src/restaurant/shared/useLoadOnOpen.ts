import { useEffect, useEffectEvent, useState } from 'react';
import { today } from '@/core/days';
import { isInFiscalPeriod } from '@/core/fiscalPeriod';
import { navigation } from '@/core/navigation';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';

/**
 * Calls `load` when the screen opens. If that returns a text, shows it as a warning and closes the screen. If today
 * isn't in the fiscal period, doesn't load: tells the user, closes the screen and, if he wants, opens the one where he
 * changes the period. Returns a function that does all of this again.
 */
export function useLoadOnOpen(componentId: string, load: () => Promise<string | undefined>): () => void {
  const [attempt, setAttempt] = useState(0);
  const open = useEffectEvent(async (isOver: () => boolean) => {
    // On other days nothing can be sold.
    if (isInFiscalPeriod(today())) {
      const problem = await load();
      if (!problem || isOver()) return;
      await showWarningDialog(problem);
      return navigation.pop(componentId);
    }
    const choices = ['Dönemi Değiştir', 'Kapat'] as const;
    const answer = await askUser({ type: 'Warning', title: 'Dönem Kontrolü', text: 'rst00282', choices });
    navigation.pop(componentId);
    if (answer === 'Dönemi Değiştir') navigation.push('Sis2101');
  });
  useEffect(() => {
    let over = false;
    void open(() => over);
    return () => {
      over = true;
    };
  }, [attempt]);
  return () => setAttempt(attempt + 1);
}
