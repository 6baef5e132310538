import { getDocumentAsync } from 'expo-document-picker';
import { toBase64 } from './codePages';
import type { PickedFile } from './files';

/** Written files, by path. A page has no folders, so they stay in memory until it is closed. */
const contents = new Map<string, string>();

const createBlob = async (base64: string, type = 'application/octet-stream') =>
  (await fetch(`data:${type};base64,${base64}`)).blob();

const readAsBlob = async (path: string, type?: string) => createBlob(await files.readBase64(path), type);

const fileName = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/**
 * Returns whether the browser shows a PDF within a page. Android phones don't; iPhones and iPads say they do, but show
 * only a picture of the first sheet. (An iPad calls itself a Mac.)
 */
export const canShowPdf = (): boolean =>
  navigator.pdfViewerEnabled !== false &&
  !(navigator.userAgent.includes('Mac OS X') && navigator.maxTouchPoints);

/** Hands a file to the browser as a download. */
function startDownload(blob: Blob, name: string) {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(blob);
  link.download = name;
  link.click();
  // The browser reads the address after the click has returned.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

/** Does with files in memory what the device's version does with real ones. Contents are passed as Base64. */
export const files = {
  cacheFolder: '/cache',
  uriOf: (path: string) => path,

  async pick(): Promise<PickedFile | undefined> {
    const [asset] = (await getDocumentAsync({ base64: true })).assets ?? [];
    if (!asset) return undefined;
    const content = asset.base64 ?? '';
    const base64 = content.slice(content.indexOf(',') + 1);
    URL.revokeObjectURL(asset.uri);
    return { name: asset.name, type: asset.mimeType ?? '', size: asset.size ?? 0, base64 };
  },

  async readBase64(path: string): Promise<string> {
    const content = contents.get(path);
    if (content === undefined) throw new Error(`${path}: dosya bulunamadı`);
    return content;
  },
  async readUri(uri: string): Promise<string> {
    const reply = await fetch(uri);
    if (!reply.ok) throw new Error(`${uri}: ${reply.status}`);
    return toBase64(new Uint8Array(await reply.arrayBuffer()));
  },
  async writeBase64(path: string, base64: string): Promise<void> {
    contents.set(path, base64);
  },
  /** Hands a file to the browser as a download, and returns its name. */
  async saveForUser(name: string, base64: string): Promise<string> {
    startDownload(await createBlob(base64), name);
    return name;
  },
  /** Forgets a written file. Does nothing if there is none. */
  async deleteFile(path: string): Promise<void> {
    contents.delete(path);
  },
  async download(url: string, path: string): Promise<string> {
    contents.set(path, await files.readUri(url));
    return path;
  },
  /** Downloads the file: the user opens it from there, in a program that knows its type. */
  async preview(path: string, mimeType?: string): Promise<void> {
    startDownload(await readAsBlob(path, mimeType), fileName(path));
  },
  /** Opens the browser's share dialog, or downloads the file where there is none. Closing the dialog is no failure. */
  async share(path: string, mimeType?: string): Promise<void> {
    const file = new File([await readAsBlob(path, mimeType)], fileName(path), { type: mimeType });
    if (navigator.canShare?.({ files: [file] }))
      return navigator.share({ files: [file] }).catch(error => {
        if (error.name !== 'AbortError') throw error;
      });
    startDownload(file, file.name);
  },
};
