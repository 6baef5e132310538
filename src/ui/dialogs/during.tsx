import { useEffect } from 'react';
import { ActivityIndicator } from 'react-native';
import { colors } from '@/core/colors';
import { DialogBox, show } from './dialogs';

/** What is over sooner needs no words. */
const SOON_MS = 400;

/** Says what is going on while work lasts. Undefined: the user has given it up. */
export async function during<T>(title: string, work: Promise<T>): Promise<T | undefined> {
  const soon = new Promise<undefined>(resolve => setTimeout(resolve, SOON_MS));
  const ended = await Promise.race([work.then(result => ({ result })), soon]);
  if (ended) return ended.result;
  const left = show<undefined>(title, close => <Going title={title} work={work} close={close} />);
  return Promise.race([work, left]);
}

function Going({ title, work, close }: { title: string; work: Promise<unknown>; close: () => void }) {
  useEffect(() => {
    work.then(close, close);
  }, []);
  return (
    <DialogBox title={title} buttons={[{ text: 'Vazgeç', onPress: close }]}>
      <ActivityIndicator size="large" color={colors.BUTTONDARK} />
    </DialogBox>
  );
}
