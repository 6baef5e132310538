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
  ['gallery', 'Kütüphaneden Seç', 'image-outline'],
  ['camera', 'Kameradan Çek', 'camera-plus-outline'],
] as const;
export type PhotoSource = (typeof photoSources)[number][0];

/** Without the permission to the camera, or for a file that is no picture. */
const FAILURE_TEXTS = {
  gallery: 'Yalnızca resim dosyaları seçilebilir.',
  camera: 'Kamera açılamadı, iznini kontrol edin.',
};

/** From the library as many as the user picks, from the camera one. */
export async function pickPhotos(source: PhotoSource, several = true): Promise<PickedImage[]> {
  try {
    if (source === 'gallery') return await pickImages(several);
    const uri = hasCameraApp ? undefined : await navigation.openScreen<string>('NuvCamera');
    const taken = hasCameraApp ? await takeImageWithCameraApp() : uri && { uri };
    return taken ? [taken] : [];
  } catch {
    infoPanel.updatePanel(FAILURE_TEXTS[source], 'Warning');
    return [];
  }
}

export const askPhotoSource = (): Promise<PhotoSource | undefined> =>
  pickOption<PhotoSource>({
    title: 'Seçim Yapınız',
    options: photoSources.map(([key, text]) => [key, text] as const),
  });

/** "1000012345.jpg", "6F9619FF-8B86-D011.jpeg": devices give names that say nothing. */
const isGeneratedName = (name: string) => /^(foto|[\da-f-]+)\.\w+$/i.test(name);

/** "Foto 24.12.2026 14.05.33.jpg", the next one "… (2).jpg" */
function photoFileName(name: string, index: number, at = currentTime()): string {
  const again = index ? ` (${index + 1})` : '';
  const ending = name.split('.').pop()!.toLowerCase();
  return isGeneratedName(name)
    ? `Foto ${formatDay(dayOf(at))} ${formatTimeWithSeconds(at).replaceAll(':', '.')}${again}.${ending}`
    : name;
}

/** Photos as files, ready to be sent; none when the user thinks better of it. */
export async function pickPhotoFiles(source: PhotoSource, several = true): Promise<PickedFile[]> {
  const images = await pickPhotos(source, several);
  if (!images.length) return [];
  const made = await waitWithProgress('Fotoğraf hazırlanıyor', prepareFiles(images));
  return made ?? [];
}

/** One after the other: each takes as much memory as a camera's picture has. */
async function prepareFiles(images: PickedImage[]): Promise<PickedFile[]> {
  const made: PickedFile[] = [];
  for (const [place, image] of images.entries()) {
    const file = await readImageForUpload(image);
    made.push({ ...file, name: photoFileName(file.name, place) });
  }
  return made;
}
