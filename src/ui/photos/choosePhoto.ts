import { currentTime, dayOf, formatDay, formatTimeWithSeconds } from '@/core/days';
import { infoPanel } from '@/core/infoPanel';
import { navigation } from '@/core/navigation';
import type { PickedFile } from '@/platform/files';
import { hasCameraApp, imageFile, type PickedImage, pickImages, takeImage } from '@/platform/images';
import { pickOption } from '../dialogs/dialogs';
import { waitWithProgress } from '../dialogs/during';

export const photoSources = [
  ['gallery', 'Kütüphaneden Seç', 'image-outline'],
  ['camera', 'Kameradan Çek', 'camera-plus-outline'],
] as const;
export type PhotoSource = (typeof photoSources)[number][0];

/** Without the permission to the camera, or for a file that is no picture. */
const FAILED = {
  gallery: 'Yalnızca resim dosyaları seçilebilir.',
  camera: 'Kamera açılamadı, iznini kontrol edin.',
};

/** From the library as many as the user picks, from the camera one. */
export async function takePhotos(source: PhotoSource, several = true): Promise<PickedImage[]> {
  try {
    if (source === 'gallery') return await pickImages(several);
    const uri = hasCameraApp ? undefined : await navigation.openScreen<string>('NuvCamera');
    const taken = hasCameraApp ? await takeImage() : uri && { uri };
    return taken ? [taken] : [];
  } catch {
    infoPanel.updatePanel(FAILED[source], 'Warning');
    return [];
  }
}

export const askPhotoSource = (): Promise<PhotoSource | undefined> =>
  pickOption<PhotoSource>({
    title: 'Seçim Yapınız',
    options: photoSources.map(([key, text]) => [key, text] as const),
  });

/** "1000012345.jpg", "6F9619FF-8B86-D011.jpeg": devices give names that say nothing. */
const saysNothing = (name: string) => /^(foto|[\da-f-]+)\.\w+$/i.test(name);

/** "Foto 24.12.2026 14.05.33.jpg", the next one "… (2).jpg" */
function photoName(name: string, place: number, at = currentTime()): string {
  const again = place ? ` (${place + 1})` : '';
  const ending = name.split('.').pop()!.toLowerCase();
  return saysNothing(name)
    ? `Foto ${formatDay(dayOf(at))} ${formatTimeWithSeconds(at).replaceAll(':', '.')}${again}.${ending}`
    : name;
}

/** Photos as files, ready to be sent; none when the user thinks better of it. */
export async function photoFiles(source: PhotoSource, several = true): Promise<PickedFile[]> {
  const images = await takePhotos(source, several);
  if (!images.length) return [];
  const made = await waitWithProgress('Fotoğraf hazırlanıyor', inTurn(images));
  return made ?? [];
}

/** One after the other: each takes as much memory as a camera's picture has. */
async function inTurn(images: PickedImage[]): Promise<PickedFile[]> {
  const made: PickedFile[] = [];
  for (const [place, image] of images.entries()) {
    const file = await imageFile(image);
    made.push({ ...file, name: photoName(file.name, place) });
  }
  return made;
}
