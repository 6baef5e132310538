import { isStoredByUser } from '@/core/data';
import type { Key } from '@/core/keys';
import { methods } from '@/core/methods';
import { type CallOutcome, SHORT_TIMEOUT_MS, webservice } from '@/core/webservice';

export interface Photo {
  _key: Key;
  kayitturu: string;
  _key_kayit: Key;
  /** Photos are shown in ascending order of it. */
  order_id: number | string;
  /** Who has added it. */
  _user?: unknown;
  /** Address of the stored picture. */
  aws_url_full: string;
}

/** The record whose photos these are. */
export interface PhotoOwner {
  _key_kayit: Key;
  /** The record's table: "scf_carikart". */
  kayitturu: string;
  /** The record's code, kept with each addition and deletion. */
  extraInfo?: string;
  name?: string;
}

export const sortPhotos = (photos: readonly Photo[]): Photo[] =>
  [...photos].sort((a, b) => Number(a.order_id) - Number(b.order_id));

/** Whether this user's photo has its place. A colleague's can have come to the same one. */
export const hasUsersPhotoAt = (photos: readonly Photo[], position: number): boolean =>
  photos.some(photo => Number(photo.order_id) === position && isStoredByUser(photo) !== false);

/** Behind all others. Their number would not do: after a deletion it can be taken. */
export const nextPosition = (photos: readonly Pick<Photo, 'order_id'>[]): number =>
  Math.max(0, ...photos.map(photo => Number(photo.order_id))) + 1;

/**
 * The new positions that put two photos in each other's place. Photos with the same position have no order of
 * their own, so these get one too.
 */
export function positionsAfterSwap(
  photos: readonly Photo[],
  firstIndex: number,
  secondIndex: number,
): { photo: Photo; order_id: number }[] {
  const next = [...photos];
  [next[firstIndex], next[secondIndex]] = [next[secondIndex]!, next[firstIndex]!];
  let last = Number.NEGATIVE_INFINITY;
  return next.flatMap((photo, at) => {
    last = Math.max(Number(photos[at]!.order_id), last + 1);
    return Number(photo.order_id) === last ? [] : [{ photo, order_id: last }];
  });
}

const isDone = (outcome: CallOutcome): boolean => outcome.state === 'done';

export const photoCalls = {
  /** `silent`: the app asks by itself. */
  async fetchPhotos({ _key_kayit }: PhotoOwner, isSilent = false): Promise<Photo[] | undefined> {
    const outcome = await webservice.call<Photo[]>(
      methods.fotografListele,
      { _key_kayit },
      { ms: SHORT_TIMEOUT_MS, silent: isSilent },
    );
    return outcome.state === 'done' ? sortPhotos(outcome.reply.result ?? []) : undefined;
  },
  sendPhoto: ({ kayitturu, _key_kayit, extraInfo = '' }: PhotoOwner, order_id: number, icerik: string) =>
    webservice.call(
      methods.fotografEkle,
      { kayitturu, _key_kayit, order_id, icerik, ek_bilgi: extraInfo },
      { silent: true, callerShowsRefusal: true },
    ),
  sendPosition: async ({ _key, kayitturu, _key_kayit }: Photo, order_id: number) =>
    isDone(
      await webservice.call(methods.fotografGuncelle, {
        key: _key,
        kayitturu,
        _key_kayit,
        order_id,
        ek_bilgi: '',
      }),
    ),
  deletePhoto: async (photo: Photo, { kayitturu, extraInfo = '' }: PhotoOwner) =>
    isDone(await webservice.call(methods.fotografSil, { key: photo._key, params: { extraInfo, kayitturu } })),
};
