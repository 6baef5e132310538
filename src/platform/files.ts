import { requireOptionalNativeModule } from 'expo';
import { getDocumentAsync } from 'expo-document-picker';
import { Directory, File, Paths } from 'expo-file-system';
import * as Sharing from 'expo-sharing';
import { Alert, PermissionsAndroid, Platform } from 'react-native';

const uriToPath = (uri: string) => decodeURIComponent(uri.replace(/^file:\/\//, '').replace(/\/$/, ''));

/** A name may hold blanks, Turkish letters or "#": an address needs them written otherwise. */
const pathToUri = (path: string) =>
  /^\w+:\/\//.test(path) ? path : `file://${path.split('/').map(encodeURIComponent).join('/')}`;

/** Outside the app's own folders Android lets a new file or folder only be made from the folder around it. */
const splitPath = (path: string): [string, string] => {
  const at = path.lastIndexOf('/');
  return [path.slice(0, at), path.slice(at + 1)];
};

export interface PickedFile {
  name: string;
  /** "application/pdf"; empty when the device doesn't know. */
  type: string;
  /** In bytes. */
  size: number;
  base64: string;
}

const documents = uriToPath(Paths.document.uri);
const isAndroid = Platform.OS === 'android';
const sharedStorage = isAndroid ? '/storage/emulated/0' : documents;
/** Android keeps the private folder under the application's id. */
const applicationId = /\/([^/]+)\/files$/.exec(documents)?.[1] ?? '';
/** The app's own module, see modules/downloads. It gives the name that the file has got. */
const downloads = requireOptionalNativeModule<{ keep(name: string, base64: string): Promise<string> }>(
  'Downloads',
);
const FROM_ANDROID_10 = 29;

const appFolderIn = (folder: string) =>
  isAndroid ? `${folder}/Android/data/${applicationId}/files` : folder;

export const files = {
  folders: {
    internal: documents,
    externalStorage: sharedStorage,
    mainBundlePath: uriToPath(Paths.bundle.uri),
    cacheStorage: uriToPath(Paths.cache.uri),
    externalDirectory: appFolderIn(sharedStorage),
  } as Record<string, string>,
  appFolderIn,
  /** For views that read a file by its address. */
  uriOf: pathToUri,

  /** Lets the user choose a file, "image/*" or of any kind; undefined when none was chosen. */
  async pick(type = '*/*'): Promise<PickedFile | undefined> {
    const [asset] = (await getDocumentAsync({ type })).assets ?? [];
    if (!asset) return undefined;
    const copy = new File(asset.uri);
    const base64 = await copy.base64();
    copy.delete();
    return { name: asset.name, type: asset.mimeType ?? '', size: asset.size ?? 0, base64 };
  },

  async exists(path: string): Promise<boolean> {
    return Paths.info(pathToUri(path)).exists;
  },
  async createFolder(path: string): Promise<void> {
    if (path === '' || Paths.info(pathToUri(path)).exists) return;
    const [parent, name] = splitPath(path);
    await files.createFolder(parent);
    new Directory(pathToUri(parent)).createDirectory(name);
  },
  readBase64(path: string): Promise<string> {
    return new File(pathToUri(path)).base64();
  },
  /** What another part of the device has handed over. */
  readUri: (uri: string): Promise<string> => new File(uri).base64(),
  async writeBase64(path: string, base64: string): Promise<void> {
    const file = new File(pathToUri(path));
    const [parent, name] = splitPath(path);
    const target = file.exists ? file : new Directory(pathToUri(parent)).createFile(name, null);
    await target.write(base64, { encoding: 'base64' });
  },
  /** Into a Download folder, where the user finds it. Gives its path there, which may have another name. */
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
  async deleteFile(path: string): Promise<void> {
    new File(pathToUri(path)).delete();
  },
  async download(url: string, path: string): Promise<string> {
    await File.downloadFileAsync(url, new File(pathToUri(path)), { idempotent: true });
    return path;
  },
  async preview(path: string, mimeType?: string): Promise<void> {
    const file = new File(pathToUri(path));
    if (await file.canPreview({ mimeType })) await file.preview({ mimeType });
    else await Sharing.shareAsync(file.uri, { mimeType });
  },
  /** Hands the file to another app. */
  async share(path: string, mimeType?: string): Promise<void> {
    await Sharing.shareAsync(pathToUri(path), { mimeType });
  },
  showAlert(text: string): void {
    Alert.alert(text);
  },
};
