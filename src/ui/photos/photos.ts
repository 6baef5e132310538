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
  /** The user who has added the photo. */
  _user?: unknown;
  /** Address of the stored picture. */
  aws_url_full: string;
}

/** The record that photos belong to. */
export interface PhotoOwner {
  _key_kayit: Key;
  /** The record's table: "scf_carikart". */
  kayitturu: string;
  /** The record's code. The server notes it with each addition and deletion. */
  extraInfo?: string;
  name?: string;
}

/** Returns the photos in the order in which they are shown. */
export const sortPhotos = (photos: readonly Photo[]): Photo[] =>
  [...photos].sort((a, b) => Number(a.order_id) - Number(b.order_id));

/** Returns whether a photo of this user has this position. A colleague's photo may have got the same one. */
export const hasUsersPhotoAt = (photos: readonly Photo[], position: number): boolean =>
  photos.some(photo => Number(photo.order_id) === position && isStoredByUser(photo) !== false);

/** Returns the position behind all photos. Their number wouldn't do: after a deletion it may be in use. */
export const nextPosition = (photos: readonly Pick<Photo, 'order_id'>[]): number =>
  Math.max(0, ...photos.map(photo => Number(photo.order_id))) + 1;

/**
 * Returns which photos get another position when two of them change places, with the new one; mostly these two, [] if
 * nothing changes. Photos that share a position get different ones. Changes and sends nothing: the caller does.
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
  /**
   * Fetches a record's photos in order; [] if it has none. Undefined if the server doesn't answer, which the user is
   * told unless `silent`.
   */
  async fetchPhotos({ _key_kayit }: PhotoOwner, { silent = false } = {}): Promise<Photo[] | undefined> {
    const outcome = await webservice.call<Photo[]>(
      methods.fotografListele,
      { _key_kayit },
      { ms: SHORT_TIMEOUT_MS, silent },
    );
    return outcome.state === 'done' ? sortPhotos(outcome.reply.result ?? []) : undefined;
  },
  /** Adds a photo (`icerik`: Base64) at a position, and returns the outcome without telling the user. */
  sendPhoto: (
    { kayitturu, _key_kayit, extraInfo = '' }: PhotoOwner,
    order_id: number,
    icerik: string,
  ): Promise<CallOutcome> =>
    webservice.call(
      methods.fotografEkle,
      { kayitturu, _key_kayit, order_id, icerik, ek_bilgi: extraInfo },
      { silent: true, callerShowsRefusal: true },
    ),
  /** Changes a photo's position on the server. Returns true only if the server has certainly done it. */
  sendPosition: async ({ _key, kayitturu, _key_kayit }: Photo, order_id: number): Promise<boolean> =>
    isDone(
      await webservice.call(methods.fotografGuncelle, {
        key: _key,
        kayitturu,
        _key_kayit,
        order_id,
        ek_bilgi: '',
      }),
    ),
  /** Deletes a photo on the server, without asking. Returns true only if the server has certainly done it. */
  deletePhoto: async (photo: Photo, { kayitturu, extraInfo = '' }: PhotoOwner): Promise<boolean> =>
    isDone(await webservice.call(methods.fotografSil, { key: photo._key, params: { extraInfo, kayitturu } })),
};
