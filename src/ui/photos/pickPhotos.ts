import { currentTime, dayOf, formatDay, formatTimeWithSeconds } from '@/core/days';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import type { PickedFile } from '@/platform/files';
import {
  hasCameraApp,
  type PickedImage,
  pickImages,
  readImageForUpload,
  takeImageWithCameraApp,
} from '@/platform/images';
import { pickOption } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';

export const photoSources = [
  ['gallery', 'Kütüphaneden Seç', 'image'],
  ['camera', 'Kameradan Çek', 'camera-plus'],
] as const;
export type PhotoSource = (typeof photoSources)[number][0];

/** Shown when the camera isn't permitted, or a chosen file is no picture. */
const FAILURE_TEXTS = {
  gallery: 'Yalnızca resim dosyaları seçilebilir.',
  camera: 'Kamera açılamadı, iznini kontrol edin.',
};

/**
 * Lets the user choose images from the library, or take one with the camera. Returns them as the device gives them, not
 * yet shrunk, and sends nothing. [] if he chooses none, or after telling him that it failed.
 */
export async function pickPhotos(source: PhotoSource, { multiple = true } = {}): Promise<PickedImage[]> {
  try {
    if (source === 'gallery') return await pickImages({ multiple });
    const uri = hasCameraApp ? undefined : await navigation.openScreen<string>('NuvCamera');
    const taken = hasCameraApp ? await takeImageWithCameraApp() : uri && { uri };
    return taken ? [taken] : [];
  } catch {
    infoPanel.updatePanel(FAILURE_TEXTS[source], 'Warning');
    return [];
  }
}

/** Asks the user whether he wants the library or the camera. Undefined if he leaves. */
export const askPhotoSource = (): Promise<PhotoSource | undefined> =>
  pickOption<PhotoSource>({
    title: 'Seçim Yapınız',
    options: photoSources.map(([key, text]) => [key, text] as const),
  });

/** Returns whether a file name was made up by a device, such as "1000012345.jpg" or "6F9619FF-8B86-D011.jpeg". */
const isGeneratedName = (name: string) => /^(foto|[\da-f-]+)\.\w+$/i.test(name);

/**
 * Returns the name under which a photo is sent: its own, or "Foto 24.12.2026 14.05.33.jpg" if a device made that up.
 * `index` is the photo's place among those picked together, from 0: the second one then ends with "(2).jpg".
 */
function photoFileName(name: string, index: number): string {
  const at = currentTime();
  const again = index ? ` (${index + 1})` : '';
  const ending = name.split('.').pop()!.toLowerCase();
  return isGeneratedName(name)
    ? `Foto ${formatDay(dayOf(at))} ${formatTimeWithSeconds(at).replaceAll(':', '.')}${again}.${ending}`
    : name;
}

/**
 * Lets the user choose or take photos, and returns them as files small enough to be sent; sends nothing. [] if he
 * cancels, or after telling him that it failed; also if only one of them can't be read.
 */
export async function pickPhotoFiles(source: PhotoSource, { multiple = true } = {}): Promise<PickedFile[]> {
  const images = await pickPhotos(source, { multiple });
  if (!images.length) return [];
  try {
    return (await waitWithProgress('Fotoğraf hazırlanıyor', prepareFiles(images))) ?? [];
  } catch {
    infoPanel.updatePanel('Dosya açılamadı!', 'Error');
    return [];
  }
}

/**
 * Returns the images as files small enough to be sent. Works on one after the other, because each needs much memory.
 * Rejects if one can't be read.
 */
async function prepareFiles(images: PickedImage[]): Promise<PickedFile[]> {
  const made: PickedFile[] = [];
  for (const [place, image] of images.entries()) {
    const file = await readImageForUpload(image);
    made.push({ ...file, name: photoFileName(file.name, place) });
  }
  return made;
}
