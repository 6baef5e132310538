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

/** What stands beside every record that can be offered again. */
export interface DraftInfo extends StartOfWork {
  /** For the user to know it by, and when he was at it. */
  about: string;
  /** Set if the record was sent, and nobody knows whether it is stored. */
  sent?: PendingRequest;
  /** More was typed since then: what is found on the server isn't all of it. */
  isAhead?: boolean;
}

interface OfferOptions<H> {
  /** The books that are worked in, where they aren't the open ones. */
  fiscalPeriod?: number;
  /**
   * Whether the copy was begun in this place. Others stay on the device until the record is opened where they were
   * begun.
   */
  belongsHere?: (head: H) => boolean;
  /** What may be stored is brought back unasked: who wanted none of it would forget that, and do the same twice. */
  restoresSentWithoutAsking?: boolean;
  /** Looks on the server for a record that was sent without an answer. */
  findSent?: (sent: any, head: H) => Promise<SearchResult | undefined>;
  /** Hears of the records when the network has stored one twice. */
  onDuplicates?: (records: Row[]) => void;
  /** Tells the user that the record turned out to be stored. */
  onStored?: (record: Row, head: H) => Promise<void>;
  /** The user doesn't want them. */
  onDeclined?: (head: H) => Promise<unknown>;
}

/**
 * Offers the user the copies that an earlier visit has left of one kind of record, and answers the one that he goes
 * on with. 'left': he has closed the question without an answer, so the record isn't opened and he is asked the next
 * time.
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
    const sent = head.isAhead ? undefined : head.sent;
    const result =
      sent && findSent && (await fetchRequestState(sent, { find: one => findSent(one, head), onDuplicates }));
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
        // Said once: from now on it is a record that was begun and not sent.
        draft.save(() => ({ head, list }));
      }
      draft.release();
    } else if (restoresSentWithoutAsking && head.sent) chosen = found;
    else {
      // Today's goes without saying.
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

/** Says when the device has no room any more for what is typed, and when it has again. */
export function showStorageState(app: Pick<AppServices, 'askUser' | 'showMessage'>, isStored: boolean): void {
  const full =
    'Cihazda yer kalmadı: girdikleriniz saklanamıyor. Uygulama kapanırsa kaybolurlar. Kaydedin ya da yer açın.';
  if (isStored) app.showMessage('Girdikleriniz yeniden cihazda saklanıyor.', 'Info');
  else void app.askUser('Uyarı!', full, ['Tamam'], 'Warning');
}

/**
 * Said when the user leaves a record that may be stored. Its copy stays on the device, and the next visit looks for
 * the record on the server.
 */
export const showMayBeSaved = (app: Pick<AppServices, 'showMessage'>): void =>
  app.showMessage(LATER, 'Warning');

/**
 * To be called when a record's screen is no longer drawn. If the user went to the menu or logged out, he has agreed
 * to lose the record, so its copy goes. It stays if the login was lost, if the record may be stored (`isUnsure`), or
 * if the screen only broke and is drawn again.
 */
export function settleDraftOnClose(
  draft: Pick<Draft<unknown>, 'release' | 'delete'>,
  componentId: string,
  mayBeStored = false,
): void {
  const isLost = !data.session_id && !data.userGaveUpChanges;
  if (isLost || mayBeStored) draft.release();
  else if (!navigation.isOpen(componentId)) void draft.delete();
}
