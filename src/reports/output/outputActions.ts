import { Platform } from 'react-native';
import { type Output, output } from '@/ui/files/output';
import type { BarAction } from './ActionBar';

/** Somebody's own file, not a report. */
const isStored = ({ mail }: Output): boolean => mail?.report === 'sis5100';

/** Save, share, mail and print, for the viewers. Stored files have only their print button. */
export function outputActions(of: Output, close: () => void): BarAction[] {
  if (!of.content || !of.mail?.report || isStored(of)) return [];
  const save: BarAction = { icon: 'save', text: 'Kaydet', onPress: () => void output.save(of) };
  return [
    // What an iPhone keeps, it keeps through its share sheet.
    ...(Platform.OS === 'ios' ? [] : [save]),
    { icon: 'share', text: 'Paylaş', onPress: () => void output.share(of) },
    { icon: 'mail', text: 'E-Posta', onPress: () => void output.mail(of) },
    {
      icon: 'print',
      text: 'Yazdır',
      onPress: async () => {
        if (await output.choosePrinter(async () => of, of.kind === 'text')) close();
      },
    },
  ];
}
