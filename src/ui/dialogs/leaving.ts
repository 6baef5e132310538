import { navigation, signalOfFrontScreen, useBackHandler, useUnsavedCheck } from '@/core/navigation';
import { finishEditing } from '../fields/editing';
import { enterTyped } from '../scanner/hearing';
import { ask } from './dialogs';

/** One way out of a page: the back key and a swipe do what its own back button does. Returns the step for the button. */
export function useWayOut(leave: () => unknown): () => void {
  const out = () =>
    finishEditing(() => {
      enterTyped();
      void leave();
    });
  useBackHandler(() => {
    out();
    return true;
  });
  return out;
}

/** Whether typed text may be lost. A save that is done meanwhile closes the screen, and the question goes with it. */
export const mayDrop = async (
  text = 'Yazdıklarınız kaydedilmedi. Çıkmak istiyor musunuz?',
  title = 'Uyarı!',
): Promise<boolean> =>
  (await ask({ type: 'Warning', title, text, choices: ['Çık', 'Vazgeç'], until: signalOfFrontScreen() })) ===
  'Çık';

/** The way out of a page that people type into: it asks first when something would be lost. */
export function useLeaving(
  componentId: string,
  isUnsaved: () => boolean,
  agrees: () => Promise<boolean> = mayDrop,
): () => void {
  useUnsavedCheck(isUnsaved);
  return useWayOut(async () => {
    if (!isUnsaved() || (await agrees())) navigation.pop(componentId);
  });
}
