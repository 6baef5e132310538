import { hasKey } from '@/core/keys';
import type { LedgerAccount, LedgerMovement } from '@/core/records/accounting';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { fetchForLoad } from '@/framework/list/listService';
import { designAction, reportAction, slipParameter, viewAction } from '@/framework/list/standardActions';
import type { ListAction, ListContext, ListOption } from '@/framework/list/types';
import { linkedRecordForm, recordForms, voucherNames } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { type AccountName, ledgerReport } from './accountReports';

const VIEW_RIGHT = 'muh.muh1000.01';
/** Which sides an account has, by `hesapturu`. */
const SIDES: Record<string, string> = { 1: 'Borç + Alacak', 2: 'Borç', 3: 'Alacak' };

/**
 * Returns the account that the list was opened for; fetches it if only its key is known. Undefined if the list was
 * opened for none: then it shows no bookings. Throws `ListNotLoaded` without an answer; the list then offers another
 * try.
 */
async function loadAccount({ screenParams }: ListContext): Promise<AccountName | undefined> {
  const account = screenParams.parameters?.dataScreen ?? { _key: screenParams.props.defaultParams };
  if (!hasKey(account._key)) return undefined;
  if (account.hesapkodu) return account;
  return {
    ...account,
    ...(await fetchForLoad<LedgerAccount>('muh_hesapkarti_getir', { key: account._key })),
  };
}

/**
 * Returns a list option that only tells something about the account: it can't be changed and restricts nothing.
 * `describe`: returns its text, empty if undefined.
 */
const createInfoOption = (
  key: string,
  title: string,
  describe: (account: AccountName) => string | undefined,
) =>
  ({
    key,
    title,
    isLocked: true,
    choices: list => [['1', (list.loadedData && describe(list.loadedData)) ?? '']],
    initialValue: '1',
    requestPart: () => ({}),
  }) satisfies ListOption<AccountName | undefined>;

export const LedgerMovementList = defineList<LedgerMovement, AccountName | undefined>({
  code: 'Muh1010',
  title: 'Muhasebe Hesap Hareketleri Listesi',
  method: 'muh_hesapkarti_hareket_listele',
  rights: { list: 'muh.muh1000.00', view: VIEW_RIGHT, change: 'muh.muh1000.03' },
  load: loadAccount,
  // Without an account the server would send the bookings on all of them.
  baseRequest: list =>
    list.loadedData ? { params: { _key: list.loadedData._key } } : { matchesNothing: true },
  headers: [createHeading(list => [list.loadedData?.aciklama, list.loadedData?.hesapkodu])],
  options: [
    createInfoOption('hesapkodu', 'Kodu', account => account.hesapkodu),
    createInfoOption('aciklama', 'Adı', account => account.aciklama),
    createInfoOption('hesapturu', 'Türü', account => SIDES[String(account.hesapturu)]),
  ],
  searchFields: ['hesapkodu', 'hesapaciklamasi'],
  row: {
    nameField: 'fisno',
    valueTexts: { turu: voucherNames },
    design: rowDesign(
      ['fisno #FF6D00 14 left 3', 'subeadi #1E8CCC 10 center 4', 'tarih black 12 right 2'],
      ['turu black 14 left 8'],
      [
        'borc+" (B)" black 14 bold left 4 para',
        'alacak+" (A)" black 14 bold center 4 para',
        'kbakiye_yerel+doviz black 14 bold right 4 para',
      ],
      ['hesapaciklamasi black 10 left 6'],
    ),
  },
  // The right to change accounts is also the one to change what was booked on them.
  record: { ...linkedRecordForm(recordForms.voucher, '_key_muh_muhasebefisi'), rights: undefined },
  rowMenu: [viewAction, designAction],
  reports: (_, openList) => [
    reportAction(
      'muh1201a',
      'Muhasebe Fişi',
      ({ _key_muh_muhasebefisi: _key, fisno }) => slipParameter({ _key, fisno }),
      VIEW_RIGHT,
    ),
    { ...ledgerReport, run: (__, list) => ledgerReport.run(openList.loadedData!, list) } as ListAction<any>,
  ],
});
