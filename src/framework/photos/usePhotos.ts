import { useEffect, useRef, useState } from 'react';
import { infoPanel } from '@/core/infoPanel';
import { type Key, keyText, sameKey } from '@/core/keys';
import { useObservable } from '@/core/observable';
import { shrinkImage } from '@/platform/shrinkImage';
import { type Photo, type PhotoOwner, photoCalls, positionsAfterSwap } from '@/ui/photos/photos';
import { onArrival, photosToSend, waiting } from './waiting';

const SIDE = 550;

/** The photos of one record. After every change the list comes fresh from the server. */
export function usePhotos(owner: PhotoOwner) {
  const [photos, setPhotos] = useState<Photo[]>();
  /** The list could not be had, and none was there before. */
  const [failed, setFailed] = useState(false);
  /** Photos that are made ready, and those being moved or deleted. */
  const [adding, setAdding] = useState(0);
  const [busy, setBusy] = useState<readonly string[]>([]);
  const latest = useRef<Photo[]>([]);
  const queue = useRef<Promise<unknown>>(Promise.resolve());

  /** Whether the list could be had. */
  async function refresh(): Promise<boolean> {
    const list = await photoCalls.fetchPhotos(owner);
    setFailed(!list);
    if (!list) return false;
    latest.current = list;
    setPhotos(list);
    return true;
  }

  /** One change at a time: positions follow from the list as it stands then. */
  function change<T>(work: () => Promise<T>): Promise<T> {
    const result = queue.current.then(work);
    queue.current = result.catch(() => {});
    return result;
  }

  async function mark<T>(keys: Key[], work: () => Promise<T>): Promise<T> {
    const texts = keys.map(keyText);
    setBusy(before => [...before, ...texts]);
    try {
      return await change(work);
    } finally {
      setBusy(before => before.filter(key => !texts.includes(key)));
    }
  }

  useEffect(() => {
    void change(refresh);
    onArrival.add(refresh);
    return () => void onArrival.delete(refresh);
  }, []);

  return {
    photos,
    left: useObservable(waiting).filter(({ photo }) => sameKey(photo.owner._key_kayit, owner._key_kayit)),
    failed,
    adding,
    busy,
    refresh,

    async add(address: string) {
      setAdding(count => count + 1);
      try {
        const content = await shrinkImage(address, SIDE);
        if (!content) return infoPanel.updatePanel('Fotoğraf Boyutu Çok Fazla', 'Error');
        await photosToSend.add(owner, content);
      } catch {
        infoPanel.updatePanel('Fotoğraf Eklenemedi', 'Error');
      } finally {
        setAdding(count => count - 1);
      }
    },

    remove: (photo: Photo) =>
      mark([photo._key], async () => {
        const removed = await photoCalls.deletePhoto(photo, owner);
        // An answer can get lost after the deletion: then the list tells. Who hears that it failed deletes the next photo.
        const isGone = (await refresh())
          ? !latest.current.some(({ _key }) => sameKey(_key, photo._key))
          : removed;
        infoPanel.updatePanel(isGone ? 'Fotoğraf Silindi' : 'Fotoğraf Silinemedi', isGone ? 'Info' : 'Error');
      }),

    swap: (a: Photo, b: Photo) =>
      mark([a._key, b._key], async () => {
        const list = latest.current;
        // The change before this one has had the list read anew.
        const [from, to] = [a, b].map(one => list.findIndex(({ _key }) => sameKey(_key, one._key)));
        if (from! >= 0 && to! >= 0)
          for (const { photo, order_id } of positionsAfterSwap(list, from!, to!))
            if (!(await photoCalls.sendPosition(photo, order_id))) break;
        await refresh();
      }),
  };
}
