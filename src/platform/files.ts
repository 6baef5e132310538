import { requireOptionalNativeModule } from 'expo';
import { getDocumentAsync } from 'expo-document-picker';
import { Directory, File, Paths } from 'expo-file-system';
import * as Sharing from 'expo-sharing';
import { Alert, PermissionsAndroid, Platform } from 'react-native';

const pathOf = (uri: string) => decodeURIComponent(uri.replace(/^file:\/\//, '').replace(/\/$/, ''));

/** A name may hold blanks, Turkish letters or "#": an address needs them written otherwise. */
const uriOf = (path: string) =>
  /^\w+:\/\//.test(path) ? path : `file://${path.split('/').map(encodeURIComponent).join('/')}`;

/** Outside the app's own folders Android lets a new file or folder only be made from the folder around it. */
const split = (path: string): [string, string] => {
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

const documents = pathOf(Paths.document.uri);
const android = Platform.OS === 'android';
const shared = android ? '/storage/emulated/0' : documents;
/** Android keeps the private folder under the application's id. */
const applicationId = /\/([^/]+)\/files$/.exec(documents)?.[1] ?? '';
/** The app's own module, see modules/downloads. It gives the name that the file has got. */
const downloads = requireOptionalNativeModule<{ keep(name: string, base64: string): Promise<string> }>(
  'Downloads',
);
const FROM_ANDROID_10 = 29;

const appFiles = (folder: string) => (android ? `${folder}/Android/data/${applicationId}/files` : folder);

export const files = {
  folders: {
    internal: documents,
    externalStorage: shared,
    mainBundlePath: pathOf(Paths.bundle.uri),
    cacheStorage: pathOf(Paths.cache.uri),
    externalDirectory: appFiles(shared),
  } as Record<string, string>,
  appFiles,
  /** For views that read a file by its address. */
  addressOf: uriOf,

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
    return Paths.info(uriOf(path)).exists;
  },
  async makeFolder(path: string): Promise<void> {
    if (path === '' || Paths.info(uriOf(path)).exists) return;
    const [parent, name] = split(path);
    await files.makeFolder(parent);
    new Directory(uriOf(parent)).createDirectory(name);
  },
  read(path: string): Promise<string> {
    return new File(uriOf(path)).base64();
  },
  /** What another part of the device has handed over. */
  readAddress: (address: string): Promise<string> => new File(address).base64(),
  async write(path: string, base64: string): Promise<void> {
    const file = new File(uriOf(path));
    const [parent, name] = split(path);
    const target = file.exists ? file : new Directory(uriOf(parent)).createFile(name, null);
    await target.write(base64, { encoding: 'base64' });
  },
  /** Into a Download folder, where the user finds it. Gives its path there, which may have another name. */
  async keep(path: string, base64: string): Promise<string> {
    const [folder, name] = split(path);
    if (android && folder === `${shared}/Download`) {
      if (downloads && Number(Platform.Version) >= FROM_ANDROID_10)
        return `${folder}/${await downloads.keep(name, base64)}`;
      await PermissionsAndroid.request(PermissionsAndroid.PERMISSIONS.WRITE_EXTERNAL_STORAGE);
    }
    await files.makeFolder(folder);
    await files.write(path, base64);
    return path;
  },
  async remove(path: string): Promise<void> {
    new File(uriOf(path)).delete();
  },
  async download(address: string, path: string): Promise<string> {
    await File.downloadFileAsync(address, new File(uriOf(path)), { idempotent: true });
    return path;
  },
  async preview(path: string, mimeType?: string): Promise<void> {
    const file = new File(uriOf(path));
    if (await file.canPreview({ mimeType })) await file.preview({ mimeType });
    else await Sharing.shareAsync(file.uri, { mimeType });
  },
  /** Hands the file to another app. */
  async share(path: string, mimeType?: string): Promise<void> {
    await Sharing.shareAsync(uriOf(path), { mimeType });
  },
  complain(text: string): void {
    Alert.alert(text);
  },
};
