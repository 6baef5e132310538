import { getDocumentAsync } from 'expo-document-picker';
import { toBase64 } from './codePages';
import type { PickedFile } from './files';

/**
 * A page has no folders. What is written stays in memory for as long as it is open, so that a file can be
 * read again or shown; what the user keeps is handed to the browser as a download.
 */
const kept = new Map<string, string>();

const blobOf = async (path: string, type = 'application/octet-stream') =>
  (await fetch(`data:${type};base64,${await files.read(path)}`)).blob();

const fileName = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/**
 * Phones show a PDF outside the page only. An iPhone denies that, but shows a picture of its first sheet; so does an iPad,
 * which calls itself a Mac.
 */
export const showsPdf = (): boolean =>
  navigator.pdfViewerEnabled !== false &&
  !(navigator.userAgent.includes('Mac OS X') && navigator.maxTouchPoints);

function save(blob: Blob, name: string) {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(blob);
  link.download = name;
  link.click();
  // The browser reads the address after the click has returned.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}

export const files = {
  folders: {
    internal: '/documents',
    externalStorage: '/storage',
    mainBundlePath: '/bundle',
    cacheStorage: '/cache',
    externalDirectory: '/storage/app',
  } as Record<string, string>,
  appFiles: (folder: string) => `${folder}/app`,
  addressOf: (path: string) => path,

  async pick(type = '*/*'): Promise<PickedFile | undefined> {
    const [asset] = (await getDocumentAsync({ type, base64: true })).assets ?? [];
    if (!asset) return undefined;
    const content = asset.base64 ?? '';
    const base64 = content.slice(content.indexOf(',') + 1);
    URL.revokeObjectURL(asset.uri);
    return { name: asset.name, type: asset.mimeType ?? '', size: asset.size ?? 0, base64 };
  },

  async exists(path: string): Promise<boolean> {
    return kept.has(path);
  },
  async makeFolder(_path: string): Promise<void> {},
  async read(path: string): Promise<string> {
    const content = kept.get(path);
    if (content === undefined) throw new Error(`${path}: dosya bulunamadı`);
    return content;
  },
  async readAddress(address: string): Promise<string> {
    const reply = await fetch(address);
    if (!reply.ok) throw new Error(`${address}: ${reply.status}`);
    return toBase64(new Uint8Array(await reply.arrayBuffer()));
  },
  async write(path: string, base64: string): Promise<void> {
    kept.set(path, base64);
  },
  async keep(path: string, base64: string): Promise<string> {
    await files.write(path, base64);
    save(await blobOf(path), fileName(path));
    return path;
  },
  async remove(path: string): Promise<void> {
    kept.delete(path);
  },
  async download(address: string, path: string): Promise<string> {
    kept.set(path, await files.readAddress(address));
    return path;
  },
  /** The user opens it from there, in a program that knows its kind. */
  async preview(path: string, mimeType?: string): Promise<void> {
    save(await blobOf(path, mimeType), fileName(path));
  },
  async share(path: string, mimeType?: string): Promise<void> {
    const file = new File([await blobOf(path, mimeType)], fileName(path), { type: mimeType });
    if (navigator.canShare?.({ files: [file] }))
      return navigator.share({ files: [file] }).catch(error => {
        // Closing the sheet is no failure.
        if (error.name !== 'AbortError') throw error;
      });
    save(file, file.name);
  },
  complain(text: string): void {
    window.alert(text);
  },
};
