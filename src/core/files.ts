import { Platform } from 'react-native';
import { decodeBytes, fromBase64, toBase64 } from '@/platform/codePages';
import { files } from '@/platform/files';

type FolderKind = 'internal' | 'externalStorage' | 'mainBundlePath' | 'cacheStorage' | 'externalDirectory';
type TextEncoding = 'base64' | 'cp857' | 'utf8';

/** Control characters, and marks for writing direction, which show "faturafdp.exe" as "faturaexe.pdf". */
const INVISIBLE = /[\p{Cc}\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/gu;

/**
 * Returns a file name to be shown or saved: without invisible characters, and without folders, "a.pdf" for
 * "../../a.pdf", as names from outside must not lead into other folders. "dosya" if nothing is left.
 */
export function safeFileName(name: string): string {
  const last = name.split(/[\\/]/).pop()!.replace(INVISIBLE, '').trim();
  return /^\.*$/.test(last) ? 'dosya' : last;
}

/** Returns the path of a folder of the device. Throws if this device has none of that kind. */
const folderOf = (kind: FolderKind): string => {
  const folder = files.folders[kind];
  if (folder === undefined) throw new Error(`${kind}: unknown folder`);
  return folder;
};

/** Files on the device, and the encodings in which the server sends texts. */
export class FileHelper {
  /** Returns the path of a folder of the device. Undefined if it has none of that kind. */
  static getFileTarget(kind: FolderKind): string | undefined {
    return files.folders[kind];
  }

  /** Returns whether a folder has a file of this name. */
  static async isFileExist(kind: FolderKind, name: string): Promise<boolean> {
    return files.exists(`${folderOf(kind)}/${safeFileName(name)}`);
  }

  /** Creates a folder. */
  static createDirectory(path: string): Promise<void> {
    return files.createFolder(path.replace(/\/$/, ''));
  }

  /**
   * Reads a file and calls `onRead` with its text, or its Base64 for the encoding "base64". If it can't be read, shows
   * that in a dialog and doesn't call `onRead`.
   */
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

  /** Reads a file and returns its text, or Base64 for the encoding "base64". Rejects if it can't be read. */
  static async readFileFromTargetPath(path: string, encoding: TextEncoding): Promise<string> {
    const content = await files.readBase64(path);
    return encoding === 'base64' ? content : FileHelper.decodeText(content, encoding);
  }

  /** Writes a file from Base64 into a folder. Rejects if that fails. */
  static async writeFile(kind: FolderKind, base64: string, name: string): Promise<void> {
    await files.writeBase64(`${folderOf(kind)}/${safeFileName(name)}`, base64);
  }

  /** Writes a file from Base64 into the app's own part of a folder. Rejects if that fails. */
  static async writeFileToAppFiles(kind: FolderKind, base64: string, name: string): Promise<void> {
    const folder = files.appFolderIn(folderOf(kind));
    await files.createFolder(folder);
    await files.writeBase64(`${folder}/${safeFileName(name)}`, base64);
  }

  /** Deletes a file. Does nothing if there is none, or if that fails. */
  static async deleteFile(path: string): Promise<void> {
    try {
      await files.deleteFile(path);
    } catch (error) {
      console.debug('deleteFile', error);
    }
  }

  /**
   * Saves a file from Base64 in the Download folder, where the user finds it. Returns its path; the device may have
   * changed the name. False if it couldn't be written; the caller tells the user.
   */
  static async saveFile(kind: FolderKind, base64: string, name: string): Promise<string | false> {
    try {
      return await files.saveForUser(`${folderOf(kind)}/Download/${safeFileName(name)}`, base64);
    } catch (error) {
      console.debug('saveFile', error);
      return false;
    }
  }

  /**
   * Writes a temporary file from Base64, to be shown, printed or shared, and returns its path. Opens no viewer.
   * Undefined if it can't be written; the caller tells the user. Always uses the cache folder, which needs no
   * permission.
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

  /** Shows a file in the device's viewer; a browser downloads it. Rejects if that fails. */
  static previewDocument(path: string, type?: string): Promise<void> {
    return files.preview(path, type);
  }

  /** Downloads a file from an address into a folder and returns its path. Rejects if that fails. */
  static async dlFile(kind: FolderKind, name: string, address: string): Promise<string> {
    return files.download(address, `${folderOf(kind)}/${safeFileName(name)}`);
  }

  /**
   * Returns the text in a Base64 content; for "base64" one character per byte. On an iPhone the form feeds of "cp857"
   * become blanks.
   */
  static decodeText(base64: string, encoding: TextEncoding): string {
    if (encoding === 'base64') return atob(base64);
    if (encoding === 'utf8') return new TextDecoder().decode(fromBase64(base64));
    const text = decodeBytes(fromBase64(base64), 857);
    // iOS shows a form feed and the character after it as boxes.
    return Platform.OS === 'ios' ? text.replace(/\f+[^\f]?/g, found => ' '.repeat(blanks(found))) : text;
  }

  /** Returns a text as Base64. */
  static encodeText(text: string, encoding: 'base64' | 'utf8'): string {
    return encoding === 'base64' ? btoa(text) : toBase64(new TextEncoder().encode(text));
  }
}

/** Returns how many blanks replace these form feeds. */
const blanks = (found: string) => found.split('\f').length;
