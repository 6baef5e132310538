import { navigation, signalOfFrontScreen, useBackHandler, useUnsavedCheck } from '@/core/navigation';
import { finishEditing, runAfterNumberAnswer } from '@/ui/fields/editing';
import { enterTypedCode } from '@/ui/scanner/keyRouting';
import { askUser } from './dialogs';

/**
 * Makes the back key and the swipe call `onLeave`, after the input that is being edited has reported its value. Neither
 * asks nor closes the screen: `onLeave` has to do both. Returns the same handler for the screen's own back button.
 */
export function useLeaveScreen(onLeave: () => unknown): () => void {
  const leaveScreen = () =>
    finishEditing(() => {
      enterTypedCode();
      runAfterNumberAnswer(() => void onLeave());
    });
  useBackHandler(() => {
    leaveScreen();
    return true;
  });
  return leaveScreen;
}

/**
 * Asks the user whether to leave although what he typed isn't saved. Asks each time: the caller checks before whether
 * anything is unsaved, and closes the screen. Returns false if he stays, or if a save closes the screen meanwhile.
 */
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

/**
 * Makes the back key and the swipe close the screen. If `isUnsaved` gives true, calls `confirm` before, which asks the
 * user, and stays if that gives false. Returns the handler for the screen's own back button, which does the same.
 */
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
