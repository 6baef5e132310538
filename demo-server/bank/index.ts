/** Banks: the company's accounts, bank slips, and what the banks report online. */
import type { Area } from '../core.ts';
import { bankAccounts, seedBankAccounts } from './bankAccounts.ts';
import { bankReports } from './bankReports.ts';
import { bankSlips, seedBankSlips } from './bankSlips.ts';
import { onlineBanking, seedOnlineBanks } from './onlineBanking.ts';

/**
 * Joins the bank modules into the one area that the server loads. Accounts, slips and online
 * banking each bring their own forms, lists, methods and titles, which are merged here by
 * spreading; with equal names the later module would win. Both ledgers come from the slips, and
 * the online lists read the bookings from there.
 */
export const area: Area = {
  dependsOn: ['stock'],
  lists: {
    ...onlineBanking.lists,
    bcs1010: 'bcs_bankahesap_hareket',
    bcs1110: 'bcs_banka_fisi_listele_ayrintili',
    bcs2130: 'bcs_kayitli_banka_sube',
    bcs5000: 'bcs_ebanka_hesabi',
    bcs5000hareketler: 'bcs_ebanka_hareket',
  },
  rights: 'bcs bcs1000*:05 bcs1100*:02.00-05,05',
  reports: bankReports,
  // The order matters: slips pick their accounts by place, and the online banks copy the accounts
  // found under their name.
  seed(db) {
    seedBankAccounts(db);
    seedBankSlips(db);
    seedOnlineBanks(db);
  },
  forms: { ...bankAccounts.forms, ...bankSlips.forms },
  computedLists: {
    ...bankAccounts.computedLists,
    ...bankSlips.computedLists,
    ...onlineBanking.computedLists,
  },
  beforeStoring: { ...bankAccounts.beforeStoring, ...bankSlips.beforeStoring },
  ledgers: bankSlips.ledgers,
  methods: { ...bankSlips.methods, ...onlineBanking.methods },
  tables: onlineBanking.tables,
  parameters: bankSlips.parameters,
  sampleRows: {
    bcs_kayitli_banka_sube: [
      24,
      'bankakodu bankaadi subekodu subeadi',
      {
        bankakodu: '0901|0902|0903',
        bankaadi: 'Gökserpin Bankası|Kavakönlü Yatırım Bankası|Dağserpen Katılım',
        // Branch codes go up by seven and are padded to five digits: 00101, 00108, 00115.
        subekodu: (i: number) => String(101 + 7 * i).padStart(5, '0'),
        subeadi: 'Çarşı|Sahil|Organize Sanayi|Havalimanı|Şişli|Işıklar|Üniversite|Göl Kenarı',
      },
    ],
  },
  columnTitles: bankAccounts.columnTitles + bankSlips.columnTitles + onlineBanking.columnTitles,
  lookups: bankAccounts.lookups,
};
