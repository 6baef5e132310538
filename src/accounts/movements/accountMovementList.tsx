import { StyleSheet, Text } from 'react-native';
import {
  type AccountReference,
  accountReportActions,
  hideZeroAmounts,
  yesUnlessParameterSaysNo,
} from '@/accounts/accountActions';
import { dispatchNotesOption } from '@/accounts/list/accountList';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { hasKey, type Key } from '@/core/keys';
import type { Account, AccountMovement, AccountRow } from '@/core/records/accounts';
import { webservice } from '@/core/webservice';
import {
  branchOption,
  fiscalPeriodOption,
  upperOperationsOption,
  yesNoOption,
} from '@/framework/list/commonOptions';
import { createHeading } from '@/framework/list/createHeading';
import { defineList } from '@/framework/list/defineList';
import { actionsOnRecord, designAction, reportAction, viewOnTap } from '@/framework/list/standardActions';
import type { Condition, ListAction, ListContext, ListTab, RequestPart } from '@/framework/list/types';
import { formOfMovement, movementId } from '@/framework/records/formOfMovement';
import { rowDesign } from '@/framework/rows/rowDesign';

/** What the list was opened for: one account, or the key of a group of companies. */
interface AccountOrGroup {
  account?: AccountReference;
  group?: Key;
}

/**
 * Returns the account or the group of accounts that the list was opened for. If only the account's key is known,
 * fetches the account; without an answer, of which the user has been told, the key alone comes back.
 */
async function loadAccountOrGroup({ screenParams }: ListContext): Promise<AccountOrGroup> {
  const { dataScreen: account, scf1700 } = screenParams.parameters ?? {};
  if (!account) return { group: scf1700?._key_scf_cari_grupsirket };
  if (account.carikartkodu) return { account };
  const answer = await webservice.call<Account>('scf_carikart_getir', { key: account._key });
  return { account: { ...account, ...(answer.state === 'done' && answer.reply.result) } };
}

/**
 * Returns a function for a tab's `baseRequest` that restricts it to the list's account. The tab stays empty if there is
 * no account or `conditionFor` returns false, so that it never shows the records of others.
 */
const requestForAccount =
  (conditionFor: (account: AccountReference) => Condition | false) =>
  ({ loadedData }: ListContext<AccountOrGroup>): RequestPart => {
    const found = loadedData.account && conditionFor(loadedData.account);
    return found ? { filters: [found] } : { matchesNothing: true };
  };
const requestByCode = requestForAccount(
  ({ carikartkodu }) => Boolean(carikartkodu) && ['carikodu', '=', carikartkodu],
);
const requestByKey = requestForAccount(({ _key }) => hasKey(_key) && ['_key_scf_carikart', '=', _key]);

/**
 * Returns the request for the movements of the account, or of all accounts in the group. Nothing matches if the list
 * was opened for neither.
 */
function movementsRequest({ loadedData: { account, group } }: ListContext<AccountOrGroup>): RequestPart {
  if (hasKey(account?._key)) return { params: { _key: account!._key } };
  return hasKey(group) ? { params: { _key_scf_cari_grupsirket: group } } : { matchesNothing: true };
}

const groupReportAction: ListAction<any> = reportAction('scf1700a', 'Cari Grup Şirketi Bakiye Raporu');

/** Returns the reports about the account or, if the list was opened for a group, the one about groups. */
const reportActions = (_: unknown, list: ListContext<AccountOrGroup>): ListAction<void>[] => {
  const { account } = list.loadedData ?? {};
  if (account) return actionsOnRecord(accountReportActions, account as AccountRow, 'document-text');
  return [{ ...groupReportAction, icon: 'reader' }];
};

/**
 * Returns a tab that shows another list, such as invoices. It is hidden if the list was opened for a group.
 * `storageSuffix` completes the name under which the tab's design and filters are stored; `more` are further settings
 * of the tab, above all the `baseRequest` that restricts it to the account.
 */
