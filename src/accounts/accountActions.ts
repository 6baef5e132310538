import { isYes } from '@/core/flags';
import { parameter } from '@/core/parameters';
import type { Account, AccountRow } from '@/core/records/accounts';
import { reportAction, screenAction } from '@/framework/list/standardActions';
import type { ListAction } from '@/framework/list/types';
import { ZERO_AS_EMPTY } from '@/framework/rows/listFields';

export const VIEW_MOVEMENTS_RIGHT = 'scf.scf1100.05';

/** For `valueTexts` of lists whose rows have either a debit or a credit: the side that is 0 stays empty. */
export const hideZeroAmounts = { borc: ZERO_AS_EMPTY, alacak: ZERO_AS_EMPTY };

/**
 * Returns a function for the `initialValue` of a yes-no option. It gives 'False' if the company has set this parameter
 * to no, else 'True'.
 */
export const yesUnlessParameterSaysNo = (parameterKey: string) => () =>
  !isYes(parameter(parameterKey), true) ? 'False' : 'True';

/** What names an account: its key and, if they are known, its code and name. */
export type AccountReference = Pick<Account, '_key'> & Partial<Pick<Account, 'carikartkodu' | 'unvan'>>;
export const accountReferenceOf = ({ _key, carikartkodu, unvan }: AccountReference): AccountReference => ({
  _key,
  carikartkodu,
  unvan,
});

/** Returns a menu entry that opens a screen for the row's account. Only users with `right` see it. */
const accountScreenAction = (
  screen: string,
  text: string,
  key: string,
  right: string,
): ListAction<AccountRow> =>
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
/** Opens the account's sums, as the server computes them now. */
export const statusAction = accountScreenAction(
  'Scf1140',
  'Cari Hesap Durumu',
  'hesapdurum',
  'scf.scf1100.07',
);

/** Each opens the page of a report that is filled in for the row's account. */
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
