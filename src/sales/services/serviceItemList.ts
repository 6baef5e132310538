import type { ServiceItemRow } from '@/core/records/stock';
import { statusOption, TAX_TEXTS } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import {
  defaultMenu,
  recordForm,
  reportAction,
  screenAction,
  standardRights,
} from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';
import { MOVEMENTS_RIGHT, serviceParameter, uninvoicedDispatchNotesOption } from './serviceParts';

/** Row colours: V: services that are sold, A: services that are bought. */
const BACKGROUND_BY_KIND: Record<string, string> = { V: '#FFE4E4', A: '#E8FDE9' };

const movementsAction = screenAction<ServiceItemRow>(
  'Scf2810',
  'Hizmet Hareketleri',
  row => ({
    parameters: { hizmet: { _key: row._key, hizmetkartkodu: row.hizmetkartkodu, aciklama: row.aciklama } },
  }),
  { key: 'hizhar', right: MOVEMENTS_RIGHT },
);

/** Services that the company sells or buys, such as transport. */
export const ServiceItemList = defineList<ServiceItemRow>({
  code: 'Scf2800',
  title: 'Hizmet Listesi',
  method: 'scf_hizmetkart_listele',
  rights: { ...standardRights('scf.scf2800'), list: true },
  searchFields: ['hizmetkartkodu', 'aciklama', 'firma'],
  options: [uninvoicedDispatchNotesOption('False'), statusOption('Aktif-Pasif')],
  row: {
    nameField: 'hizmetkartkodu',
    valueTexts: { kdvdurumu1: TAX_TEXTS },
    backgroundColor: row => BACKGROUND_BY_KIND[row.hizmetkartturu],
    design: rowDesign(
      [
        'hizmetkartturuack #FF6D00 14 left 1',
        'miktar+birimadi #FF6D00 14 right 1',
        'tutar #00994C 14 right 1 yerelpara',
      ],
      ['stokkartkodu+aciklama black 12 left 5', 'yok', 'yok'],
      [
        'ozelkod2 black 12 left 1',
        '"%"+kdvsatis+kdvdurumu1 black 14 center 1 sayi',
        '"Fiyat:"+fiyat1+doviz1 black 14 bold right 1',
      ],
    ),
  },
  record: recordForm('Scf2801', 'Hizmet Kartı Bilgileri'),
  tapAction: movementsAction,
  rowMenu: defaultMenu(movementsAction),
  reports: [
    reportAction('scf2810a', 'Hizmet Ekstresi', serviceParameter, MOVEMENTS_RIGHT),
    reportAction('scf2120b', 'Hizmet Hesap Özeti', serviceParameter, MOVEMENTS_RIGHT),
    reportAction('scf2811a', 'Hizmet Dağılımları', serviceParameter, 'scf.scf2800.00'),
  ],
  remove: { method: 'scf_hizmetkart_sil', entityName: 'Hizmet' },
});
