import * as ImagePicker from 'expo-image-picker';
import { Platform } from 'react-native';
import { files, type PickedFile } from './files';
import { shrinkImage } from './shrinkImage';

/** An image as the image library or the camera hands it over. */
export type PickedImage = Pick<ImagePicker.ImagePickerAsset, 'uri' | 'fileName' | 'mimeType'>;

const imagesIn = (result: ImagePicker.ImagePickerResult): PickedImage[] => result.assets ?? [];

/** Lets the user choose images from the device's library, only one with `multiple` false. [] if he chooses none. */
export const pickImages = async ({ multiple = true } = {}): Promise<PickedImage[]> =>
  imagesIn(
    await ImagePicker.launchImageLibraryAsync({
      mediaTypes: ['images'],
      quality: 1,
      allowsMultipleSelection: multiple,
    }),
  );

/**
 * Whether the device's own camera app takes the pictures, on iOS only. Elsewhere the screen `NuvCamera` does: browsers
 * have no camera app, and Android may end this app while the camera's is open, which would lose the picture.
 */
export const hasCameraApp = Platform.OS === 'ios';

/**
 * Opens the device's camera app, after asking for permission, and returns the picture. Undefined if the user takes
 * none; rejects without permission.
 */
export async function takeImageWithCameraApp(): Promise<PickedImage | undefined> {
  await ImagePicker.requestCameraPermissionsAsync();
  return imagesIn(await ImagePicker.launchCameraAsync({ mediaTypes: ['images'], quality: 1 }))[0];
}

const TYPES: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
};

/** Returns how many bytes a Base64 text stands for. */
const byteCountOf = (base64: string) => Math.floor((base64.replace(/=+$/, '').length * 3) / 4);

/**
 * Reads an image and returns it as a file, its content unchanged; "foto.jpg" if it has no name. Rejects if it can't be
 * read.
 */
async function readImage({ uri, fileName, mimeType }: PickedImage): Promise<PickedFile> {
  const [, typeInUri, base64] = /^data:([^;,]*)[^,]*,(.*)$/s.exec(uri) ?? [
    undefined,
    undefined,
    await files.readUri(uri),
  ];
  const nameInUri = uri.startsWith('data:') || uri.startsWith('blob:') ? '' : uri.split('/').pop()!;
  const name = fileName || decodeURIComponent(nameInUri) || 'foto.jpg';
  const ending = name.split('.').pop()!.toLowerCase();
  return {
    name,
    type: mimeType || typeInUri || TYPES[ending] || '',
    size: byteCountOf(base64!),
    base64: base64!,
  };
}

/** The longer side of an image in which the small print of a photographed paper can still be read. */
const MAX_SIDE_PX = 2400;
/** Images up to this size are sent as they are. */
const SMALL_FILE_BYTES = 500_000;

/**
 * Reads an image and returns it as a file small enough for a slow connection: a JPEG of at most 2400 pixels a side.
 * JPEG and PNG files that are small already stay as they are, as does an image that can't be shrunk. Rejects if the
 * image can't be read.
 */
export async function readImageForUpload(image: PickedImage): Promise<PickedFile> {
  const file = await readImage(image);
  const isDisplayable = Object.values(TYPES).includes(file.type);
  if (isDisplayable && file.size <= SMALL_FILE_BYTES) return file;
  const base64 = await shrinkImage(image.uri, MAX_SIDE_PX, 0.7).catch(() => '');
  if (!base64 || (isDisplayable && byteCountOf(base64) >= file.size)) return file;
  const name = `${file.name.replace(/\.[^.]*$/, '')}.jpg`;
  return { name, type: 'image/jpeg', size: byteCountOf(base64), base64 };
}
