import { useEffect } from 'react';
import { ActivityIndicator } from 'react-native';
import { colors } from '@/core/colors';
import { DialogBox, openDialog } from './dialogs';

/** Shorter work shows no dialog. */
const DIALOG_DELAY_MS = 400;

/**
 * Waits for the work and returns its result; rejects if it does. If that takes longer than 0.4 s, shows a dialog with a
 * cancel button meanwhile. Undefined if the user cancels, though the work itself goes on.
 */
export async function waitWithProgress<T>(title: string, work: Promise<T>): Promise<T | undefined> {
  const delay = new Promise<undefined>(resolve => setTimeout(resolve, DIALOG_DELAY_MS));
  const endedEarly = await Promise.race([work.then(result => ({ result })), delay]);
  if (endedEarly) return endedEarly.result;
  const cancelled = openDialog<undefined>(title, close => (
    <ProgressDialog title={title} work={work} close={close} />
  ));
  return Promise.race([work, cancelled]);
}

/** Draws the dialog, and closes it when the work ends. */
function ProgressDialog({
  title,
  work,
  close,
}: {
  title: string;
  work: Promise<unknown>;
  close: () => void;
}) {
  useEffect(() => {
    work.then(close, close);
  }, []);
  return (
    <DialogBox title={title} buttons={[{ text: 'Vazgeç', onPress: close }]}>
      <ActivityIndicator size="large" color={colors.BUTTONDARK} />
    </DialogBox>
  );
}
