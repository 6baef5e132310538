import { Platform } from 'react-native';
import { type Printout, printouts } from '@/ui/files/printouts';
import type { BarAction } from './ActionBar';

/** Somebody's own file, not a report. */
const isStored = ({ mail }: Printout): boolean => mail?.reportCode === 'sis5100';

/** Save, share, mail and print, for the viewers. Stored files have only their print button. */
export function outputActions(of: Printout, close: () => void): BarAction[] {
  if (!of.content || !of.mail?.reportCode || isStored(of)) return [];
  const save: BarAction = { icon: 'save', text: 'Kaydet', onPress: () => void printouts.saveToDownloads(of) };
  return [
    // What an iPhone keeps, it keeps through its share sheet.
    ...(Platform.OS === 'ios' ? [] : [save]),
    { icon: 'share', text: 'Paylaş', onPress: () => void printouts.share(of) },
    { icon: 'mail', text: 'E-Posta', onPress: () => void printouts.openMailForm(of) },
    {
      icon: 'print',
      text: 'Yazdır',
      onPress: async () => {
        if (await printouts.askPrinterAndPrint(async () => of, of.kind === 'text')) close();
      },
    },
  ];
}
