import { isYes } from '@/core/flags';
import { parameter } from '@/core/parameters';
import type { Account, AccountRow } from '@/core/records/accounts';
import { reportAction, screenAction } from '@/framework/list/standardActions';
import { ZERO_AS_EMPTY } from '@/framework/rows/listFields';

/** Whoever holds it sees an account's movements. */
export const VIEW_MOVEMENTS_RIGHT = 'scf.scf1100.05';

/** An amount stands on one side; the other side stays empty. */
export const hideZeroAmounts = { borc: ZERO_AS_EMPTY, alacak: ZERO_AS_EMPTY };

/** Counted in, unless the company says no. */
export const yesUnlessParameterSaysNo = (parameterKey: string) => () =>
  !isYes(parameter(parameterKey), true) ? 'False' : 'True';

/** What names an account: its key and, if they are known, its code and name. */
export type AccountReference = Pick<Account, '_key'> & Partial<Pick<Account, 'carikartkodu' | 'unvan'>>;
export const accountReferenceOf = ({ _key, carikartkodu, unvan }: AccountReference): AccountReference => ({
  _key,
  carikartkodu,
  unvan,
});

/** Screens about one account, as every list of accounts offers them. */
const accountScreenAction = (screen: string, text: string, key: string, right: string) =>
  screenAction<AccountRow>(
    screen,
    text,
    row => ({
      parameters: { dataScreen: accountReferenceOf(row) },
    }),
    { key, right },
  );
export const movementsAction = accountScreenAction(
  'Scf1110',
  'Cari Hesap Hareketleri',
  'hesaphareket',
  VIEW_MOVEMENTS_RIGHT,
);
export const statusAction = accountScreenAction(
  'Scf1140',
  'Cari Hesap Durumu',
  'hesapdurum',
  'scf.scf1100.07',
);

export const accountReportActions = (
  [
    ['scf1110a', 'Cari Hesap Ekstresi', VIEW_MOVEMENTS_RIGHT],
    ['scf1111a', 'Cari Hesap Mutabakat Formu', VIEW_MOVEMENTS_RIGHT],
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
      carikartkodu: accountReferenceOf(row),
    }),
    right,
  ),
);
