import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { Observable } from '@/core/observable';
import { appServices } from '@/framework/appServices';
import { Draft } from '@/framework/drafts/draft';
import { showStorageState } from '@/framework/drafts/offerDrafts';
import { fetchRequestState, type PendingRequest, sendOnce } from '@/framework/sending/sendOnce';
import { waitForConnection } from '@/framework/sending/waitForConnection';
import { hasUsersPhotoAt, nextPosition, type PhotoOwner, photoCalls } from '@/ui/photos/photos';

interface SendAttempt extends PendingRequest {
  /** The photo's position on the server, by which it is found there. */
  place: number;
}

/** A photo that isn't on the server yet. Devices store it, so its fields keep their names. */
interface PhotoToSend {
  owner: PhotoOwner;
  /** A JPEG in base64. */
  content: string;
  /** The attempt that got no answer: the photo may be on the server. */
  sent?: SendAttempt;
  /** Why the server refused the photo. It isn't sent again until the user asks for it. */
  reason?: string;
}

export interface UnsentPhoto {
  /** The copy on the device. */
  draft: Draft<PhotoToSend>;
  photo: PhotoToSend;
  state: 'new' | 'sending' | 'waiting';
}

export const SENT_WHEN_CONNECTED = 'Bağlantı gelince gönderilecek.';
const MAY_BE_STORED =
  'Sunucudan henüz yanıt gelmedi: fotoğraf eklenmiş olabilir. Yeniden gönderilmeden önce sunucuda aranır.';

/** All photos of this login that aren't on the server yet, the oldest first. */
export const unsentPhotos = new Observable<readonly UnsentPhoto[]>([]);

/**
 * Functions of the open screens that fetch their lists of photos again. They run before a sent photo leaves
 * `unsentPhotos`.
 */
export const photoListRefreshers = new Set<() => Promise<unknown>>();

let loginOfPhotos = '';
const currentLogin = () => `${data.loginNumber}/${data.firma_kodu}`;
/** Returns whether the unsent photos belong to the current login and company. */
const isSameLogin = () => loginOfPhotos === currentLogin();
let sending: Promise<unknown> = Promise.resolve();

const findUnsent = (draft: Draft<PhotoToSend>) => unsentPhotos.get().find(one => one.draft === draft);
const updateUnsent = (draft: Draft<PhotoToSend>, changes: Partial<UnsentPhoto>) =>
  unsentPhotos.set(unsentPhotos.get().map(one => (one.draft === draft ? { ...one, ...changes } : one)));

/** Stores a photo on the device and waits until it is written. */
function saveDraft(draft: Draft<PhotoToSend>, photo: PhotoToSend): Promise<void> {
  updateUnsent(draft, { photo });
  draft.save(() => ({ head: photo }));
  return draft.waitUntilWritten();
}

/** Removes a photo from `unsentPhotos` and from the device. */
async function deleteUnsent(draft: Draft<PhotoToSend>): Promise<void> {
  unsentPhotos.set(unsentPhotos.get().filter(one => one.draft !== draft));
  await draft.delete();
}

/**
 * Sends one photo, tells the user the result and, once it is stored, reads the open lists of photos again. After an
 * earlier attempt without an answer, looks first whether it has arrived. Otherwise it stays on the device: until there
 * is a connection or, if the server has refused it, until the user sends it again.
 */
async function sendPhoto({ draft, photo, state }: UnsentPhoto): Promise<void> {
  const { owner: record, content, sent } = photo;
  const fetchPhotos = async () =>
    isSameLogin() ? photoCalls.fetchPhotos(record, { silent: true }) : undefined;
  const findSentPhoto = async ({ place }: SendAttempt) => {
    const photos = await fetchPhotos();
    return photos && { matches: photos.filter(one => hasUsersPhotoAt([one], place)) };
  };
  let place = 0;
  updateUnsent(draft, { state: 'sending' });
  const earlierResult = sent && (await fetchRequestState(sent, { find: findSentPhoto }));
  const result =
    earlierResult && earlierResult.state !== 'missing'
      ? earlierResult
      : await sendOnce<SendAttempt>({
          async prepare() {
            const photos = await fetchPhotos();
            if (!photos || !findUnsent(draft)) return undefined;
            // Earlier attempts that may still arrive have taken their positions.
            const tried = unsentPhotos.get().flatMap(one => one.photo.sent ?? []);
            place = nextPosition([...photos, ...tried.map(one => ({ order_id: one.place }))]);
            return { place };
          },
          notePending: now => saveDraft(draft, { ...photo, sent: now }),
          send: () => photoCalls.sendPhoto(record, place, content),
          // After a lost login the photo waits, as without a connection.
          prepareAfterNewLogin: async () => undefined,
          find: findSentPhoto,
          askWhichRecord: async () => undefined,
        });
  if (result.state === 'stored') {
    await Promise.all([...photoListRefreshers].map(read => read()));
    await deleteUnsent(draft);
    infoPanel.updatePanel('Fotoğraf Eklendi', 'Info');
    return;
  }
  const left = findUnsent(draft);
  if (!left) return;
  updateUnsent(draft, { state: 'waiting' });
  if (result.state === 'refused') {
    await saveDraft(draft, { ...left.photo, reason: result.reasons.join('\n') });
    infoPanel.updatePanel('Fotoğraf Eklenemedi', 'Error');
  } else if (state === 'new') infoPanel.updatePanel(SENT_WHEN_CONNECTED, 'Warning');
}

