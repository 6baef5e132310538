import type { OperatorRow, RecipeRow, WorkStationRow } from '@/core/records/production';
import { ACTIVE_TEXTS, statusOption } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { designAction, recordForm, reportAction, viewOnTap } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Lists the operators who work at the stations. */
export const OperatorList = defineList<OperatorRow>({
  code: 'Ure1000',
  title: 'Operatör Kart Listesi',
  method: 'ure_operator_listele',
  rights: { list: 'ure.ure1000.00', view: 'ure.ure1000.01' },
  searchFields: ['operatorkodu', 'adi'],
  options: [statusOption('Aktif-Pasif')],
  row: {
    nameField: 'operatorkodu',
    valueTexts: { durum: ACTIVE_TEXTS },
    design: rowDesign(
      ['operatorkodu 16 left 3', '"Adı:"+adi #1E8CCC 12 center 4', 'durum 12 bold right 2'],
      [
        'ozelkod 14 left 2',
        '"Ekleyen Kullanıcı:"+ekleyenkullaniciadi 11 center 3',
        'calismasaati 11 right 2',
      ],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
});

/** Returns the row design that recipes and work stations share. `codeField`: the field that comes first. */
const designWithRoute = <Code extends string>(codeField: Code) =>
  rowDesign(
    [`${codeField} 14 left 3`, '"İlg.Kul:"+kullaniciadi #1E8CCC 10 center 4', 'durum 12 bold right 2'],
    ['aciklama 14 left 8'],
    ['rotaaciklama+" - "+rotakodu 14 bold left 6'],
  );

/** Lists the stations where work orders are carried out. */
export const WorkStationList = defineList<WorkStationRow>({
  code: 'Ure1100',
  title: 'İş İstasyonu Listesi',
  method: 'ure_is_istasyonu_listele',
  rights: { list: 'ure.ure1100.00', view: 'ure.ure1100.01' },
  searchFields: ['kullaniciadi', 'firmaadi'],
  options: [statusOption('Aktif-Pasif')],
  row: {
    nameField: 'istasyonkodu',
    valueTexts: { durum: ACTIVE_TEXTS },
    design: designWithRoute('istasyonkodu'),
  },
  tapAction: null,
  rowMenu: [designAction],
});

/** Lists the recipes. A tap shows what the product is made of. */
export const RecipeList = defineList<RecipeRow>({
  code: 'Ure1400',
  title: 'Reçete Listesi',
  method: 'ure_recete_listele',
  rights: { list: 'ure.ure1400.00', view: 'ure.ure1400.01' },
  searchFields: ['kullaniciadi', 'firmaadi'],
  options: [statusOption('Aktif-Pasif')],
  row: {
    nameField: 'recetekodu',
    valueTexts: { durum: ACTIVE_TEXTS },
    design: designWithRoute('recetekodu'),
  },
  record: recordForm('Ure1401', 'Reçete Bilgileri'),
  tapAction: viewOnTap,
  rowMenu: [viewOnTap, designAction],
  reports: [
    reportAction(
      'ure1401a',
      'Reçete',
      ({ _key, recetekodu }) => ({ recetekodu: { _key, recetekodu } }),
      'ure.ure1400.00',
    ),
  ],
});
