import { Platform } from 'react-native';
import { decodeBytes, fromBase64 } from '@/platform/codePages';
import { files } from '@/platform/files';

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

/** Files on the device, and the encoding of older texts. */
export class FileHelper {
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
  static async saveFile(base64: string, name: string): Promise<string | false> {
    try {
      return await files.saveForUser(safeFileName(name), base64);
    } catch (error) {
      console.debug('saveFile', error);
      return false;
    }
  }

  /**
   * Writes a temporary file from Base64, to be shown, printed or shared, and returns its path. Opens no viewer.
   * Undefined if it can't be written; the caller tells the user.
   */
  static async saveFilePdfViewer(base64: string, name: string): Promise<string | undefined> {
    try {
      const path = temporaryPath(name);
      await files.writeBase64(path, base64);
      return path;
    } catch (error) {
      console.debug('saveFilePdfViewer', error);
      return undefined;
    }
  }

  /** Downloads a temporary file from an address and returns its path. Rejects if that fails. */
  static dlFile(name: string, address: string): Promise<string> {
    return files.download(address, temporaryPath(name));
  }

  /**
   * Returns the text in a Base64 content in code page 857. On an iPhone its form feeds become blanks.
   */
  static decodeText(base64: string): string {
    const text = decodeBytes(fromBase64(base64), 857);
    // iOS shows a form feed and the character after it as boxes.
    return Platform.OS === 'ios' ? text.replace(/\f+[^\f]?/g, found => ' '.repeat(blanks(found))) : text;
  }
}

/** Returns the path of a temporary file. */
const temporaryPath = (name: string) => `${files.cacheFolder}/${safeFileName(name)}`;

/** Returns how many blanks replace these form feeds. */
const blanks = (found: string) => found.split('\f').length;
