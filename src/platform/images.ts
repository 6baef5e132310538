import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';
import * as ImagePicker from 'expo-image-picker';
import { Platform } from 'react-native';
import { files, type PickedFile } from './files';

const first = (result: ImagePicker.ImagePickerResult): string | undefined =>
  result.canceled ? undefined : result.assets[0]?.uri;

/** Address of the picture that the user picks; undefined when the user leaves the library. */
export const pickImage = async (): Promise<string | undefined> =>
  first(await ImagePicker.launchImageLibraryAsync({ mediaTypes: ['images'] }));

/** A browser has no camera app; there the app's own camera screen takes the picture. */
export const hasCameraApp = Platform.OS !== 'web';

async function fromCamera(quality: number): Promise<ImagePicker.ImagePickerResult> {
  await ImagePicker.requestCameraPermissionsAsync();
  return ImagePicker.launchCameraAsync({ mediaTypes: ['images'], quality });
}

export const takeImage = async (): Promise<string | undefined> => first(await fromCamera(0.5));

const TYPES: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
};

/** A picture at an address as a file, as it is: papers are photographed to be read. */
export async function imageFile({
  uri,
  fileName,
  mimeType,
}: Pick<ImagePicker.ImagePickerAsset, 'uri' | 'fileName' | 'mimeType'>): Promise<PickedFile> {
  const [, given, base64] = /^data:([^;,]*)[^,]*,(.*)$/s.exec(uri) ?? [
    undefined,
    undefined,
    await files.readAddress(uri),
  ];
  const known = uri.startsWith('data:') || uri.startsWith('blob:') ? '' : uri.split('/').pop()!;
  const name = fileName || decodeURIComponent(known) || `foto-${Date.now()}.jpg`;
  const ending = name.split('.').pop()!.toLowerCase();
  return {
    name,
    type: mimeType || given || TYPES[ending] || '',
    size: Math.floor((base64!.replace(/=+$/, '').length * 3) / 4),
    base64: base64!,
  };
}

const asFile = (result: ImagePicker.ImagePickerResult): Promise<PickedFile> | undefined =>
  result.canceled || !result.assets[0] ? undefined : imageFile(result.assets[0]);

export const pickImageFile = async (): Promise<PickedFile | undefined> =>
  asFile(await ImagePicker.launchImageLibraryAsync({ mediaTypes: ['images'], quality: 1 }));

export const takeImageFile = async (): Promise<PickedFile | undefined> => asFile(await fromCamera(1));

/** Fits into a square, never enlarged; Base64 of a JPEG without prefix, empty when none could be written. */
export async function shrinkImage(address: string, side: number): Promise<string> {
  const image = await ImageManipulator.manipulate(address).renderAsync();
  const factor = Math.min(1, side / Math.max(image.width, image.height));
  const size = { width: Math.round(image.width * factor), height: Math.round(image.height * factor) };
  const small = await ImageManipulator.manipulate(image).resize(size).renderAsync();
  const { base64 } = await small.saveAsync({ format: SaveFormat.JPEG, compress: 0.8, base64: true });
  return (base64 ?? '').replace(/^data:[^,]*,/, '');
}
