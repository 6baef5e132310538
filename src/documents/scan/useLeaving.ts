import { navigation, useBack, useUnsaved } from '@/core/navigation';
import { world } from '@/framework/form/outside';

/** The way out of a screen that only collects. What it holds is gone with it, so the user is asked. */
export function useLeaving(componentId: string, holds: boolean): () => void {
  async function leave() {
    const question = ['Değişiklik Kaydedilmedi', 'sis00250', ['Tamam', 'Vazgeç'], 'Info'] as const;
    if (!holds || (await world.ask(...question)) === 'Tamam') navigation.pop(componentId);
  }
  useBack(() => {
    void leave();
    return true;
  });
  useUnsaved(() => holds);
  return () => void leave();
}
