import { useEffect, useRef, useState } from 'react';
import { infoPanel } from '@/core/info';
import { type Key, keyText } from '@/core/keys';
import { mayBeDone, reasonOf } from '@/core/webservice';
import { shrinkImage } from '@/platform/shrink';
import { ask } from '../dialogs/dialogs';
import { hasArrived, isThere, nextPosition, type Owner, type Photo, photoCalls, swapped } from './photos';

const SIDE = 550;
const UNSURE =
  'Sunucudan yanıt alınamadı: fotoğraf eklenmiş olabilir. Tekrar denediğinizde önce sunucuda aranır.';

/** The photos of one record. After every change the list comes fresh from the server. */
export function usePhotos(owner: Owner) {
  const [photos, setPhotos] = useState<Photo[]>();
  /** The list could not be had, and none was there before. */
  const [failed, setFailed] = useState(false);
  /** On their way: photos being added, and those being moved or deleted. */
  const [adding, setAdding] = useState(0);
  const [busy, setBusy] = useState<readonly string[]>([]);
  const latest = useRef<Photo[]>([]);
  const queue = useRef<Promise<unknown>>(Promise.resolve());

  /** Whether the list could be had. */
  async function refresh(): Promise<boolean> {
    const list = await photoCalls.list(owner);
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
  }, []);

  /** True when it is there; else why it isn't, and the place of one that may be: it is looked for before it goes out again. */
  async function send(content: string, tried?: number): Promise<true | { why: string; tried?: number }> {
    if (tried !== undefined) {
      if (!(await refresh())) return { why: UNSURE, tried };
      if (isThere(latest.current, tried)) return true;
    }
    const position = nextPosition(latest.current);
    const outcome = await photoCalls.add(owner, position, content);
    const isRead = await refresh();
    if (hasArrived(outcome, latest.current, position)) return true;
    if (mayBeDone(outcome) && !isRead) return { why: UNSURE, tried: position };
    return { why: reasonOf(outcome) };
  }

  return {
    photos,
    failed,
    adding,
    busy,
    refresh,

    async add(address: string) {
      setAdding(count => count + 1);
      try {
        const content = await shrinkImage(address, SIDE);
        if (!content) return infoPanel.updatePanel('Fotoğraf Boyutu Çok Fazla', 'Error');
        let sent = await change(() => send(content));
        // A picture taken with the camera exists nowhere else, so it isn't given up unasked.
        while (sent !== true) {
          const { why, tried } = sent;
          const title = tried === undefined ? 'Fotoğraf Eklenemedi' : undefined;
          const choices = ['Tekrar Dene', 'Vazgeç'] as const;
          // The back key is no answer.
          if ((await ask({ type: 'Error', title, text: why, choices })) === 'Vazgeç') return;
          sent = await change(() => send(content, tried));
        }
        infoPanel.updatePanel('Fotoğraf Eklendi', 'Info');
      } catch {
        infoPanel.updatePanel('Fotoğraf Eklenemedi', 'Error');
      } finally {
        setAdding(count => count - 1);
      }
    },

    remove: (photo: Photo) =>
      mark([photo._key], async () => {
        const removed = await photoCalls.remove(photo, owner);
        infoPanel.updatePanel(
          removed ? 'Fotoğraf Silindi' : 'Fotoğraf Silinemedi',
          removed ? 'Info' : 'Error',
        );
        await refresh();
      }),

    swap: (a: Photo, b: Photo) =>
      mark([a._key, b._key], async () => {
        const list = latest.current;
        for (const { photo, order_id } of swapped(list, list.indexOf(a), list.indexOf(b)))
          if (!(await photoCalls.move(photo, order_id))) break;
        await refresh();
      }),
  };
}
