import { navigation, signalOfFrontScreen, useBackHandler, useUnsavedCheck } from '@/core/navigation';
import { finishEditing } from '@/ui/fields/editing';
import { enterTypedCode } from '@/ui/scanner/keyRouting';
import { askUser } from './dialogs';

/** One way out of a page: the back key and a swipe do what its own back button does. Returns the step for the button. */
export function useLeaveScreen(onLeave: () => unknown): () => void {
  const leaveScreen = () =>
    finishEditing(() => {
      enterTypedCode();
      void onLeave();
    });
  useBackHandler(() => {
    leaveScreen();
    return true;
  });
  return leaveScreen;
}

/** Whether typed text may be lost. A save that is done meanwhile closes the screen, and the question goes with it. */
export const confirmDiscard = async (
  text = 'Yazdıklarınız kaydedilmedi. Çıkmak istiyor musunuz?',
  title = 'Uyarı!',
): Promise<boolean> =>
  (await askUser({
    type: 'Warning',
    title,
    text,
    choices: ['Çık', 'Vazgeç'],
    signal: signalOfFrontScreen(),
  })) === 'Çık';

/** The way out of a page that people type into: it asks first when something would be lost. */
export function useLeaveWithConfirmation(
  componentId: string,
  isUnsaved: () => boolean,
  confirm: () => Promise<boolean> = confirmDiscard,
): () => void {
  useUnsavedCheck(isUnsaved);
  return useLeaveScreen(async () => {
    if (!isUnsaved() || (await confirm())) navigation.pop(componentId);
  });
}
