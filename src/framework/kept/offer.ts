import { changes } from '@/core/changes';
import { data } from '@/core/data';
import type { Row } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import type { Io } from '@/framework/io';
import { type Sent, type Traces, whatBecame } from '../delivery/deliver';
import { Draft, type LeftCopy } from './draft';

const QUESTION = 'Kaydedilmemiş veriler getirilsin mi?';
const UNSURE = 'Son kaydınıza yanıt gelmemişti, kaydedilmiş olabilir. Girdikleriniz getirilsin mi?';
const DAMAGED = 'Kaydedilmemiş bir belge var, ancak cihazdaki kopyası okunamıyor. Silinsin mi?';
const CUT = 'Cihazda yer kalmadığı için son girilenler saklanamamış.';

const LATER =
  'Son kaydınıza yanıt gelmemişti. Kaydedilip kaydedilmediğine, bu ekranı yeniden açtığınızda bakılır.';

/** What stands beside every record that can be offered again. */
export interface About {
  /** For the user to know it by. */
  about: string;
  /** It had gone out, and no answer had come yet. */
  sent?: Sent;
}

interface Offered<H> {
  /** Whether it was begun here: else it waits until it is opened there. */
  isHere?: (head: H) => boolean;
  /** Looks on the server for one that had been sent. */
  find?: (sent: any) => Promise<Traces | undefined>;
  /** It is stored: says so. */
  tell?: (record: Row, head: H) => Promise<void>;
  /** The user doesn't want them; `isUnsure`: they may be stored. */
  declined?: (head: H, isUnsure: boolean) => Promise<unknown>;
}

/**
 * Offers what an earlier visit has left of one kind of record. 'left': so this record is left too, and will be asked
 * about again.
 */
export async function offerKept<H extends About>(
  io: Pick<Io, 'ask'>,
  kind: string,
  { isHere = () => true, declined, find, tell }: Offered<H>,
): Promise<LeftCopy<H> | 'left' | undefined> {
  let chosen: LeftCopy<H> | 'left' | undefined;
  for (const kept of await Draft.find<H>(kind)) {
    const { draft, state, head } = kept;
    if (chosen) {
      draft.release();
      continue;
    }
    if (state === 'damaged') {
      const answer = await io.ask('Uyarı!', DAMAGED, ['Sakla', 'Sil'], 'Warning');
      if (answer === 'Sil') await draft.forget();
      else draft.release();
      continue;
    }
    const became = head.sent && find && (await whatBecame(head.sent, { find }));
    if (became?.state === 'stored') {
      changes.note();
      await tell?.(became.unheard!, head);
      await draft.forget();
    } else if (!isHere(head)) draft.release();
    else {
      const isUnsure = !!head.sent && became?.state !== 'missing';
      const text = [isUnsure ? UNSURE : QUESTION, head.about, state === 'whole' ? '' : CUT]
        .filter(Boolean)
        .map(one => translate._(one))
        .join('\n');
      const answer = await io.ask('Uyarı!', text, ['Tamam', 'Vazgeç'], 'Warning');
      if (answer === 'Tamam') chosen = kept;
      else if (answer === 'Vazgeç') {
        await draft.forget();
        await declined?.(head, isUnsure);
      } else {
        chosen = 'left';
        draft.release();
      }
    }
  }
  return chosen;
}

/** Says when the device has no room any more for what is typed, and when it has again. */
export function tellRoom(io: Pick<Io, 'ask' | 'say'>, isKept: boolean): void {
  const full =
    'Cihazda yer kalmadı: girdikleriniz saklanamıyor. Uygulama kapanırsa kaybolurlar. Kaydedin ya da yer açın.';
  if (isKept) io.say('Girdikleriniz yeniden cihazda saklanıyor.', 'Info');
  else void io.ask('Uyarı!', full, ['Tamam'], 'Warning');
}

/**
 * Who leaves a record of which nobody knows whether it is stored gives nothing up: the copy stays, and is looked for on
 * the server the next time.
 */
export const sayUnsure = (io: Pick<Io, 'say'>): void => io.say(LATER, 'Warning');

/**
 * A record's screen is no longer drawn. Where all screens were closed at once, who went to the menu or logged out has
 * agreed to lose the record; who lost the login has not, and one that only broke is drawn again.
 */
export function leaveBehind(
  draft: Pick<Draft<unknown>, 'release' | 'forget'>,
  componentId: string,
  isUnsure = false,
): void {
  const isLost = !data.session_id && !data.isGivenUp;
  if (isLost || isUnsure) draft.release();
  else if (!navigation.isOpen(componentId)) void draft.forget();
}
