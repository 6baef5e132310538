import { Platform } from 'react-native';
import { decodeBytes, fromBase64, toBase64 } from '@/platform/codePages';
import { files } from '@/platform/files';

type FolderKind = 'internal' | 'externalStorage' | 'mainBundlePath' | 'cacheStorage' | 'externalDirectory';
type TextEncoding = 'base64' | 'cp857' | 'utf8';

/** Names of attachments and reports come from outside: they must not lead out of the folder they are put in. */
export function safeFileName(name: string): string {
  const last = name
    .split(/[\\/]/)
    .pop()!
    .replace(/\p{Cc}/gu, '')
    .trim();
  return /^\.*$/.test(last) ? 'dosya' : last;
}

const folderOf = (kind: FolderKind): string => {
  const folder = files.folders[kind];
  if (folder === undefined) throw new Error(`${kind}: unknown folder`);
  return folder;
};

/** Folders and files of the device, and the encodings in which the server sends texts. */
export class FileHelper {
  static getFileTarget(kind: FolderKind): string | undefined {
    return files.folders[kind];
  }

  static async isFileExist(kind: FolderKind, name: string): Promise<boolean> {
    return files.exists(`${folderOf(kind)}/${safeFileName(name)}`);
  }

  static createDirectory(path: string): Promise<void> {
    return files.createFolder(path.replace(/\/$/, ''));
  }

  static async readFile(
    kind: FolderKind,
    name: string,
    encoding: TextEncoding,
    onRead: (content: string) => void,
  ): Promise<void> {
    let content: string;
    try {
      content = await FileHelper.readFileFromTargetPath(`${folderOf(kind)}/${safeFileName(name)}`, encoding);
    } catch (error) {
      files.showAlert(String(error));
      return;
    }
    onRead(content);
  }

  /** "base64" gives the content as Base64, the others the text. */
  static async readFileFromTargetPath(path: string, encoding: TextEncoding): Promise<string> {
    const content = await files.readBase64(path);
    return encoding === 'base64' ? content : FileHelper.decodeText(content, encoding);
  }

  static async writeFile(kind: FolderKind, base64: string, name: string): Promise<void> {
    await files.writeBase64(`${folderOf(kind)}/${safeFileName(name)}`, base64);
  }

  static async writeFileToAppFiles(kind: FolderKind, base64: string, name: string): Promise<void> {
    const folder = files.appFolderIn(folderOf(kind));
    await files.createFolder(folder);
    await files.writeBase64(`${folder}/${safeFileName(name)}`, base64);
  }

  static async deleteFile(path: string): Promise<void> {
    try {
      await files.deleteFile(path);
    } catch (error) {
      console.debug('deleteFile', error);
    }
  }

  /** Into the Download folder, where the user finds it. Gives the path, or false when nothing was written. */
  static async saveFile(kind: FolderKind, base64: string, name: string): Promise<string | false> {
    try {
      return await files.saveForUser(`${folderOf(kind)}/Download/${safeFileName(name)}`, base64);
    } catch (error) {
      console.debug('saveFile', error);
      return false;
    }
  }

  /**
   * For another app to print or share. Always the cache folder: it needs no permission, other apps get the file
   * from there, and the device clears it.
   */
  static async saveFilePdfViewer(
    _kind: FolderKind,
    base64: string,
    name: string,
  ): Promise<string | undefined> {
    try {
      const path = `${folderOf('cacheStorage')}/${safeFileName(name)}`;
      await files.writeBase64(path, base64);
      return path;
    } catch (error) {
      console.debug('saveFilePdfViewer', error);
      return undefined;
    }
  }

  static previewDocument(path: string, type?: string): Promise<void> {
    return files.preview(path, type);
  }

  /** Resolves with the path when the file is there. */
  static async dlFile(kind: FolderKind, name: string, address: string): Promise<string> {
    return files.download(address, `${folderOf(kind)}/${safeFileName(name)}`);
  }

  static decodeText(base64: string, encoding: TextEncoding): string {
    if (encoding === 'base64') return atob(base64);
    if (encoding === 'utf8') return new TextDecoder().decode(fromBase64(base64));
    const text = decodeBytes(fromBase64(base64), 857);
    // A form feed and the character behind it would show as two boxes on iOS.
    return Platform.OS === 'ios' ? text.replace(/\f+[^\f]?/g, found => ' '.repeat(blanks(found))) : text;
  }

  static encodeText(text: string, encoding: 'base64' | 'utf8'): string {
    return encoding === 'base64' ? btoa(text) : toBase64(new TextEncoder().encode(text));
  }
}

/** One per form feed and one for what follows the last, also at the end of the text. */
const blanks = (found: string) => found.split('\f').length;
