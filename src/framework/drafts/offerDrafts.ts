import { data } from '@/core/data';
import { formatDay, today } from '@/core/days';
import { canContinueInPeriod, type StartOfWork } from '@/core/fiscalPeriod';
import type { Row } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import { fetchRequestState, type PendingRequest, type SearchResult } from '@/framework/sending/sendOnce';
import { Draft, type StoredDraft } from './draft';

const QUESTION = 'Kaydedilmemiş veriler getirilsin mi?';
const UNSURE = 'Son kaydınıza yanıt gelmemişti, kaydedilmiş olabilir. Girdikleriniz getirilsin mi?';
const DAMAGED = 'Kaydedilmemiş bir belge var, ancak cihazdaki kopyası okunamıyor. Silinsin mi?';
/** Whoever has the next customer before him means "not now". */
const DELETED_ON_CANCEL = 'Vazgeçerseniz silinir.';
const INCOMPLETE = 'Cihazda yer kalmadığı için son girilenler saklanamamış.';

/** Said where something else is being written: it can only go on where it was begun. */
const MISSING =
  'Yanıt gelmeyen kaydınız sunucuda yok. Girdikleriniz duruyor, başladığınız yerde açıp kaydedin:';

const LATER =
  'Son kaydınıza yanıt gelmemişti. Kaydedilip kaydedilmediğine, bu ekranı yeniden açtığınızda bakılır.';

/** What is stored beside each draft that can be offered to the user. */
export interface DraftInfo extends StartOfWork {
  /** Describes the record to the user, and says when he was working on it. */
  about: string;
  /** Set if the record was sent without an answer, so that it may be stored. */
  sent?: PendingRequest;
  /** The user has typed more since it was sent, so the stored record isn't complete. */
  isAhead?: boolean;
}

interface OfferOptions<H> {
  /** The fiscal period that is worked in, if not the open one. */
  fiscalPeriod?: number;
  /** Returns whether the draft was begun at this place of the app. Others stay on the device and aren't offered. */
  belongsHere?: (head: H) => boolean;
  /**
   * Takes a draft that may be stored on the server without asking: a user who declined it might enter it a second time.
   */
  restoresSentWithoutAsking?: boolean;
  /** Searches the server for a record that was sent without an answer. */
  findSent?: (sent: any, head: H) => Promise<SearchResult | undefined>;
  /** Called if the server has stored a record twice. */
  onDuplicates?: (records: Row[]) => void;
  /** Called if the record turns out to be stored on the server. Its draft is deleted afterwards. */
  onStored?: (record: Row, head: H) => Promise<void>;
  /** Called after the user has declined a draft, which is deleted then. */
  onDeclined?: (head: H) => Promise<unknown>;
}

/**
 * Asks the user about each stored draft of this kind until he takes one, and returns that; undefined if there is none
 * or he takes none. Deletes drafts that he declines, or that the server turns out to have stored. Doesn't ask about
 * drafts that were begun elsewhere in the app: they stay. Returns 'left' if he closes the question: then don't open the
 * record; he is asked again next time.
 */
export async function offerDrafts<H extends DraftInfo>(
  app: Pick<AppServices, 'askUser'>,
  kind: string,
  {
    fiscalPeriod = Number(data.donem_kodu),
    belongsHere = () => true,
    restoresSentWithoutAsking,
    onDeclined,
    findSent,
    onDuplicates,
    onStored,
  }: OfferOptions<H>,
): Promise<StoredDraft<H> | 'left' | undefined> {
  let chosen: StoredDraft<H> | 'left' | undefined;
  for (const found of await Draft.findUnused<H>(kind)) {
    const { draft, state, head, list } = found;
    if (chosen) {
      draft.release();
      continue;
    }
    if (state === 'damaged') {
      const answer = await app.askUser('Uyarı!', DAMAGED, ['Sakla', 'Sil'], 'Warning');
      if (answer === 'Sil') await draft.delete();
      else draft.release();
      continue;
    }
    const unansweredRequest = head.isAhead ? undefined : head.sent;
    const result =
      unansweredRequest &&
      findSent &&
      (await fetchRequestState(unansweredRequest, { find: one => findSent(one, head), onDuplicates }));
    if (result?.state === 'stored') {
      savedChanges.reloadLists();
      await onStored?.(result.recoveredRecord!, head);
      await draft.delete();
      continue;
    }
    if (result?.state === 'missing') head.sent = undefined;
    if (!belongsHere(head) || !canContinueInPeriod(fiscalPeriod, head)) {
      if (result?.state === 'missing') {
        await app.askUser('Uyarı!', `${translate._(MISSING)}\n${head.about}`, ['Tamam'], 'Warning');
        // The user is told only once: from now on the draft counts as never sent.
        draft.save(() => ({ head, list }));
      }
      draft.release();
    } else if (restoresSentWithoutAsking && head.sent) chosen = found;
    else {
      // Today's date is left out.
      const about = head.about.replace(`${formatDay(today())} `, '');
      const text = [
        head.sent ? UNSURE : QUESTION,
        about,
        state === 'whole' ? '' : INCOMPLETE,
        DELETED_ON_CANCEL,
      ]
        .filter(Boolean)
        .map(one => translate._(one))
        .join('\n');
      const answer = await app.askUser('Uyarı!', text, ['Tamam', 'Vazgeç'], 'Warning');
      if (answer === 'Tamam') chosen = found;
      else if (answer === 'Vazgeç') {
        await draft.delete();
        await onDeclined?.(head);
      } else {
        chosen = 'left';
        draft.release();
      }
    }
  }
  return chosen;
}

/**
 * Tells the user that the device has no room for what he enters, in a dialog, or, with `isStored`, by a passing message
 * that it has room again. Returns at once.
 */
export function showStorageState(app: Pick<AppServices, 'askUser' | 'showMessage'>, isStored: boolean): void {
  const full =
    'Cihazda yer kalmadı: girdikleriniz saklanamıyor. Uygulama kapanırsa kaybolurlar. Kaydedin ya da yer açın.';
  if (isStored) app.showMessage('Girdikleriniz yeniden cihazda saklanıyor.', 'Info');
  else void app.askUser('Uyarı!', full, ['Tamam'], 'Warning');
}

/**
 * Tells the user who leaves a record without an answer that it may be saved, and that this is checked when he opens the
 * screen again.
 */
export const showMayBeSaved = (app: Pick<AppServices, 'showMessage'>): void =>
  app.showMessage(LATER, 'Warning');

/**
 * Decides on the draft of a closed screen. Deletes it if the user has left the screen or logged out, as he has agreed
 * to that. Keeps it for the next time if the login was lost, if the record may be stored, or if the screen is still
 * open and only drawn anew.
 */
export function settleDraftOnClose(
  draft: Pick<Draft<unknown>, 'release' | 'delete'>,
  componentId: string,
  mayBeStored = false,
): void {
  const isLost = !data.session_id && !data.userGaveUpChanges;
  if (isLost) draft.release();
  // What is typed from now on is still stored.
  else if (navigation.isOpen(componentId)) return;
  else if (mayBeStored) draft.release();
  else void draft.delete();
}
