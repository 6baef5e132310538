import { Platform } from 'react-native';
import { type Printout, printouts } from '@/ui/files/printouts';
import type { BarAction } from './ActionBar';

/** Whether this is a file that a user has stored, and no report. */
const isStoredFile = ({ mail }: Printout): boolean => mail?.reportCode === 'sis5100';

/**
 * Returns the buttons that save, share, mail and print a printout; no save button on iPhones, where sharing does that.
 * [] for stored files and for printouts without content or report code. `close` is called after a print on a Bluetooth
 * printer, and should close the viewer.
 */
export function printoutActions(printout: Printout, close: () => void): BarAction[] {
  if (!printout.content || !printout.mail?.reportCode || isStoredFile(printout)) return [];
  const save: BarAction = {
    icon: 'save',
    text: 'Kaydet',
    onPress: () => void printouts.saveToDownloads(printout),
  };
  return [
    ...(Platform.OS === 'ios' ? [] : [save]),
    { icon: 'share', text: 'Paylaş', onPress: () => void printouts.share(printout) },
    { icon: 'mail', text: 'E-Posta', onPress: () => void printouts.openMailForm(printout) },
    {
      icon: 'print',
      text: 'Yazdır',
      onPress: async () => {
        if (await printouts.askPrinterAndPrint(async () => printout, printout.kind === 'text')) close();
      },
    },
  ];
}
