import { methods } from '@/core/methods';
import type { DeliveryVehicleRow } from '@/core/records/stock';
import { defineList } from '@/framework/list/defineList';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Users look at the vehicles that deliver products, and their drivers. */
export const DeliveryVehicleList = defineList<DeliveryVehicleRow>({
  code: 'Scf2180',
  title: 'Sevk Araç Listesi',
  method: 'scf_sevkaraci_listele',
  rights: {
    list: true,
    view: true,
    add: 'scf.scf2180.02',
    change: 'scf.scf2180.02',
    remove: 'scf.scf2180.04',
  },
  searchFields: ['surucuadi', 'kodu', 'plaka'],
  row: {
    nameField: 'plaka',
    design: rowDesign(
      ['"sürücü:"+surucuadi #FF6D00 13 left 1', 'aciklama black 14 right 1'],
      ['plaka black 14 left 1', '"kodu:"+kodu+sube black 14 right 3'],
    ),
  },
  remove: { method: methods.sevkAraciSil, entityName: 'Sevk Aracı' },
});
