import { data } from '@/core/data';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import type { Io } from '@/framework/io';
import { Draft, type Left } from './draft';

const QUESTION = 'Kaydedilmemiş veriler getirilsin mi?';
const CUT = 'Cihazda yer kalmadığı için son girilenler saklanamamış.';

const OUTDATED =
  'Kaydedilmemiş değişiklikleriniz vardı, ancak belge bu arada değişti. Değişiklikleri yeniden girin.';
const PERHAPS =
  'Son kaydınıza yanıt gelmemişti ve belge o zamandan beri değişti. Değişiklikleriniz belgede olabilir, önce bakın.';

/** What stands beside every record that can be offered again. */
export interface About {
  /** For the user to know it by. */
  about: string;
  /** Of the stored record that it changes. */
  stamp?: string;
  /** It had gone out, and no answer had come yet. */
  sent?: unknown;
}

interface Offered<H> {
  /** Whether it had been sent, and has turned out to be stored; then the user has been told. */
  arrived?: (kept: Left<H>) => Promise<boolean>;
  /** Of the stored record now: changes to it only fit while it is as it was. None for a new one. */
  stamp?: string;
  /** The user doesn't want them. */
  declined?: () => Promise<unknown>;
}

/**
 * Offers what an earlier visit has left of one kind of record. 'left': so this record is left too, and will be asked
 * about again.
 */
export async function offerKept<H extends About>(
  io: Pick<Io, 'ask'>,
  kind: string,
  { stamp, declined, arrived }: Offered<H>,
): Promise<Left<H> | 'left' | undefined> {
  let chosen: Left<H> | 'left' | undefined;
  for (const kept of await Draft.find<H>(kind)) {
    const { draft, state, head } = kept;
    const notice = (text: string) => io.ask('Uyarı!', text, ['Tamam'], 'Warning');
    if (chosen) draft.release();
    else if (state === 'sealed') {
      await notice('Kaydedilmemiş bir belge vardı, ancak parolanız değiştiği için okunamıyor.');
      await draft.forget();
    } else if (head.sent && (await arrived?.(kept))) await draft.forget();
    else if (stamp !== undefined && stamp !== head.stamp) {
      await notice(head.sent ? PERHAPS : OUTDATED);
      await draft.forget();
    } else {
      const text = [translate._(QUESTION), head.about, state === 'whole' ? '' : translate._(CUT)]
        .filter(Boolean)
        .join('\n');
      const answer = await io.ask('Uyarı!', text, ['Tamam', 'Vazgeç'], 'Warning');
      if (answer === 'Tamam') chosen = kept;
      else if (answer === 'Vazgeç') {
        await draft.forget();
        await declined?.();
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
 * A record's screen is no longer drawn. Where all screens were closed at once, who went to the menu has agreed to lose
 * the record; who lost the login has not, and one that only broke is drawn again.
 */
export function leaveBehind(draft: Pick<Draft<unknown>, 'release' | 'forget'>, componentId: string): void {
  if (!data.session_id) draft.release();
  else if (!navigation.isOpen(componentId)) void draft.forget();
}
