/*
 * Sets up the list of opportunities and the form in which one is edited, both as configuration
 * that the framework runs. The list gets its rows from miy_firsat_listele, draws them by the row
 * design and leaves opening a row to recordForms.opportunity. A task started from a row receives
 * the account as an object, because the row holds its key, code and name as separate fields.
 */
import { colors } from '@/core/colors';
import type { Opportunity, OpportunityRow } from '@/core/records/crm';
import { defineForm } from '@/framework/form/defineForm';
import { statesFor } from '@/framework/form/vouchers';
import { defineList } from '@/framework/list/defineList';
import { defaultMenu, filesAction, standardRights } from '@/framework/list/standardActions';
import { newTaskAction } from '@/framework/records/menuActions';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';

const { TEXTORANGE, TEXTSUCCESS, TEXTDARK, NUVLOGOBLUE } = colors;

/** Possible sales with their probability and amount. */
export const OpportunityList = defineList<OpportunityRow>({
  code: 'Miy1100',
  title: 'Fırsat Listesi',
  method: 'miy_firsat_listele',
  rights: standardRights('miy.miy1100'),
  searchFields: ['durum_txt', 'oncelik_txt'],
  row: {
    nameField: 'kodu',
    design: rowDesign(
      [
        `durum_txt ${TEXTORANGE} 12 left 4`,
        `oncelik_txt ${TEXTORANGE} 12 center 4`,
        `tarih ${TEXTSUCCESS} 10 right 4`,
      ],
      [`kodu+aciklama ${TEXTDARK} 14 left 8`, `"Olasılık"+"%"+olasilik ${TEXTDARK} 10 right 4 sayi`],
      [`carikartkodu+cariunvan ${TEXTDARK} 12 left 8`],
      [`firsattipiaciklama ${TEXTDARK} 12 left 8`, `tutar ${NUVLOGOBLUE} 12 right 4 yerelpara`],
    ),
  },
  record: recordForms.opportunity,
  rowMenu: defaultMenu(
    newTaskAction(row => ({
      _key_scf_carikart: {
        _key: row._key_scf_carikart,
        carikartkodu: row.carikartkodu,
        unvan: row.cariunvan,
      },
    })),
    filesAction('miy_firsat'),
  ),
  remove: { method: 'miy_firsat_sil', entityName: 'Fırsat' },
});

/**
 * kodu is emptied in a copy and required at the same time, so a copy needs a code of its own.
 */
export const OpportunityForm = defineForm<Opportunity>({
  code: 'Miy1101',
  title: 'Fırsat',
  template: ['miy1101', ''],
  api: 'miy_firsat',
  emptiedInCopy: ['kodu'],
  // The state is among them because a copy of a closed opportunity is closed, too.
  leadingFields: ['_key_scf_carikart', 'tutar', 'durum'],
  mergeTogether: ['tutar _key_sis_doviz'],
  // The opener's parameters are spread last and win over the default: with currency 1 as the
  // user's default and 2 in screenParams, the form begins with 2.
  initialValues: form => ({ _key_sis_doviz: form.defaults.currency, ...form.screenParams }),
  fieldStates: () => ({
    ...statesFor('_key_miy_firsat_tipi kodu', { required: true }),
    // Prospects can be chosen, too.
    _key_scf_carikart: { required: true, lookupParams: true },
  }),
});
