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
import { MOVEMENTS, ofService, uninvoicedNotes } from './service';

const GROUNDS: Record<string, string> = { V: '#FFE4E4', A: '#E8FDE9' };

const movements = screenAction<ServiceItemRow>(
  'Scf2810',
  'Hizmet Hareketleri',
  row => ({
    parameters: { hizmet: { _key: row._key, hizmetkartkodu: row.hizmetkartkodu, aciklama: row.aciklama } },
  }),
  { key: 'hizhar', right: MOVEMENTS },
);

export const Scf2800 = defineList<ServiceItemRow>({
  code: 'Scf2800',
  title: 'Hizmet Listesi',
  method: 'scf_hizmetkart_listele',
  rights: { ...standardRights('scf.scf2800'), list: true },
  searchFields: ['hizmetkartkodu', 'aciklama', 'firma'],
  options: [uninvoicedNotes('False'), statusOption('Aktif-Pasif')],
  row: {
    nameField: 'hizmetkartkodu',
    valueTexts: { kdvdurumu1: TAX_TEXTS },
    backgroundColor: row => GROUNDS[row.hizmetkartturu],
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
  tapAction: movements,
  rowMenu: defaultMenu(movements),
  reports: [
    reportAction('scf2810a', 'Hizmet Ekstresi', ofService, MOVEMENTS),
    reportAction('scf2120b', 'Hizmet Hesap Özeti', ofService, MOVEMENTS),
    reportAction('scf2811a', 'Hizmet Dağılımları', ofService, 'scf.scf2800.00'),
  ],
  remove: { method: 'scf_hizmetkart_sil', entityName: 'Hizmet' },
});
