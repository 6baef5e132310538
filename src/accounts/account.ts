import { isYes } from '@/core/flags';
import type { Key } from '@/core/keys';
import { parameter } from '@/core/parameters';
import { reportAction, screenAction } from '@/framework/list/standardActions';
import type { Row } from '@/framework/list/types';
import { ZERO_AS_EMPTY } from '@/framework/rows/listFields';

/** Whoever holds it sees an account's movements. */
export const MOVEMENTS = 'scf.scf1100.05';

/** An amount stands on one side; the other side stays empty. */
export const oneSided = { borc: ZERO_AS_EMPTY, alacak: ZERO_AS_EMPTY };

/** Counted in, unless the company says no. */
export const unlessRefused = (name: string) => () => (!isYes(parameter(name), true) ? 'False' : 'True');

export interface Account {
  _key: Key;
  carikartkodu?: string;
  unvan?: string;
}
export const accountOf = ({ _key, carikartkodu, unvan }: Row) => ({ _key, carikartkodu, unvan }) as Account;

/** Screens about one account, as every list of accounts offers them. */
const about = (screen: string, text: string, key: string, right: string) =>
  screenAction(
    screen,
    text,
    row => ({
      parameters: { dataScreen: accountOf(row) },
    }),
    { key, right },
  );
export const movements = about('Scf1110', 'Cari Hesap Hareketleri', 'hesaphareket', MOVEMENTS);
export const status = about('Scf1140', 'Cari Hesap Durumu', 'hesapdurum', 'scf.scf1100.07');

export const accountReports = (
  [
    ['scf1110a', 'Cari Hesap Ekstresi', MOVEMENTS],
    ['scf1111a', 'Cari Hesap Mutabakat Formu', MOVEMENTS],
    ['scf1140a', 'Cari Hesap Durumu', 'scf.scf1100.07'],
    ['scf9012b', 'Form Ba-Bs Cari Mutabakat Formu', 'scf.scf9000.9005a'],
    ['scf9014b', 'Cari Vade Ekstre Raporu', 'scf.scf9000.9014b'],
  ] as const
).map(([code, text, right]) =>
  reportAction(
    code,
    text,
    row => ({
      mailToParams: { getirWsName: 'scf_carikart_getir', getirWsKey: row._key },
      carikartkodu: accountOf(row),
    }),
    right,
  ),
);
