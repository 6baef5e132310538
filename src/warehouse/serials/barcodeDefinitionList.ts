import { methods } from '@/core/methods';
import type { BarcodeDefinition } from '@/core/records/stock';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * Users look up the company's own barcode definitions here: what the parts of a square code mean. They are edited in
 * the ERP's desktop program only.
 */
export const BarcodeDefinitionList = defineList<BarcodeDefinition>({
  code: 'Scf2420',
  title: 'Kare Barkod Tanımı Listesi',
  method: methods.kareBarkodListele,
  rights: {
    list: 'scf.scf2420.00',
    view: 'scf.scf2420.01',
    change: 'scf.scf2420.03',
    remove: 'scf.scf2420.04',
  },
  searchFields: ['kodu', 'aciklama', 'ekleyenkullaniciadi'],
  row: { nameField: 'kodu', design: rowDesign(['kodu #FF6D00 14 left 1'], ['aciklama black 14 left 1']) },
  rowMenu: [designAction],
});
