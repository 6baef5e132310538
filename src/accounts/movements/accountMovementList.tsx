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

interface AccountOrGroup {
  account?: AccountReference;
  group?: Key;
}

/** Opened for one account, or for all accounts of a group company. A field's quick menu knows the key only. */
async function loadAccountOrGroup({ screenParams }: ListContext): Promise<AccountOrGroup> {
  const { dataScreen: account, scf1700 } = screenParams.parameters ?? {};
  if (!account) return { group: scf1700?._key_scf_cari_grupsirket };
  if (account.carikartkodu) return { account };
  const answer = await webservice.call<Account>('scf_carikart_getir', { key: account._key });
  return { account: { ...account, ...(answer.state === 'done' && answer.reply.result) } };
}

/** Without anything that names an account a list would show everybody's records. */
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

function movementsRequest({ loadedData: { account, group } }: ListContext<AccountOrGroup>): RequestPart {
  if (hasKey(account?._key)) return { params: { _key: account!._key } };
  return hasKey(group) ? { params: { _key_scf_cari_grupsirket: group } } : { matchesNothing: true };
}

const groupReportAction: ListAction<any> = reportAction('scf1700a', 'Cari Grup Şirketi Bakiye Raporu');

/** The reports on one account or, where the list shows a group company, on that. */
const reportActions = (_: unknown, list: ListContext<AccountOrGroup>): ListAction<void>[] => {
  const { account } = list.loadedData ?? {};
  if (account) return actionsOnRecord(accountReportActions, account as AccountRow, 'document-text-outline');
  return [{ ...groupReportAction, icon: 'reader' }];
};

/** The documents of one account. A group company has only movements. */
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

/** Movements of a group say whose they are. */
function MovementAccount({ row, list }: { row: AccountMovement; list: ListContext<AccountOrGroup> }) {
  if (!list.loadedData?.group) return null;
  return (
    <Text style={styles.owner} numberOfLines={1}>
      {[row.carikartkodu, row.cariunvan].filter(Boolean).join(' ')}
    </Text>
  );
}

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
    // With their options: those keep other departments' tasks from who may not see them.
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
