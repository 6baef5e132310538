import { enums } from '@/core/enums';
import { FileHelper, safeFileName } from '@/core/files';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import { escapeMarkup } from '@/core/text';
import { translate } from '@/core/translate';
import { fromBase64 } from '@/platform/codePages';
import { files } from '@/platform/files';
import { saveToCache } from './printouts';

/** A file that somebody has attached to a record or sent. */
export interface Attachment {
  /** A file name without folders. */
  name: string;
  /** MIME type, such as "application/pdf". */
  type: string;
  /** Base64. */
  content: string;
}

type Viewer = 'pdf' | 'text' | 'image' | 'office' | 'html' | 'xml';

const TYPES: [Viewer, readonly string[]][] = [
  ['pdf', ['application/pdf']],
  ['text', enums.txtFileTypes],
  ['image', ['image/jpeg', 'image/png']],
  ['office', [...enums.excelFileTypes, ...enums.wordFileTypes]],
  ['html', ['text/html', 'application/xml']],
  ['xml', ['text/xml']],
];

/** Returns how a file of this MIME type is shown, undefined if it can't be. */
export const viewerOf = (type: string): Viewer | undefined =>
  TYPES.find(([, types]) => types.some(one => one.toLowerCase() === type.trim().toLowerCase()))?.[0];

/**
 * Returns the text of a Base64 file: in UTF-8, or in code page 857, which older programs used, if it isn't valid UTF-8.
 */
export function decodeText(content: string): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(fromBase64(content));
  } catch {
    return FileHelper.decodeText(content);
  }
}

/** Shows a file in the device's viewer, or opens the share dialog. Rejects if that fails. */
const handToOtherApp = async (
  { name, type, content }: Attachment,
  action: 'preview' | 'share',
): Promise<void> => files[action](await saveToCache(content, name), type);

export const attachments = {
  /**
   * Shows a file on a screen of the app, or office files in the device's viewer. Tells the user if the file can't be
   * shown.
   */
  async open(file: Attachment): Promise<void> {
    const { name, type, content } = file;
    const viewer = viewerOf(type);
    if (viewer === 'pdf')
      navigation.push('Rpr1300', {
        pageTitle: name,
        pdfContent: content,
        isWirelessPrint: true,
        reportcode: 'sis5100',
      });
    else if (viewer === 'text')
      navigation.push('Rpr1301', { pageTitle: name, text: decodeText(content), encodedResponse: content });
    else if (viewer === 'image') navigation.push('NuvImagePreview', { title: name, file });
    else if (viewer === 'html' || viewer === 'xml') {
      const text = decodeText(content);
      const page =
        viewer === 'xml'
          ? `<pre style="font-size:12pt;white-space:pre-wrap;overflow-wrap:anywhere">${escapeMarkup(text)}</pre>`
          : text;
      navigation.push('Rpr1305', { pageTitle: name, content: page });
    } else if (viewer === 'office')
      await handToOtherApp(file, 'preview').catch(() => infoPanel.updatePanel('Dosya açılamadı!', 'Error'));
    else
      infoPanel.updatePanel(
        'Bu dosya türü burada açılamıyor. Kaydedip başka bir uygulamada açabilirsiniz.',
        'Warning',
      );
  },

  /** Saves a file in the Download folder and tells the user its name there, or that it failed. */
  async saveToDownloads({ name, content }: Attachment): Promise<void> {
    const path = await FileHelper.saveFile(content, name);
    if (path)
      infoPanel.updatePanel(
        `~/Download/${safeFileName(path)} ${translate._('olarak Kaydedildi.')}`,
        'Success',
      );
    else infoPanel.updatePanel('Hata Oluştu', 'Error');
  },

  /** Opens the share dialog for a file. Tells the user if that fails. */
  share: (file: Attachment): Promise<void> =>
    handToOtherApp(file, 'share').catch(() => infoPanel.updatePanel('Dosya paylaşılamadı.', 'Error')),
};
