import { Platform } from 'react-native';
import { currentTime, twoDigits } from '@/core/days';
import { FileHelper, safeFileName } from '@/core/files';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { escapeMarkup, replaceTurkishCharacters } from '@/core/text';
import { decodeBytes, fromBase64 } from '@/platform/codePages';
import { files } from '@/platform/files';
import { bluetoothPrinter, printHtml, printPdf } from '@/platform/printers';
import { askUser, pickOption } from '@/ui/dialogs/dialogs';

interface MailProposal {
  /** Addresses, separated by commas. */
  to?: string;
  subject?: string;
  /** The attachment's name without ending. The title if not given. */
  attachmentName?: string;
  /** Report code and parameters decide which mail templates are offered. */
  reportCode?: string;
  reportParameters?: unknown;
}

/** A finished PDF or text, such as a report or an invoice, that can be shown, printed, saved or sent. */
export interface Printout {
  /** Base64 of a PDF, or of a text in code page 857 for character printers. */
  content: string;
  kind: 'pdf' | 'text';
  title: string;
  mail?: MailProposal;
}

const MIME_TYPE = { pdf: 'application/pdf', text: 'text/plain' } as const;
const ENDING = { pdf: 'pdf', text: 'txt' };

/** Returns "7-3-2024_09-05-03". */
const formatTimestamp = (at: Date) =>
  `${at.getDate()}-${at.getMonth() + 1}-${at.getFullYear()}_` +
  [at.getHours(), at.getMinutes(), at.getSeconds()].map(twoDigits).join('-');

/** Returns a title without blanks and without characters that file names can't have. */
const withoutSpecialCharacters = (title: string) => title.replace(/\s/g, '').replace(/[\\/:*?"<>|]/g, '-');

/**
 * Returns a file name such as "SatışFaturası7-3-2024_09-05-03.pdf", from title and time. The time keeps it from
 * replacing an earlier file. Creates no file.
 */
export function createFileName(
  { title, kind }: Pick<Printout, 'title' | 'kind'>,
  at = currentTime(),
): string {
  // Keeps a document's number apart from the day.
  const plain = withoutSpecialCharacters(title).replace(/\d$/, '$&_');
  const name = Platform.OS === 'ios' ? replaceTurkishCharacters(plain) : plain;
  return safeFileName(`${name}${formatTimestamp(at)}.${ENDING[kind]}`);
}

/** Returns a text report as HTML for printing, one sheet for each of its pages. Prints nothing. */
const pagesAsHtml = (text: string): string =>
  `<html><body>${text
    .replace(/(?![\n\f])\p{Cc}/gu, '')
    .replace(/\f$/, '')
    .split('\f')
    .map(page => `<pre style="font:bold 9px monospace;break-after:page">${escapeMarkup(page)}</pre>`)
    .join('')}</body></html>`;

/**
 * Writes Base64 content to a temporary file, for other apps and the printer, and returns its path. Rejects if it can't
 * be written.
 */
export async function saveToCache(content: string, name: string): Promise<string> {
  const path = await FileHelper.saveFilePdfViewer(content, name);
  if (!path) throw new Error('nothing written');
  return path;
}

const PRINTERS = [
  ['prinwireless', 'Kablosuz Yazıcı'],
  ['prinbluetooth', 'Bluetooth Printer'],
  ['prinwirelesstermal', 'Wireless Termal Printer (PALMX)'],
] as const;

export const printouts = {
  /** Opens the screen that shows a printout. */
  openViewer({ content, kind, title, mail = {} }: Printout): void {
    const common = {
      pageTitle: title,
      pdfContent: content,
      mailToEmail: mail.to,
      reportcode: mail.reportCode,
      raporparam: mail.reportParameters,
      pdfName: mail.attachmentName,
      mailBaslik: mail.subject,
    };
    if (kind === 'pdf') navigation.push('Rpr1300', { ...common, isWirelessPrint: true });
    else navigation.push('Rpr1301', { ...common, encodedResponse: content });
  },

  /**
   * Saves a printout in the Download folder and tells the user its name there. Returns false after telling him that it
   * failed.
   */
  async saveToDownloads(printout: Printout): Promise<boolean> {
    const path = await FileHelper.saveFile(printout.content, createFileName(printout));
    if (path) infoPanel.updatePanel(`~/Download/${safeFileName(path)} olarak Kaydedildi.`, 'Success');
    else infoPanel.updatePanel('Kayıt Başarısız', 'Error');
    return !!path;
  },

  /** Opens the share dialog for a printout. Tells the user if that fails. */
  async share(printout: Printout): Promise<void> {
    try {
      await files.share(
        await saveToCache(printout.content, createFileName(printout)),
        MIME_TYPE[printout.kind],
      );
    } catch {
      await askUser({ type: 'Warning', text: 'Hiçbir uygulama bulunamadı.' });
    }
  },

  /** Opens the device's print dialog for a printout. Tells the user if that fails. */
  async print(printout: Printout): Promise<void> {
    try {
      if (printout.kind === 'pdf')
        await printPdf(await saveToCache(printout.content, createFileName(printout)));
      else await printHtml(pagesAsHtml(decodeBytes(fromBase64(printout.content), 857)));
    } catch {
      await askUser({ type: 'Warning', text: 'Hiçbir uygulama bulunamadı.' });
    }
  },

  /**
   * Opens the mail form with the printout attached, and waits. Returns true once the mail was sent, false if the user
   * leaves.
   */
  openMailForm: async ({ content, kind, title, mail = {} }: Printout): Promise<boolean> =>
    !!(await navigation.openScreen('Rpr1303', {
      _params: {
        report: content,
        mime: kind,
        name: mail.attachmentName ?? withoutSpecialCharacters(title),
        mailToEmail: mail.to,
        raporkodu: mail.reportCode,
        raporparam: mail.reportParameters,
        pdfName: mail.attachmentName,
        mailBaslik: mail.subject ?? title,
      },
    })),

  /**
   * Asks for the type of printer, calls `create` for the PDF or text that this type needs, and prints it. Printers for
   * text are offered only if `canBeText`. Returns true only after a print on a Bluetooth printer: the user is then done
   * with the document.
   */
  async askPrinterAndPrint(
    create: (kind: Printout['kind']) => Promise<Printout | undefined>,
    canBeText: boolean,
  ): Promise<boolean> {
    const options = canBeText && bluetoothPrinter.isSupported ? PRINTERS : PRINTERS.slice(0, 1);
    const printer = await pickOption({ title: 'Yazıcı Türü', options });
    const made = printer && (await create(printer === 'prinwireless' ? 'pdf' : 'text'));
    if (!made) return false;
    if (printer === 'prinbluetooth')
      return !!(await navigation.openScreen('Rpr1302', { text: made.content }));
    if (printer === 'prinwireless') await printouts.print(made);
    else navigation.push('Rpr1306', { text: made.content });
    return false;
  },
};
