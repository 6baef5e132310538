import { ImageManipulator, SaveFormat } from 'expo-image-manipulator';
import * as ImagePicker from 'expo-image-picker';
import { Platform } from 'react-native';

const first = (result: ImagePicker.ImagePickerResult): string | undefined =>
  result.canceled ? undefined : result.assets[0]?.uri;

/** Address of the picture that the user picks; undefined when the user leaves the library. */
export const pickImage = async (): Promise<string | undefined> =>
  first(await ImagePicker.launchImageLibraryAsync({ mediaTypes: ['images'] }));

/** A browser has no camera app; there the app's own camera screen takes the picture. */
export const hasCameraApp = Platform.OS !== 'web';

export async function takeImage(): Promise<string | undefined> {
  await ImagePicker.requestCameraPermissionsAsync();
  return first(await ImagePicker.launchCameraAsync({ mediaTypes: ['images'], quality: 0.5 }));
}

/** Fits into a square, never enlarged; Base64 of a JPEG without prefix, empty when none could be written. */
export async function shrinkImage(address: string, side: number): Promise<string> {
  const image = await ImageManipulator.manipulate(address).renderAsync();
  const factor = Math.min(1, side / Math.max(image.width, image.height));
  const size = { width: Math.round(image.width * factor), height: Math.round(image.height * factor) };
  const small = await ImageManipulator.manipulate(image).resize(size).renderAsync();
  const { base64 } = await small.saveAsync({ format: SaveFormat.JPEG, compress: 0.8, base64: true });
  return (base64 ?? '').replace(/^data:[^,]*,/, '');
}
