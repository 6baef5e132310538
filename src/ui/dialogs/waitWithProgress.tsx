import { useEffect } from 'react';
import { ActivityIndicator } from 'react-native';
import { colors } from '@/core/colors';
import { DialogBox, openDialog } from './dialogs';

/** What is over sooner needs no words. */
const DIALOG_DELAY_MS = 400;

/** Says what is going on while work lasts. Undefined: the user has given it up. */
export async function waitWithProgress<T>(title: string, work: Promise<T>): Promise<T | undefined> {
  const delay = new Promise<undefined>(resolve => setTimeout(resolve, DIALOG_DELAY_MS));
  const endedEarly = await Promise.race([work.then(result => ({ result })), delay]);
  if (endedEarly) return endedEarly.result;
  const cancelled = openDialog<undefined>(title, close => (
    <ProgressDialog title={title} work={work} close={close} />
  ));
  return Promise.race([work, cancelled]);
}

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
