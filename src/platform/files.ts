import { requireOptionalNativeModule } from 'expo';
import { getDocumentAsync } from 'expo-document-picker';
import { Directory, File, Paths } from 'expo-file-system';
import * as Sharing from 'expo-sharing';
import { Alert, PermissionsAndroid, Platform } from 'react-native';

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

const documents = uriToPath(Paths.document.uri);
const isAndroid = Platform.OS === 'android';
const sharedStorage = isAndroid ? '/storage/emulated/0' : documents;
/** Part of the path of Android's private folders. */
const applicationId = /\/([^/]+)\/files$/.exec(documents)?.[1] ?? '';
/** The app's own module, see modules/downloads. `keep` returns the name that the file was given. */
const downloads = requireOptionalNativeModule<{ keep(name: string, base64: string): Promise<string> }>(
  'Downloads',
);
const FROM_ANDROID_10 = 29;

/** Returns the app's own folder within a folder of the device's storage. */
const appFolderIn = (folder: string) =>
  isAndroid ? `${folder}/Android/data/${applicationId}/files` : folder;

/** Reads and writes files of the device. Contents are passed as Base64. */
export const files = {
  folders: {
    internal: documents,
    externalStorage: sharedStorage,
    mainBundlePath: uriToPath(Paths.bundle.uri),
    cacheStorage: uriToPath(Paths.cache.uri),
    externalDirectory: appFolderIn(sharedStorage),
  } as Record<string, string>,
  appFolderIn,
  /** Returns the address by which views and other libraries read a file. */
  uriOf: pathToUri,

  /** Lets the user choose a file of a type such as "image/*", and returns it. */
  async pick(type = '*/*'): Promise<PickedFile | undefined> {
    const [asset] = (await getDocumentAsync({ type })).assets ?? [];
    if (!asset) return undefined;
    const copy = new File(asset.uri);
    const base64 = await copy.base64();
    copy.delete();
    return { name: asset.name, type: asset.mimeType ?? '', size: asset.size ?? 0, base64 };
  },

  /** Whether there is a file or folder at this path. */
  async exists(path: string): Promise<boolean> {
    return Paths.info(pathToUri(path)).exists;
  },
  /** Creates a folder, and those around it where they are missing. Does nothing if it exists. */
  async createFolder(path: string): Promise<void> {
    if (path === '' || Paths.info(pathToUri(path)).exists) return;
    const [parent, name] = splitPath(path);
    await files.createFolder(parent);
    new Directory(pathToUri(parent)).createDirectory(name);
  },
  /** Returns a file's content. Rejects if there is no such file. */
  readBase64(path: string): Promise<string> {
    return new File(pathToUri(path)).base64();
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
  /**
   * Saves a file where the user finds it and returns its path. In Android's Download folder the system may give it
   * another name.
   */
  async saveForUser(path: string, base64: string): Promise<string> {
    const [folder, name] = splitPath(path);
    if (isAndroid && folder === `${sharedStorage}/Download`) {
      if (downloads && Number(Platform.Version) >= FROM_ANDROID_10)
        return `${folder}/${await downloads.keep(name, base64)}`;
      await PermissionsAndroid.request(PermissionsAndroid.PERMISSIONS.WRITE_EXTERNAL_STORAGE);
    }
    await files.createFolder(folder);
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
  /** Shows a text in a dialog of the system and doesn't wait for the user. */
  showAlert(text: string): void {
    Alert.alert(text);
  },
};
