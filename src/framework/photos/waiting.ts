import { data } from '@/core/data';
import { infoPanel } from '@/core/infoPanel';
import { Observable } from '@/core/observable';
import { appServices } from '@/framework/appServices';
import { Draft } from '@/framework/drafts/draft';
import { showStorageState } from '@/framework/drafts/offerDrafts';
import { fetchRequestState, type PendingRequest, sendOnce } from '@/framework/sending/sendOnce';
import { waitForConnection } from '@/framework/sending/waitForConnection';
import { hasUsersPhotoAt, nextPosition, type PhotoOwner, photoCalls } from '@/ui/photos/photos';

interface Try extends PendingRequest {
  /** Its position among the record's photos, by which it is found there. */
  place: number;
}

/** A photo that the server doesn't have yet. */
interface Photo {
  owner: PhotoOwner;
  /** As JPEG, in base64. */
  content: string;
  /** It went out, and nobody has answered. */
  sent?: Try;
  /** Why the server didn't take it: it stays until the user has decided. */
  reason?: string;
}

export interface Waiting {
  /** Its copy on the device. */
  draft: Draft<Photo>;
  photo: Photo;
  state: 'new' | 'sending' | 'waiting';
}

export const LATER = 'Bağlantı gelince gönderilecek.';
const UNSURE =
  'Sunucudan henüz yanıt gelmedi: fotoğraf eklenmiş olabilir. Yeniden gönderilmeden önce sunucuda aranır.';

/** Those of the login, the oldest first. */
export const waiting = new Observable<readonly Waiting[]>([]);

/** The screens that show photos: each reads its list before a photo that has arrived stops waiting. */
export const onArrival = new Set<() => Promise<unknown>>();

let owner = '';
const login = () => `${data.loginNumber}/${data.firma_kodu}`;
const isHere = () => owner === login();
let sending: Promise<unknown> = Promise.resolve();

const find = (draft: Draft<Photo>) => waiting.get().find(one => one.draft === draft);
const note = (draft: Draft<Photo>, by: Partial<Waiting>) =>
  waiting.set(waiting.get().map(one => (one.draft === draft ? { ...one, ...by } : one)));

function keep(draft: Draft<Photo>, photo: Photo): Promise<void> {
  note(draft, { photo });
  draft.save(() => ({ head: photo }));
  return draft.waitUntilWritten();
}

async function drop(draft: Draft<Photo>): Promise<void> {
  waiting.set(waiting.get().filter(one => one.draft !== draft));
  await draft.delete();
}

/** Sends one photo, or finds out what has become of it. */
async function sendOne({ draft, photo, state }: Waiting): Promise<void> {
  const { owner: record, content, sent } = photo;
  const list = async () => (isHere() ? photoCalls.fetchPhotos(record, true) : undefined);
  const look = async ({ place }: Try) => {
    const photos = await list();
    return photos && { matches: photos.filter(one => hasUsersPhotoAt([one], place)) };
  };
  let place = 0;
  note(draft, { state: 'sending' });
  const became = sent && (await fetchRequestState(sent, { find: look }));
  const fate =
    became && became.state !== 'missing'
      ? became
      : await sendOnce<Try>({
          async prepare() {
            const photos = await list();
            if (!photos || !find(draft)) return undefined;
            // Others that may still arrive have their places.
            const tried = waiting.get().flatMap(one => one.photo.sent ?? []);
            place = nextPosition([...photos, ...tried.map(one => ({ order_id: one.place }))]);
            return { place };
          },
          notePending: now => keep(draft, { ...photo, sent: now }),
          send: () => photoCalls.sendPhoto(record, place, content),
          // It waits for a new login as for a connection.
          prepareAfterNewLogin: async () => undefined,
          find: look,
          askWhichRecord: async () => undefined,
        });
  if (fate.state === 'stored') {
    await Promise.all([...onArrival].map(read => read()));
    await drop(draft);
    infoPanel.updatePanel('Fotoğraf Eklendi', 'Info');
    return;
  }
  const left = find(draft);
  if (!left) return;
  note(draft, { state: 'waiting' });
  if (fate.state === 'refused') {
    await keep(draft, { ...left.photo, reason: fate.reasons.join('\n') });
    infoPanel.updatePanel('Fotoğraf Eklenemedi', 'Error');
  } else if (state === 'new') infoPanel.updatePanel(LATER, 'Warning');
}

const toSend = () => (isHere() ? waiting.get().filter(({ photo }) => !photo.reason) : []);

/** One that doesn't get through doesn't hold up the others. */
async function sendAll(): Promise<void> {
  for (const { draft } of toSend()) {
    const one = toSend().find(other => other.draft === draft);
    if (one) await sendOne(one);
  }
  void sendAgain();
}

let isPausing = false;
/** Those that are left have their next try when there is a connection. */
async function sendAgain(): Promise<void> {
  const isWanted = () => toSend().length > 0;
  if (isPausing || !isWanted()) return;
  isPausing = true;
  const isConnected = await waitForConnection(isWanted);
  isPausing = false;
  if (isConnected) send();
}

function send(): void {
  sending = sending.then(sendAll).catch(console.error);
}

/** To be called in each login: what earlier ones have left goes out. */
export async function sendLeft(): Promise<void> {
  if (isHere()) return;
  owner = login();
  for (const { draft } of waiting.get()) draft.release(sending);
  waiting.set([]);
  const mine = owner;
  const found = await Draft.findUnused<Photo>('photo', 'Fotoğraf');
  const left: Waiting[] = [];
  for (const { draft, head, state } of found.reverse())
    if (mine !== owner || state === 'damaged') draft.release();
    else left.push({ draft, photo: head, state: 'waiting' });
  if (mine !== owner) return;
  waiting.set([...left, ...waiting.get()]);
  send();
}

export const photosToSend = {
  /** It is on the device when this is done, and goes out as soon as it can. */
  async add(record: PhotoOwner, content: string): Promise<void> {
    void sendLeft();
    const draft = Draft.start<Photo>('photo');
    const photo = { owner: record, content };
    await keep(draft, photo);
    // Only now is it said to wait: the app may be killed at any moment.
    waiting.set([...waiting.get(), { draft, photo, state: 'new' }]);
    if (!draft.isStored) showStorageState(appServices, false);
    send();
  },

  /** The user decides about one that isn't there yet. The back key is no answer. */
  async decide({ draft, photo: { sent, reason } }: Waiting): Promise<void> {
    const answer = reason
      ? await appServices.askUser('Fotoğraf Eklenemedi', reason, ['Tekrar Dene', 'Sil'], 'Error')
      : await appServices.askUser('Fotoğraf', sent ? UNSURE : LATER, ['Sakla', 'Sil'], 'Warning');
    const now = find(draft);
    if (answer === 'Sil' && now) await drop(draft);
    if (answer !== 'Tekrar Dene' || !now) return;
    await keep(draft, { ...now.photo, reason: undefined });
    send();
  },
};
