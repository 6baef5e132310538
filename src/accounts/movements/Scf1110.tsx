import { StyleSheet, Text, View } from 'react-native';
import { WebServiceBody } from '@/core/bodies';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/info';
import { hasKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { defineList } from '@/framework/list/define';
import { report, rowDesign } from '@/framework/list/entries';
import { openRecord } from '@/framework/list/open';
import { branches, period, upperOperations } from '@/framework/list/options';
import type { Action, Cond, Ctx, Option, Part, Row, Tab } from '@/framework/list/types';
import { design } from '@/framework/rows/design';
import { type Account, accountReports, BALANCES, balanceFields, oneSided } from '../account';
import { uninvoicedNotes, YES_NO } from '../list/Scf1100';
import { type Source, sourceOf, sources } from './source';

interface Loaded {
  account?: Account;
  group?: unknown;
}

/** Opened for one account, or for all accounts of a group company. A field's quick menu knows the key only. */
async function load({ opening }: Ctx): Promise<Loaded> {
  const { dataScreen: account, scf1700 } = opening.parameters ?? {};
  if (!account) return { group: scf1700?._key_scf_cari_grupsirket };
  if (account.carikartkodu) return { account };
  const answer = await webservice.call<Account>(
    WebServiceBody.getDataWithKey(account._key, 'scf_carikart_getir'),
    'scf',
  );
  return { account: { ...account, ...(answer.state === 'done' && answer.reply.result) } };
}

/** Without anything that names an account a list would show everybody's records. */
const bound =
  (condition: (account: Account) => Cond | false) =>
  ({ loaded }: Ctx<Loaded>): Part => {
    const found = loaded.account && condition(loaded.account);
    return found ? { filters: [found] } : { none: true };
  };
const byCode = bound(({ carikartkodu }) => Boolean(carikartkodu) && ['carikodu', '=', carikartkodu]);
const byKey = bound(({ _key }) => hasKey(_key) && ['_key_scf_carikart', '=', _key]);

function movementsOf({ loaded: { account, group } }: Ctx<Loaded>): Part {
  if (hasKey(account?._key)) return { params: { _key: account!._key } };
  return hasKey(group) ? { params: { _key_scf_cari_grupsirket: group } } : { none: true };
}

/** The source only tells where a movement comes from: it is opened to be looked at. */
const show = (sourceOfRow: (row: Row) => Source | undefined): Action => ({
  key: 'incele',
  text: 'Görüntüle',
  run(row, c) {
    const source = sourceOfRow(row);
    if (!source) return infoPanel.updatePanel('Bu hareketin açılacak bir belgesi yok.', 'Info');
    if (!c.can(source.rights[0]))
      return infoPanel.updatePanel(
        [translate._('Yetki ya da yetkileriniz yok'), translate._(source.title)].join(', '),
        'Warning',
      );
    const rights = { ...c.rights, view: true, change: c.can(source.rights[1]) };
    openRecord(source, 'View', row, { ...c, rights }, source.module);
  },
});

const yesNo = (key: string, title: string, start: () => string): Option => ({
  key,
  title,
  choices: YES_NO('True', 'False'),
  start,
  part: value => ({ params: { [key]: value } }),
});

const groupReport: Action<any> = report('scf1700a', 'Cari Grup Şirketi Bakiye Raporu');

/** One group company's report, or those of the account. */
const reports = (_: unknown, c: Ctx<Loaded>): Action<void>[] => {
  const { account } = c.loaded ?? {};
  if (account)
    return accountReports(undefined, c).map(entry => ({
      ...entry,
      icon: 'document-text-outline',
      run: () => entry.run(account as Row, c),
    }));
  return c.can(BALANCES) ? [{ ...groupReport, icon: 'reader' }] : [];
};

const tab = (
  label: string,
  of: string,
  state: string,
  source: Source | undefined,
  more: Partial<Tab>,
): Tab => ({
  label,
  of,
  state: `Scf1110${state}`,
  rights: { list: `${of.slice(0, 3)}.${of}.00`.toLowerCase() },
  shown: ({ parameters }) => Boolean(parameters?.dataScreen),
  record: undefined,
  remove: undefined,
  reports: undefined,
  menu: [rowDesign],
  add: reports,
  top: [AccountLine],
  tap: source ? show(() => source) : null,
  ...more,
});
const documents = { base: byCode, options: [branches('_key_sis_sube_source'), period] };
const notes = { base: byKey, options: [period] };

function AccountLine({ list }: { list: Ctx<Loaded> }) {
  const { account } = list.loaded ?? {};
  if (!account) return null;
  return (
    <View style={styles.account}>
      <Text style={styles.title} numberOfLines={1}>
        {account.unvan}
      </Text>
      <Text style={styles.code}>{account.carikartkodu}</Text>
    </View>
  );
}

/** Movements of a group say whose they are. */
function AccountOfRow({ row, list }: { row: Row; list: Ctx<Loaded> }) {
  if (!list.loaded?.group) return null;
  return (
    <Text style={styles.owner} numberOfLines={1}>
      {[row.carikartkodu, row.cariunvan].filter(Boolean).join(' ')}
    </Text>
  );
}

export const Scf1110 = defineList<Row, Loaded>({
  code: 'Scf1110',
  title: 'Cari Hesap Hareketleri',
  method: 'scf_carikart_hareket_listele',
  rights: { list: 'scf.scf1110.00', view: 'scf.scf1110.01' },
  load,
  top: [AccountLine],
  search: ['fisno', 'aciklama', 'turu'],
  row: {
    name: 'fisno',
    hidden: { [BALANCES]: balanceFields },
    // Invoices, slips and bank papers each count their keys on their own.
    same: row => `${row.tip}/${row._key}`,
    words: oneSided,
    below: AccountOfRow,
    design: design(
      ['tarih #1E8CCC 14 left 3', 'fisno black 12 left 3', 'bakiye+ba #1E8CCC 14 bold right 4 yerelpara'],
      [
        'turuack+aciklama #FF6D00 14 left 4',
        'borc red 14 right 3 yerelpara',
        'alacak #00994C 14 right 3 yerelpara',
      ],
    ),
  },
  menu: [rowDesign],
  add: reports,
  addButton: { label: 'Raporlar', icon: 'reader' },
  tap: show(sourceOf),
  tabs: [
    {
      label: 'HAREKETLER',
      base: movementsOf,
      options: [
        branches(),
        period,
        uninvoicedNotes,
        yesNo('teslimolmamissiparisler', 'Teslim Olmamış Siparişleri de Dahil Et', () =>
          zxcommon.getScreenParameterValue('scf', 'scf.cari.hareketler.siparisleridahilet') === 'H'
            ? 'False'
            : 'True',
        ),
        yesNo('teminatlarigoster', 'Teminatlar (Çek, senet, ...)', () => 'False'),
        upperOperations,
      ],
    },
    tab('FATURA', 'Scf2220', 'Fatura', sources.FATURA, documents),
    tab('İRSALİYE', 'Scf2210', 'Irsaliye', sources.IRSALIYE, documents),
    tab('SİPARİŞ', 'Scf2200', 'Siparis', sources.SIPARIS, documents),
    tab('TEKLİF', 'Scf2500', 'Teklif', sources.TEKLIF, documents),
    tab('GÖREVLER', 'Gts1000', 'Gorevler', sources.GOREVLER, notes),
    tab('GÖRÜŞMELER', 'Gts2000', 'Gorusme', sources.GORUSME_NOTLARI, notes),
    tab('SERVİS', 'Shy1000', 'Servis', undefined, notes),
  ],
});

const styles = StyleSheet.create({
  account: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 12,
    paddingTop: 8,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  title: { flex: 1, fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTDARK },
  owner: {
    paddingHorizontal: 12,
    paddingBottom: 6,
    fontSize: fonts.FONTSIZESMALLTEXT,
    color: colors.TEXTDARK,
  },
  code: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK },
});
