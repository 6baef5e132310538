import type { StopSale, StopSaleRow } from '@/core/records/hotel';
import { defineForm } from '@/framework/form/defineForm';
import { clearWhenChanged } from '@/framework/form/optionEntries';
import { defineList } from '@/framework/list/defineList';
import { recordForm, standardRights } from '@/framework/list/standardActions';
import { hotelRowDesign } from '@/hotel/hotelRowDesign';

const title = 'Acente Satış Durdurma Kartı';

/** Nights for which an agency may not sell certain rooms. */
export const StopSaleList = defineList<StopSaleRow>({
  code: 'Ote2200',
  title: 'Satış Durdurma Listesi',
  method: 'ote_acente_kontrat_satisdurdurma_listele',
  rights: standardRights('ote.ote2200'),
  searchFields: ['kodu'],
  row: {
    nameField: 'kontratno',
    design: hotelRowDesign(
      ['kontratno', '', 'odatipleri+odalar'],
      [],
      ['konaklamabaslangic+"/"+konaklamabitis', '', 'acenteadi'],
    ),
  },
  record: recordForm('Ote2201', title),
  remove: { method: 'ote_acente_kontrat_satisdurdurma_sil', entityName: title },
});

/** Stops an agency's sales of some rooms, or lets them go on. A new one lets them go on until the user chooses. */
export const StopSaleForm = defineForm<StopSale>({
  code: 'Ote2201',
  leadingFields: ['islem', '_key_ote_acenta', 'konaklamabaslangic', 'konaklamabitis'],
  title,
  template: ['ote2201', 'SHS'],
  api: 'ote_acente_kontrat_satisdurdurma',
  emptiedInCopy: ['kodu'],
  initialValues: () => ({ islem: 'D' }),
  // Agency and contract belong together: another agency's contract must not be stopped.
  mergeTogether: ['_key_ote_acenta _key_ote_acenta_kontrat'],
  rules: [clearWhenChanged('_key_ote_acenta', '_key_ote_acenta_kontrat')],
  fieldStates: () => ({
    islem: {
      choices: [
        ['D', 'Devam Et'],
        ['S', 'İşlemi Durdur'],
      ],
    },
  }),
});
