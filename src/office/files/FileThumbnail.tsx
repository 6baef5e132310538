import { useEffect } from 'react';
import { Image, StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { type Key, keyText } from '@/core/keys';
import { Observable, useObservable } from '@/core/observable';
import type { AttachedFile, AttachedFileRow } from '@/core/records/system';
import { resultOf, webservice } from '@/core/webservice';
import { shrinkImage } from '@/platform/shrinkImage';
import { Icon } from '@/ui/buttons/Icon';
import { viewerOf } from '@/ui/files/attachments';

/**
 * Small pictures as addresses of data, by number of the login and key of the file. The server has none, so each is made
 * once from the whole photo.
 */
const thumbnails = new Observable<Readonly<Record<string, string>>>({});
/** Files whose rows are on the screen, named as in `thumbnails`. */
const visibleFiles = new Set<string>();

const SIDE = 150;
/** Larger photos get no small picture, because the user would wait too long for them. */
const LARGEST_KB = 1024;
/** If one photo takes longer, no more small pictures are made until the app is started again. */
const SLOW_MS = 4000;

let queue: Promise<unknown> = Promise.resolve();
let isTooSlow = false;

/**
 * Fetches a photo and adds a small picture of it to `thumbnails` under `id`, if the file's row is still on the screen.
 * Shows no failure.
 */
async function createThumbnail(id: string, key: Key): Promise<void> {
  if (isTooSlow || !visibleFiles.has(id) || thumbnails.get()[id]) return;
  const start = Date.now();
  const file = resultOf(await webservice.call<AttachedFile>('sis_dosya_getir', { key }, { silent: true }));
  isTooSlow = Date.now() - start > SLOW_MS;
  if (!file?.data) return;
  const small = await shrinkImage(`data:${file.datatipi};base64,${file.data}`, SIDE);
  if (small) thumbnails.change({ [id]: small });
}

/** The picture at the start of a file's row: the photo, or an icon for its kind. */
export function FileThumbnail({ row: { _key, datatipi, dosyaboyutu } }: { row: AttachedFileRow }) {
  const id = `${data.loginNumber} ${keyText(_key)}`;
  const picture = useObservable(thumbnails, all => all[id]);
  const viewer = viewerOf(String(datatipi ?? ''));
  const isWanted = viewer === 'image' && !(Number(dosyaboyutu) > LARGEST_KB);
  useEffect(() => {
    if (!isWanted) return;
    visibleFiles.add(id);
    queue = queue.then(() => createThumbnail(id, _key)).catch(() => {});
    return () => void visibleFiles.delete(id);
  }, [id, isWanted]);
  return picture ? (
    <Image source={{ uri: `data:image/jpeg;base64,${picture}` }} style={styles.thumb} />
  ) : (
    <View style={[styles.thumb, styles.icon]}>
      <Icon name={viewer === 'image' ? 'image' : 'document-text'} size={28} color={colors.BUTTONDARK} />
    </View>
  );
}

const styles = StyleSheet.create({
  thumb: { width: 60, height: 60, margin: 2, borderRadius: 6, alignSelf: 'center' },
  icon: { alignItems: 'center', justifyContent: 'center', backgroundColor: colors.PAGEBACKGROUNDLIGHT },
});
