import { isYes } from '@/core/flags';
import { parameter } from '@/core/parameters';
import type { Account, AccountRow } from '@/core/records/accounts';
import { reportAction, screenAction } from '@/framework/list/standardActions';
import { ZERO_AS_EMPTY } from '@/framework/rows/listFields';

/** Whoever holds it sees an account's movements. */
export const MOVEMENTS = 'scf.scf1100.05';

/** An amount stands on one side; the other side stays empty. */
export const oneSided = { borc: ZERO_AS_EMPTY, alacak: ZERO_AS_EMPTY };

/** Counted in, unless the company says no. */
export const unlessRefused = (name: string) => () => (!isYes(parameter(name), true) ? 'False' : 'True');

/** What names an account: its key and, if they are known, its code and name. */
export type AccountReference = Pick<Account, '_key'> & Partial<Pick<Account, 'carikartkodu' | 'unvan'>>;
export const accountOf = ({ _key, carikartkodu, unvan }: AccountReference): AccountReference => ({
  _key,
  carikartkodu,
  unvan,
});

/** Screens about one account, as every list of accounts offers them. */
const about = (screen: string, text: string, key: string, right: string) =>
  screenAction<AccountRow>(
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
  reportAction<AccountRow>(
    code,
    text,
    row => ({
      mailToParams: { getirWsName: 'scf_carikart_getir', getirWsKey: row._key },
      carikartkodu: accountOf(row),
    }),
    right,
  ),
);
