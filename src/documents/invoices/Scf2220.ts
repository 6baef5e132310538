import { data } from '@/core/data';
import { documentKinds, listAmounts, turuList } from '@/core/documentKinds';
import { navigation } from '@/core/navigation';
import { world } from '@/framework/form/outside';
import { defineList } from '@/framework/list/define';
import { copy, files, form, report, rowDesign, to, view } from '@/framework/list/entries';
import { type Action, ALL, type Row } from '@/framework/list/types';
import { design } from '@/framework/rows/design';
import { askText } from '@/ui/dialogs/dialogs';
import { cancelInvoice, deleteInvoice, type Io, printInvoice } from './actions';

const io: Io = { ...world, askText: title => askText({ title }) };
const keys = (rows: { _key: unknown }[]) => rows.map(row => String(row._key)).join(',');

const add: Action<void>[] = documentKinds.FAT.kinds.map(kind => ({
  key: kind.turu,
  text: `[${kind.turu}] ${kind.name}`,
  icon: 'receipt-outline',
  right: kind.add,
  run: () =>
    navigation.push('Scf2201', {
      mod: 'New',
      title: 'Fatura',
      screenName: 'Scf2201',
      moduleName: 'scf',
      templateType: 'scf2201',
      parameters: { sifTur: kind.turu, sifType: 'FAT', isKasaFisi: false },
    }),
}));

const cancel: Action = {
  key: 'iptalet',
  text: 'İptal Et',
  right: 'scf.scf2220.05',
  run: (row, c) => cancelInvoice(row, c, io),
};

export const Scf2220 = defineList({
  code: 'Scf2220',
  title: 'Fatura Listesi',
  method: 'scf_fatura_listele',
  rights: {
    list: 'scf.scf2220.00',
    view: 'scf.scf2220.01',
    add: 'scf.scf2220.02',
    change: 'scf.scf2220.03',
    remove: 'scf.scf2220.04',
  },
  base: () => ({ filters: [['_key_sis_depo_source', 'IN', keys(data.depoListHareket)]] }),
  search: ['fisno', 'tarih', 'belgeno'],
  options: [
    {
      key: '_key_sis_sube_source',
      title: 'Şube',
      scope: true,
      start: ALL,
      choices: () => [
        [ALL, 'Yetkili Olduğum Şubeler'],
        ...data.subeListHareket.map((row): [string, string] => [String(row._key), row.subeadi]),
      ],
      part: chosen => ({
        filters: [
          chosen === ALL
            ? ['_key_sis_sube_source', 'IN', data.yetkiliSubelerHareketJson.value]
            : ['_key_sis_sube_source', '=', chosen],
        ],
      }),
    },
  ],
  row: {
    name: 'belgeno2',
    hidden: { 'gen.scf.scf2100.01': listAmounts },
    design: design(
      [
        '"Fiş: "+fisno #FF6D00 14 left 1.1',
        '"Ft.: "+belgeno2 #FF6D00 14 left 1',
        'yok+tarih #0C6237 14 right 1',
      ],
      [
        'turuack black 10 left 1',
        '__sourcesubeadi+"/"+__sourcedepoadi black 10 left 1',
        'yok+yok+ortalamavade black 10 right 1',
      ],
      ['__carikartkodu+__carifirma black 12 left 5', 'yok', '"("+vadegun+")" black 12 right 1 sayi'],
      ['aciklama black 12 left 5', 'yok', 'net+dovizturu black 14 bold right 4 para'],
    ),
  },
  record: form('Scf2201', 'Fatura', {
    locked: 'scf.scf2220.06',
    parameters: row => ({ sifTur: row?.turu, sifType: 'FAT', isKasaFisi: row?.kasa === 'K' }),
  }),
  add,
  menu: (_row, c) => [
    { key: 'sil', text: 'Sil', right: 'remove', run: row => deleteInvoice(row, c, io) },
    copy,
    view,
    ...(c.rights.change ? [cancel] : []),
    to(
      'Scf4210',
      'Ödemeler',
      row => ({ moduleName: 'scf', templateType: 'scf4210', defaultParam: { _key: row._key } }),
      {
        key: 'odemeler',
        right: 'scf.scf2220.00',
      },
    ),
    files('scf_fatura'),
    to(
      'Gts1000',
      'Bağlı Görevler',
      row => ({ moduleName: 'gts', templateType: 'gts1000', defaultParam: { _baglibelgekey: row._key } }),
      {
        key: 'bagligorevler',
        right: 'gts.gts1000.00',
      },
    ),
    to('Scf7101', 'Raf Yeri Fişi Oluştur', shelfSlip, { key: 'rafyerifisiolustur', right: 'scf.scf7100.02' }),
    rowDesign,
  ],
  reports: [
    { key: 'fatura', text: 'Fatura', right: 'scf.scf2220.01', run: row => printInvoice(row, io) },
    report('scf4301a', 'Fatura Taksitleri', () => ({}), 'scf.scf4300.00'),
    report(
      'scf4320a',
      'Taksitli Satış Sözleşmesi',
      row => ({ belgeno: { _key: row._key, belgeno: row.fisno }, listeturu: 'fat' }),
      'scf.scf4300.00',
    ),
  ],
});

/** Goods that an invoice gave away leave their shelf, others go onto one. */
function shelfSlip(row: Row) {
  const leaves = turuList('FAT', { group: 'borc' }).includes(String(row.turu));
  return {
    mod: 'New',
    title: 'Raf Yeri Fişi',
    moduleName: 'scf',
    templateType: 'scf7101',
    isDataCopy: false,
    data: { surec: '1', turu: leaves ? '2' : '1' },
    aktarPrms: { fisno: row.fisno, _key_sis_depo: row._key_sis_depo_source, belgeTuru: 'FAT' },
  };
}