const createRecordsTab = (
  label: string,
  listScreen: string,
  storageSuffix: string,
  more: Partial<ListTab>,
): ListTab => ({
  label,
  listScreen,
  storageName: `Scf1110${storageSuffix}`,
  isShown: ({ parameters }) => Boolean(parameters?.dataScreen),
  ...more,
});
const documentsTabSettings = {
  baseRequest: requestByCode,
  options: [branchOption('_key_sis_sube_source', { includesNone: true })],
};
const notesTabSettings = { baseRequest: requestByKey, options: [] };

/** Shows whose movement a row is. Only in the list of a group, where that differs. */
function MovementAccount({ row, list }: { row: AccountMovement; list: ListContext<AccountOrGroup> }) {
  if (!list.loadedData?.group) return null;
  return (
    <Text style={styles.owner} numberOfLines={1}>
      {[row.carikartkodu, row.cariunvan].filter(Boolean).join(' ')}
    </Text>
  );
}

/**
 * All bookings of an account with its running balance, and its invoices, orders, tasks and so on in further tabs. Also
 * opens for a group of companies.
 */
export const AccountMovementList = defineList<AccountMovement, AccountOrGroup>({
  code: 'Scf1110',
  title: 'Cari Hesap Hareketleri',
  method: 'scf_carikart_hareket_listele',
  rights: { list: 'scf.scf1110.00', view: 'scf.scf1110.01' },
  load: loadAccountOrGroup,
  headers: [
    createHeading(({ loadedData }) => [loadedData?.account?.unvan, loadedData?.account?.carikartkodu]),
  ],
  searchFields: ['fisno', 'aciklama', 'turu'],
  row: {
    nameField: 'fisno',
    identityOf: movementId,
    valueTexts: hideZeroAmounts,
    footer: MovementAccount,
    design: rowDesign(
      ['tarih #1E8CCC 14 left 3', 'fisno black 12 left 3', 'bakiye+ba #1E8CCC 14 bold right 4 yerelpara'],
      [
        'turuack+aciklama #FF6D00 14 left 4',
        'borc red 14 right 3 yerelpara',
        'alacak #00994C 14 right 3 yerelpara',
      ],
    ),
  },
  record: formOfMovement,
  tapAction: viewOnTap,
  rowMenu: [designAction],
  options: [fiscalPeriodOption],
  addMenu: reportActions,
  addButton: { label: 'Raporlar', icon: 'reader' },
  tabs: [
    {
      label: 'HAREKETLER',
      baseRequest: movementsRequest,
      options: [
        branchOption(),
        dispatchNotesOption,
        yesNoOption(
          'teslimolmamissiparisler',
          'Teslim Olmamış Siparişleri de Dahil Et',
          yesUnlessParameterSaysNo('scf.cari.hareketler.siparisleridahilet'),
        ),
        yesNoOption('teminatlarigoster', 'Teminatlar (Çek, senet, ...)', 'False'),
        upperOperationsOption,
      ],
    },
    createRecordsTab('FATURA', 'Scf2220', 'Fatura', documentsTabSettings),
    createRecordsTab('İRSALİYE', 'Scf2210', 'Irsaliye', documentsTabSettings),
    createRecordsTab('SİPARİŞ', 'Scf2200', 'Siparis', documentsTabSettings),
    createRecordsTab('TEKLİF', 'Scf2500', 'Teklif', documentsTabSettings),
    // This tab keeps the list's own options, because they hide the tasks of other departments from users without the
    // right.
    createRecordsTab('GÖREVLER', 'Gts1000', 'Gorevler', { baseRequest: requestByKey }),
    createRecordsTab('GÖRÜŞMELER', 'Gts2000', 'Gorusme', notesTabSettings),
    createRecordsTab('SERVİS', 'Shy1000', 'Servis', { ...notesTabSettings, tapAction: null }),
  ],
});

const styles = StyleSheet.create({
  owner: {
    paddingHorizontal: 12,
    paddingBottom: 6,
    fontSize: fonts.FONTSIZESMALLTEXT,
    color: colors.TEXTDARK,
  },
});
