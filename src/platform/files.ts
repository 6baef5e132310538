import { requireOptionalNativeModule } from 'expo';
import { getDocumentAsync } from 'expo-document-picker';
import { Directory, File, Paths } from 'expo-file-system';
import * as Sharing from 'expo-sharing';
import { PermissionsAndroid, Platform } from 'react-native';

/** Returns the path of a "file://" address, decoded. */
const uriToPath = (uri: string) => decodeURIComponent(uri.replace(/^file:\/\//, '').replace(/\/$/, ''));

/** Returns the address of a path, with blanks, Turkish letters and "#" encoded. Returns an address unchanged. */
const pathToUri = (path: string) =>
  /^\w+:\/\//.test(path) ? path : `file://${path.split('/').map(encodeURIComponent).join('/')}`;

/**
 * Returns a path's folder and name. Outside the app's own folders Android creates files and folders only through the
 * folder around them.
 */
const splitPath = (path: string): [string, string] => {
  const at = path.lastIndexOf('/');
  return [path.slice(0, at), path.slice(at + 1)];
};

export interface PickedFile {
  name: string;
  /** MIME type, such as "application/pdf"; empty if the device doesn't know it. */
  type: string;
  /** In bytes. */
  size: number;
  base64: string;
}

const isAndroid = Platform.OS === 'android';
/** Where the user finds what he has saved. */
const downloadFolder = `${isAndroid ? '/storage/emulated/0' : uriToPath(Paths.document.uri)}/Download`;
/** The app's own module, see modules/downloads. `keep` returns the name that the file was given. */
const downloads = requireOptionalNativeModule<{ keep(name: string, base64: string): Promise<string> }>(
  'Downloads',
);
const FROM_ANDROID_10 = 29;

/** Reads and writes files of the device. Contents are passed as Base64. */
export const files = {
  /** For temporary files. The system may delete them. */
  cacheFolder: uriToPath(Paths.cache.uri),
  /** Returns the address by which views and other libraries read a file. */
  uriOf: pathToUri,

  /** Lets the user choose a file, and returns it. */
  async pick(): Promise<PickedFile | undefined> {
    const [asset] = (await getDocumentAsync()).assets ?? [];
    if (!asset) return undefined;
    const copy = new File(asset.uri);
    const base64 = await copy.base64();
    copy.delete();
    return { name: asset.name, type: asset.mimeType ?? '', size: asset.size ?? 0, base64 };
  },

  /** Returns the content of a file that another app or the system has handed over by its address. */
  readUri: (uri: string): Promise<string> => new File(uri).base64(),
  /** Creates a file, or replaces its content. */
  async writeBase64(path: string, base64: string): Promise<void> {
    const file = new File(pathToUri(path));
    const [parent, name] = splitPath(path);
    const target = file.exists ? file : new Directory(pathToUri(parent)).createFile(name, null);
    await target.write(base64, { encoding: 'base64' });
  },
  /** Saves a file in the Download folder and returns its path. Android may give it another name. */
  async saveForUser(name: string, base64: string): Promise<string> {
    if (isAndroid) {
      if (downloads && Number(Platform.Version) >= FROM_ANDROID_10)
        return `${downloadFolder}/${await downloads.keep(name, base64)}`;
      await PermissionsAndroid.request(PermissionsAndroid.PERMISSIONS.WRITE_EXTERNAL_STORAGE);
    }
    const [parent, folder] = splitPath(downloadFolder);
    if (!Paths.info(pathToUri(downloadFolder)).exists)
      new Directory(pathToUri(parent)).createDirectory(folder);
    const path = `${downloadFolder}/${name}`;
    await files.writeBase64(path, base64);
    return path;
  },
  /** Deletes a file. Rejects if there is none. */
  async deleteFile(path: string): Promise<void> {
    new File(pathToUri(path)).delete();
  },
  /** Downloads a URL into a file, replacing what was there, and returns the file's path. */
  async download(url: string, path: string): Promise<string> {
    await File.downloadFileAsync(url, new File(pathToUri(path)), { idempotent: true });
    return path;
  },
  /** Shows a file in the device's viewer. Opens the share dialog for files that it can't show. */
  async preview(path: string, mimeType?: string): Promise<void> {
    const file = new File(pathToUri(path));
    if (await file.canPreview({ mimeType })) await file.preview({ mimeType });
    else await Sharing.shareAsync(file.uri, { mimeType });
  },
  /** Opens the share dialog, with which the user hands the file to another app. */
  async share(path: string, mimeType?: string): Promise<void> {
    await Sharing.shareAsync(pathToUri(path), { mimeType });
  },
};
