import { StyleSheet, Text } from 'react-native';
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
import { type AccountReference, accountReports, oneSided, unlessRefused } from '../account';
import { uninvoicedNotes } from '../list/Scf1100';

interface Loaded {
  account?: AccountReference;
  group?: Key;
}

/** Opened for one account, or for all accounts of a group company. A field's quick menu knows the key only. */
async function load({ screenParams }: ListContext): Promise<Loaded> {
  const { dataScreen: account, scf1700 } = screenParams.parameters ?? {};
  if (!account) return { group: scf1700?._key_scf_cari_grupsirket };
  if (account.carikartkodu) return { account };
  const answer = await webservice.call<Account>('scf_carikart_getir', { key: account._key });
  return { account: { ...account, ...(answer.state === 'done' && answer.reply.result) } };
}

/** Without anything that names an account a list would show everybody's records. */
const bound =
  (condition: (account: AccountReference) => Condition | false) =>
  ({ loadedData }: ListContext<Loaded>): RequestPart => {
    const found = loadedData.account && condition(loadedData.account);
    return found ? { filters: [found] } : { matchesNothing: true };
  };
const byCode = bound(({ carikartkodu }) => Boolean(carikartkodu) && ['carikodu', '=', carikartkodu]);
const byKey = bound(({ _key }) => hasKey(_key) && ['_key_scf_carikart', '=', _key]);

function movementsOf({ loadedData: { account, group } }: ListContext<Loaded>): RequestPart {
  if (hasKey(account?._key)) return { params: { _key: account!._key } };
  return hasKey(group) ? { params: { _key_scf_cari_grupsirket: group } } : { matchesNothing: true };
}

const groupReport: ListAction<any> = reportAction('scf1700a', 'Cari Grup Şirketi Bakiye Raporu');

/** The reports on one account or, where the list shows a group company, on that. */
const reports = (_: unknown, list: ListContext<Loaded>): ListAction<void>[] => {
  const { account } = list.loadedData ?? {};
  if (account) return actionsOnRecord(accountReports, account as AccountRow, 'document-text-outline');
  return [{ ...groupReport, icon: 'reader' }];
};

/** The documents of one account. A group company has only movements. */
const tab = (label: string, listScreen: string, state: string, more: Partial<ListTab>): ListTab => ({
  label,
  listScreen,
  storageName: `Scf1110${state}`,
  isShown: ({ parameters }) => Boolean(parameters?.dataScreen),
  ...more,
});
const documents = {
  baseRequest: byCode,
  options: [branchOption('_key_sis_sube_source', { includesNone: true })],
};
const notes = { baseRequest: byKey, options: [] };

/** Movements of a group say whose they are. */
function AccountOfRow({ row, list }: { row: AccountMovement; list: ListContext<Loaded> }) {
  if (!list.loadedData?.group) return null;
  return (
    <Text style={styles.owner} numberOfLines={1}>
      {[row.carikartkodu, row.cariunvan].filter(Boolean).join(' ')}
    </Text>
  );
}

export const Scf1110 = defineList<AccountMovement, Loaded>({
  code: 'Scf1110',
  title: 'Cari Hesap Hareketleri',
  method: 'scf_carikart_hareket_listele',
  rights: { list: 'scf.scf1110.00', view: 'scf.scf1110.01' },
  load,
  headers: [
    createHeading(({ loadedData }) => [loadedData?.account?.unvan, loadedData?.account?.carikartkodu]),
  ],
  searchFields: ['fisno', 'aciklama', 'turu'],
  row: {
    nameField: 'fisno',
    identityOf: movementId,
    valueTexts: oneSided,
    footer: AccountOfRow,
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
  addMenu: reports,
  addButton: { label: 'Raporlar', icon: 'reader' },
  tabs: [
    {
      label: 'HAREKETLER',
      baseRequest: movementsOf,
      options: [
        branchOption(),
        uninvoicedNotes,
        yesNoOption(
          'teslimolmamissiparisler',
          'Teslim Olmamış Siparişleri de Dahil Et',
          unlessRefused('scf.cari.hareketler.siparisleridahilet'),
        ),
        yesNoOption('teminatlarigoster', 'Teminatlar (Çek, senet, ...)', 'False'),
        upperOperationsOption,
      ],
    },
    tab('FATURA', 'Scf2220', 'Fatura', documents),
    tab('İRSALİYE', 'Scf2210', 'Irsaliye', documents),
    tab('SİPARİŞ', 'Scf2200', 'Siparis', documents),
    tab('TEKLİF', 'Scf2500', 'Teklif', documents),
    // With their options: those keep other departments' tasks from who may not see them.
    tab('GÖREVLER', 'Gts1000', 'Gorevler', { baseRequest: byKey }),
    tab('GÖRÜŞMELER', 'Gts2000', 'Gorusme', notes),
    tab('SERVİS', 'Shy1000', 'Servis', { ...notes, tapAction: null }),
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
