import * as ImagePicker from 'expo-image-picker';
import { Platform } from 'react-native';
import { files, type PickedFile } from './files';
import { shrinkImage } from './shrinkImage';

/** A picture as the library or the camera hands it over. */
export type PickedImage = Pick<ImagePicker.ImagePickerAsset, 'uri' | 'fileName' | 'mimeType'>;

const imagesIn = (result: ImagePicker.ImagePickerResult): PickedImage[] => result.assets ?? [];

/** What the user picks from the library: as many as wanted, none when the user leaves it. */
export const pickImages = async (several = true): Promise<PickedImage[]> =>
  imagesIn(
    await ImagePicker.launchImageLibraryAsync({
      mediaTypes: ['images'],
      quality: 1,
      allowsMultipleSelection: several,
    }),
  );

/**
 * Else the app's own camera screen takes the picture. A browser has no other; on Android the camera's app may push this one
 * out of memory, and the picture would be lost.
 */
export const hasCameraApp = Platform.OS === 'ios';

export async function takeImageWithCameraApp(): Promise<PickedImage | undefined> {
  await ImagePicker.requestCameraPermissionsAsync();
  return imagesIn(await ImagePicker.launchCameraAsync({ mediaTypes: ['images'], quality: 1 }))[0];
}

const TYPES: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
};

const byteCountOf = (base64: string) => Math.floor((base64.replace(/=+$/, '').length * 3) / 4);

/** A picture as it is. */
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

/** The longer side of a photographed paper whose small print can still be read. */
const MAX_SIDE_PX = 2400;
/** In bytes: what is no larger goes out as it is. */
const SMALL_FILE_BYTES = 500_000;

/** A picture as a file that a slow line can take: a camera's photo has a tenth of its size, and a paper stays readable. */
export async function readImageForUpload(image: PickedImage): Promise<PickedFile> {
  const file = await readImage(image);
  const isDisplayable = Object.values(TYPES).includes(file.type);
  if (isDisplayable && file.size <= SMALL_FILE_BYTES) return file;
  const base64 = await shrinkImage(image.uri, MAX_SIDE_PX, 0.7).catch(() => '');
  if (!base64 || (isDisplayable && byteCountOf(base64) >= file.size)) return file;
  const name = `${file.name.replace(/\.[^.]*$/, '')}.jpg`;
  return { name, type: 'image/jpeg', size: byteCountOf(base64), base64 };
}
