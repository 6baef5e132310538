import { translate } from '@/core/translate';
import type { Io } from '@/framework/io';
import { Draft, type Kept } from './draft';

const QUESTION = 'Kaydedilmemiş veriler getirilsin mi?';
const CUT = 'Cihazda yer kalmadığı için son girilenler saklanamamış.';

const OUTDATED =
  'Kaydedilmemiş değişiklikleriniz vardı, ancak belge bu arada değişti. Değişiklikleri yeniden girin.';
const PERHAPS =
  'Son kaydınıza yanıt gelmemişti ve belge o zamandan beri değişti. Değişiklikleriniz belgede olabilir, önce bakın.';

interface Offered {
  /** Of the stored record now: changes to it only fit while it is as it was. None for a new one. */
  stamp?: string;
  /** The user doesn't want them. */
  declined?: () => Promise<unknown>;
}

/**
 * Offers what an earlier visit has left of one kind of record; beside its journal stand `about`, for the user to know it
 * by, the `stamp`, and whether it was `sent`. 'left': so this record is left too, and will be asked about again.
 */
export async function offerKept(
  io: Pick<Io, 'ask'>,
  kind: string,
  { stamp, declined }: Offered,
): Promise<Kept | 'left' | undefined> {
  let chosen: Kept | 'left' | undefined;
  for (const kept of await Draft.find(kind)) {
    const { draft, state, more } = kept;
    const notice = (text: string) => io.ask('Uyarı!', text, ['Tamam'], 'Warning');
    if (chosen) draft.release();
    else if (state === 'sealed') {
      await notice('Kaydedilmemiş bir belge vardı, ancak parolanız değiştiği için okunamıyor.');
      await draft.forget();
    } else if (stamp !== undefined && stamp !== more.stamp) {
      await notice(more.sent ? PERHAPS : OUTDATED);
      await draft.forget();
    } else {
      const text = [translate._(QUESTION), more.about, state === 'whole' ? '' : translate._(CUT)]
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