/** Returns the photos that can be sent: those that the server hasn't refused. */
const photosToSendNow = () => (isSameLogin() ? unsentPhotos.get().filter(({ photo }) => !photo.reason) : []);

/**
 * Sends all photos that the server hasn't refused, one after the other, and waits for them. One that fails doesn't stop
 * the others; it is sent again by itself once there is a connection.
 */
async function sendAll(): Promise<void> {
  for (const { draft } of photosToSendNow()) {
    const one = photosToSendNow().find(other => other.draft === draft);
    if (one) await sendPhoto(one);
  }
  void retryWhenConnected();
}

let isWaitingForConnection = false;
/**
 * Waits for a connection, then starts to send the photos that are left; doesn't wait for the result. Does nothing if
 * none is left, or if it is waiting already.
 */
async function retryWhenConnected(): Promise<void> {
  const hasPhotosToSend = () => photosToSendNow().length > 0;
  if (isWaitingForConnection || !hasPhotosToSend()) return;
  isWaitingForConnection = true;
  const isConnected = await waitForConnection(hasPhotosToSend);
  isWaitingForConnection = false;
  if (isConnected) startSending();
}

/** Sends all photos, without waiting for the result. */
function startSending(): void {
  sending = sending.then(sendAll).catch(console.error);
}

/**
 * Loads the photos that earlier runs of the app haven't sent, and starts to send them without waiting for the result.
 * Call it after each login; in the same login a second call does nothing.
 */
export async function sendPhotosOfEarlierRuns(): Promise<void> {
  if (isSameLogin()) return;
  loginOfPhotos = currentLogin();
  for (const { draft } of unsentPhotos.get()) draft.release(sending);
  unsentPhotos.set([]);
  const loginAtStart = loginOfPhotos;
  const found = await Draft.findUnused<PhotoToSend>('photo', 'Fotoğraf');
  const restored: UnsentPhoto[] = [];
  for (const { draft, head, state } of found.reverse())
    if (loginAtStart !== loginOfPhotos || state === 'damaged') draft.release();
    else restored.push({ draft, photo: head, state: 'waiting' });
  if (loginAtStart !== loginOfPhotos) return;
  unsentPhotos.set([...restored, ...unsentPhotos.get()]);
  startSending();
}

export const photoQueue = {
  /** Stores a photo on the device and starts to send it. Done when it is stored. */
  async add(record: PhotoOwner, content: string): Promise<void> {
    void sendPhotosOfEarlierRuns();
    const draft = Draft.start<PhotoToSend>('photo');
    const photo = { owner: record, content };
    await saveDraft(draft, photo);
    // Only shown as waiting once it is stored, because the app can be killed at any moment.
    unsentPhotos.set([...unsentPhotos.get(), { draft, photo, state: 'new' }]);
    if (!draft.isStored) showStorageState(appServices, false);
    startSending();
  },

  /**
   * Asks the user whether to delete an unsent photo, or to send a refused one again. Leaves it if he gives no answer.
   */
  async askWhatToDo({ draft, photo: { sent, reason } }: UnsentPhoto): Promise<void> {
    const answer = reason
      ? await appServices.askUser('Fotoğraf Eklenemedi', reason, ['Tekrar Dene', 'Sil'], 'Error')
      : await appServices.askUser(
          'Fotoğraf',
          sent ? MAY_BE_STORED : SENT_WHEN_CONNECTED,
          ['Sakla', 'Sil'],
          'Warning',
        );
    const now = findUnsent(draft);
    if (answer === 'Sil' && now) await deleteUnsent(draft);
    if (answer !== 'Tekrar Dene' || !now) return;
    await saveDraft(draft, { ...now.photo, reason: undefined });
    startSending();
  },
};
