import { navigation, useBack, useUnsaved } from '@/core/navigation';
import { ask } from './dialogs';

/**
 * For a page that people type into: leaving it asks first when something would be lost, by whichever way it is
 * left. Returns the step for the page's own back button.
 */
export function useLeaving(
  componentId: string,
  isUnsaved: () => boolean,
  text = 'Yazdıklarınız kaydedilmedi. Çıkmak istiyor musunuz?',
): () => void {
  useUnsaved(isUnsaved);
  async function leave() {
    const choices = ['Çık', 'Vazgeç'] as const;
    if (isUnsaved() && (await ask({ type: 'Warning', title: 'Uyarı!', text, choices })) !== 'Çık') return;
    navigation.pop(componentId);
  }
  useBack(() => {
    void leave();
    return true;
  });
  return () => void leave();
}
