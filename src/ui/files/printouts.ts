import { Platform } from 'react-native';
import { currentTime, twoDigits } from '@/core/days';
import { FileHelper, safeFileName } from '@/core/files';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { escapeMarkup, replaceTurkishCharacters } from '@/core/text';
import { decodeBytes, fromBase64 } from '@/platform/codePages';
import { files } from '@/platform/files';
import { printHtml, printPdf } from '@/platform/printers';
import { askUser, pickOption } from '@/ui/dialogs/dialogs';

interface MailProposal {
  /** Addresses with commas between them. */
  to?: string;
  subject?: string;
  /** The attachment's name, without ending; the title if not given. */
  attachmentName?: string;
  /** Report code and parameters choose among the mail templates. */
  reportCode?: string;
  reportParameters?: unknown;
}

/** A finished document, whoever made it. Screens only offer what is done with it here. */
export interface Printout {
  /** Base64: a PDF, or text in code page 857 for character printers. */
  content: string;
  kind: 'pdf' | 'text';
  title: string;
  mail?: MailProposal;
}

const MIME_TYPE = { pdf: 'application/pdf', text: 'text/plain' } as const;
const ENDING = { pdf: 'pdf', text: 'txt' };

const formatTimestamp = (at: Date) =>
  `${at.getDate()}-${at.getMonth() + 1}-${at.getFullYear()}_` +
  [at.getHours(), at.getMinutes(), at.getSeconds()].map(twoDigits).join('-');

const withoutSpecialCharacters = (title: string) => title.replace(/\s/g, '').replace(/[\\/:*?"<>|]/g, '-');

/** "SatışFaturası7-3-2024_09-05-03.pdf": nothing that was saved before is written over. */
export function createFileName(
  { title, kind }: Pick<Printout, 'title' | 'kind'>,
  at = currentTime(),
): string {
  // A document's number ends before the day begins.
  const plain = withoutSpecialCharacters(title).replace(/\d$/, '$&_');
  const name = Platform.OS === 'ios' ? replaceTurkishCharacters(plain) : plain;
  return safeFileName(`${name}${formatTimestamp(at)}.${ENDING[kind]}`);
}

/** The pages of a character report for a printer that draws. */
const pagesAsHtml = (text: string) =>
  `<html><body>${text
    .replace(/(?![\n\f])\p{Cc}/gu, '')
    .replace(/\f$/, '')
    .split('\f')
    .map(page => `<pre style="font:bold 9px monospace;break-after:page">${escapeMarkup(page)}</pre>`)
    .join('')}</body></html>`;

/** Where other apps and the printer get a file from. */
export async function saveToCache(content: string, name: string): Promise<string> {
  const path = await FileHelper.saveFilePdfViewer('cacheStorage', content, name);
  if (!path) throw new Error('nothing written');
  return path;
}

const PRINTERS = [
  ['prinwireless', 'Kablosuz Yazıcı'],
  ['prinbluetooth', 'Bluetooth Printer'],
  ['prinwirelesstermal', 'Wireless Termal Printer (PALMX)'],
] as const;

export const printouts = {
  /** Opens the viewer. */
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

  /** Into the Download folder; true when it is there. */
  async saveToDownloads(printout: Printout): Promise<boolean> {
    const path = await FileHelper.saveFile('externalStorage', printout.content, createFileName(printout));
    if (path) infoPanel.updatePanel(`~/Download/${safeFileName(path)} olarak Kaydedildi.`, 'Success');
    else infoPanel.updatePanel('Kayıt Başarısız', 'Error');
    return !!path;
  },

  /** Hands it to another app that the user chooses. */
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

  /** The device's print dialog. */
  async print(printout: Printout): Promise<void> {
    try {
      if (printout.kind === 'pdf')
        await printPdf(await saveToCache(printout.content, createFileName(printout)));
      else await printHtml(pagesAsHtml(decodeBytes(fromBase64(printout.content), 857)));
    } catch {
      await askUser({ type: 'Warning', text: 'Hiçbir uygulama bulunamadı.' });
    }
  },

  /** True when the mail was sent. */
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
   * Asks for the kind of printer, has the document made in the form that it takes, and prints it there. True when the
   * user comes back from a print on the phone's own printer: he is done with the document.
   */
  async askPrinterAndPrint(
    create: (kind: Printout['kind']) => Promise<Printout | undefined>,
    canBeText: boolean,
  ): Promise<boolean> {
    const options = canBeText && Platform.OS !== 'ios' ? PRINTERS : PRINTERS.slice(0, 1);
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
