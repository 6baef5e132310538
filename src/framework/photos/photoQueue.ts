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
  /** Its position among the record's photos, by which it is found there. */
  place: number;
}

/** A photo that the server doesn't have yet. */
interface PhotoToSend {
  owner: PhotoOwner;
  /** As JPEG, in base64. */
  content: string;
  /** It went out, and nobody has answered. */
  sent?: SendAttempt;
  /** Why the server didn't take it: it stays until the user has decided. */
  reason?: string;
}

export interface UnsentPhoto {
  /** Its copy on the device. */
  draft: Draft<PhotoToSend>;
  photo: PhotoToSend;
  state: 'new' | 'sending' | 'waiting';
}

export const SENT_WHEN_CONNECTED = 'Bağlantı gelince gönderilecek.';
const MAY_BE_STORED =
  'Sunucudan henüz yanıt gelmedi: fotoğraf eklenmiş olabilir. Yeniden gönderilmeden önce sunucuda aranır.';

/** Those of the login, the oldest first. */
export const unsentPhotos = new Observable<readonly UnsentPhoto[]>([]);

/** The screens that show photos: each reads its list before a photo that has arrived stops waiting. */
export const photoListRefreshers = new Set<() => Promise<unknown>>();

let loginOfPhotos = '';
const currentLogin = () => `${data.loginNumber}/${data.firma_kodu}`;
const isSameLogin = () => loginOfPhotos === currentLogin();
let sending: Promise<unknown> = Promise.resolve();

const findUnsent = (draft: Draft<PhotoToSend>) => unsentPhotos.get().find(one => one.draft === draft);
const updateUnsent = (draft: Draft<PhotoToSend>, changes: Partial<UnsentPhoto>) =>
  unsentPhotos.set(unsentPhotos.get().map(one => (one.draft === draft ? { ...one, ...changes } : one)));

function saveDraft(draft: Draft<PhotoToSend>, photo: PhotoToSend): Promise<void> {
  updateUnsent(draft, { photo });
  draft.save(() => ({ head: photo }));
  return draft.waitUntilWritten();
}

async function deleteUnsent(draft: Draft<PhotoToSend>): Promise<void> {
  unsentPhotos.set(unsentPhotos.get().filter(one => one.draft !== draft));
  await draft.delete();
}

/** Sends one photo, or finds out what has become of it. */
async function sendPhoto({ draft, photo, state }: UnsentPhoto): Promise<void> {
  const { owner: record, content, sent } = photo;
  const fetchPhotos = async () => (isSameLogin() ? photoCalls.fetchPhotos(record, true) : undefined);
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
            // Others that may still arrive have their places.
            const tried = unsentPhotos.get().flatMap(one => one.photo.sent ?? []);
            place = nextPosition([...photos, ...tried.map(one => ({ order_id: one.place }))]);
            return { place };
          },
          notePending: now => saveDraft(draft, { ...photo, sent: now }),
          send: () => photoCalls.sendPhoto(record, place, content),
          // It waits for a new login as for a connection.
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

const photosToSendNow = () => (isSameLogin() ? unsentPhotos.get().filter(({ photo }) => !photo.reason) : []);

/** One that doesn't get through doesn't hold up the others. */
async function sendAll(): Promise<void> {
  for (const { draft } of photosToSendNow()) {
    const one = photosToSendNow().find(other => other.draft === draft);
    if (one) await sendPhoto(one);
  }
  void retryWhenConnected();
}

let isWaitingForConnection = false;
/** Those that are left have their next try when there is a connection. */
async function retryWhenConnected(): Promise<void> {
  const hasPhotosToSend = () => photosToSendNow().length > 0;
  if (isWaitingForConnection || !hasPhotosToSend()) return;
  isWaitingForConnection = true;
  const isConnected = await waitForConnection(hasPhotosToSend);
  isWaitingForConnection = false;
  if (isConnected) startSending();
}

function startSending(): void {
  sending = sending.then(sendAll).catch(console.error);
}

/** To be called in each login: what earlier ones have left goes out. */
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
  /** It is on the device when this is done, and goes out as soon as it can. */
  async add(record: PhotoOwner, content: string): Promise<void> {
    void sendPhotosOfEarlierRuns();
    const draft = Draft.start<PhotoToSend>('photo');
    const photo = { owner: record, content };
    await saveDraft(draft, photo);
    // Only now is it said to wait: the app may be killed at any moment.
    unsentPhotos.set([...unsentPhotos.get(), { draft, photo, state: 'new' }]);
    if (!draft.isStored) showStorageState(appServices, false);
    startSending();
  },

  /** The user decides about one that isn't there yet. The back key is no answer. */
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
