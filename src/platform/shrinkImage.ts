import { requireOptionalNativeModule } from 'expo';
import { ImageManipulator, type ImageRef, SaveFormat } from 'expo-image-manipulator';

/** The app's own module, see modules/pictures. */
const pictures = requireOptionalNativeModule<{ jpeg(picture: ImageRef, quality: number): Promise<string> }>(
  'Pictures',
);

/**
 * Returns an image as a Base64 JPEG without prefix, its longer side at most `maxSide` pixels; a small image isn't
 * enlarged. "" if no JPEG could be written. Rejects if the image can't be read.
 */
export async function shrinkImage(uri: string, maxSide: number, quality = 0.8): Promise<string> {
  const image = await ImageManipulator.manipulate(uri).renderAsync();
  const factor = Math.min(1, maxSide / Math.max(image.width, image.height));
  const size = { width: Math.round(image.width * factor), height: Math.round(image.height * factor) };
  const small = await ImageManipulator.manipulate(image).resize(size).renderAsync();
  // Transparent parts become black in a JPEG, unless there is a colour under them.
  const onWhite = await pictures?.jpeg(small, Math.round(quality * 100)).catch(() => undefined);
  if (onWhite) return onWhite;
  const { base64 } = await small.saveAsync({ format: SaveFormat.JPEG, compress: quality, base64: true });
  return base64 ?? '';
}
