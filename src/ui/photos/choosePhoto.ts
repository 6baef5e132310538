import { navigation } from '@/core/navigation';
import type { PickedFile } from '@/platform/files';
import { hasCameraApp, imageFile, pickImageFile, takeImageFile } from '@/platform/images';
import { choose } from '../dialogs/dialogs';

const SOURCES = [
  ['gallery', 'Kütüphaneden Seç'],
  ['camera', 'Kameradan Çek'],
] as const;

/** A photo from the library or the camera, as a file. */
export async function choosePhotoFile(): Promise<PickedFile | undefined> {
  const source = await choose({ title: 'Seçim Yapınız', options: SOURCES });
  if (source === 'gallery') return pickImageFile();
  if (source !== 'camera') return undefined;
  if (hasCameraApp) return takeImageFile();
  const uri = await navigation.open<string>('NuvCamera');
  return uri ? imageFile({ uri }) : undefined;
}
