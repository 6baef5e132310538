/** The company's money at its banks. */
import type { Area } from '../core.ts';
import { accountArea, seedAccounts } from './accounts.ts';
import { ebankArea, seedEbanks } from './ebank.ts';
import { papers } from './papers.ts';
import { seedSlips, slipArea } from './slips.ts';

export const area: Area = {
  dependsOn: ['stock'],
  lists: {
    ...ebankArea.lists,
    bcs1010: 'bcs_bankahesap_hareket',
    bcs1110: 'bcs_banka_fisi_listele_ayrintili',
    bcs2130: 'bcs_kayitli_banka_sube',
    bcs5000: 'bcs_ebanka_hesabi',
    bcs5000hareketler: 'bcs_ebanka_hareket',
  },
  rights: 'bcs bcs1000*:05 bcs1100*:02.00-05,05',
  reports: papers,
  seed(db) {
    seedAccounts(db);
    seedSlips(db);
    seedEbanks(db);
  },
  forms: { ...accountArea.forms, ...slipArea.forms },
  computedLists: { ...accountArea.computedLists, ...slipArea.computedLists, ...ebankArea.computedLists },
  beforeStoring: { ...accountArea.beforeStoring, ...slipArea.beforeStoring },
  ledgers: slipArea.ledgers,
  methods: { ...slipArea.methods, ...ebankArea.methods },
  tables: ebankArea.tables,
  parameters: slipArea.parameters,
  sampleRows: {
    bcs_kayitli_banka_sube: [
      24,
      'bankakodu bankaadi subekodu subeadi',
      {
        bankakodu: '0901|0902|0903',
        bankaadi: 'Gökserpin Bankası|Kavakönlü Yatırım Bankası|Dağserpen Katılım',
        subekodu: (i: number) => String(101 + 7 * i).padStart(5, '0'),
        subeadi: 'Çarşı|Sahil|Organize Sanayi|Havalimanı|Şişli|Işıklar|Üniversite|Göl Kenarı',
      },
    ],
  },
  columnTitles: accountArea.columnTitles + slipArea.columnTitles + ebankArea.columnTitles,
  lookups: accountArea.lookups,
};
