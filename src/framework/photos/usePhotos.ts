import { useEffect, useRef, useState } from 'react';
import { infoPanel } from '@/core/infoPanel';
import { type Key, keyText, sameKey } from '@/core/keys';
import { useObservable } from '@/core/observable';
import { shrinkImage } from '@/platform/shrinkImage';
import { type Photo, type PhotoOwner, photoCalls, positionsAfterSwap } from '@/ui/photos/photos';
import { photoListRefreshers, photoQueue, unsentPhotos } from './photoQueue';

/** Photos are made smaller than this, in pixels. */
const MAX_SIDE = 550;

/** Returns the photos of a record and functions that change them. After each change the list is fetched again. */
export function usePhotos(owner: PhotoOwner) {
  const [photos, setPhotos] = useState<Photo[]>();
  /** The list could not be had, and none was there before. */
  const [failed, setFailed] = useState(false);
  /** Photos that are made ready, and those being moved or deleted. */
  const [preparingCount, setPreparingCount] = useState(0);
  const [busyKeys, setBusyKeys] = useState<readonly string[]>([]);
  const latest = useRef<Photo[]>([]);
  const queue = useRef<Promise<unknown>>(Promise.resolve());

  /** Fetches the list of photos; false if that failed. */
  async function refresh(): Promise<boolean> {
    const list = await photoCalls.fetchPhotos(owner);
    setFailed(!list);
    if (!list) return false;
    latest.current = list;
    setPhotos(list);
    return true;
  }

  /** Runs one change after the other, because positions depend on the list after the change before. */
  function runInTurn<T>(work: () => Promise<T>): Promise<T> {
    const result = queue.current.then(work);
    queue.current = result.catch(() => {});
    return result;
  }

  /** Runs a change in turn, and marks these photos as busy until it is done. */
  async function runWhileBusy<T>(keys: Key[], work: () => Promise<T>): Promise<T> {
    const texts = keys.map(keyText);
    setBusyKeys(before => [...before, ...texts]);
    try {
      return await runInTurn(work);
    } finally {
      setBusyKeys(before => before.filter(key => !texts.includes(key)));
    }
  }

  useEffect(() => {
    void runInTurn(refresh);
    photoListRefreshers.add(refresh);
    return () => void photoListRefreshers.delete(refresh);
  }, []);

  return {
    photos,
    unsent: useObservable(unsentPhotos).filter(({ photo }) =>
      sameKey(photo.owner._key_kayit, owner._key_kayit),
    ),
    failed,
    adding: preparingCount,
    busy: busyKeys,
    refresh,

    /** Makes a photo smaller, stores it on the device and starts to send it. Tells the user if it can't be stored. */
    async add(uri: string) {
      setPreparingCount(count => count + 1);
      try {
        const content = await shrinkImage(uri, MAX_SIDE);
        if (!content) return infoPanel.updatePanel('Fotoğraf Boyutu Çok Fazla', 'Error');
        await photoQueue.add(owner, content);
      } catch {
        infoPanel.updatePanel('Fotoğraf Eklenemedi', 'Error');
      } finally {
        setPreparingCount(count => count - 1);
      }
    },

    /** Deletes a photo on the server, without asking the user, and tells him the result. */
    remove: (photo: Photo) =>
      runWhileBusy([photo._key], async () => {
        const removed = await photoCalls.deletePhoto(photo, owner);
        // Without an answer the photo may be deleted all the same, which the list shows. Otherwise the user would delete the next one.
        const isDeleted = (await refresh())
          ? !latest.current.some(({ _key }) => sameKey(_key, photo._key))
          : removed;
        infoPanel.updatePanel(
          isDeleted ? 'Fotoğraf Silindi' : 'Fotoğraf Silinemedi',
          isDeleted ? 'Info' : 'Error',
        );
      }),

    /** Exchanges the positions of two photos on the server. Does nothing if one of them is gone. */
    swap: (a: Photo, b: Photo) =>
      runWhileBusy([a._key, b._key], async () => {
        const list = latest.current;
        // The positions may have changed since the user chose the photos.
        const [from, to] = [a, b].map(one => list.findIndex(({ _key }) => sameKey(_key, one._key)));
        if (from! >= 0 && to! >= 0)
          for (const { photo, order_id } of positionsAfterSwap(list, from!, to!))
            if (!(await photoCalls.sendPosition(photo, order_id))) break;
        await refresh();
      }),
  };
}
