import type { EInvoiceTemplateRow } from '@/core/records/edocuments';
import { ACTIVE_TEXTS } from '@/framework/list/commonOptions';
import { defineList } from '@/framework/list/defineList';
import { designAction, standardRights } from '@/framework/list/standardActions';
import type { ListDefinition } from '@/framework/list/types';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * Returns the definition of a list of active templates for electronic documents. They can only be looked at: a tap does
 * nothing, as the server has no form for them.
 */
const templateList = (code: string, method: string): ListDefinition<EInvoiceTemplateRow> => ({
  code,
  title: 'Xml Şablonları',
  method,
  rights: standardRights(`sis.${code.toLowerCase()}`),
  baseRequest: { filters: [['durum', '=', 'A']] },
  searchFields: ['sablonadi', 'sablonkodu'],
  row: {
    nameField: 'sablonadi',
    valueTexts: { durum: ACTIVE_TEXTS },
    design: rowDesign(
      ['sablonadi #FF6D00 14 left 5', 'sablonkodu #1E8CCC 14 right 5'],
      ['durum black 13 left 5', 'kullaniciadi black 13 right 5'],
    ),
  },
  tapAction: null,
  rowMenu: [designAction],
  addMenu: [],
});

/** How e-invoices can look to their receivers. */
export const EInvoiceTemplateList = defineList(templateList('Efa1040', 'efa_sablon_listele'));
/** How electronic dispatch notes can look to their receivers. */
export const EDispatchNoteTemplateList = defineList(templateList('Efa3040', 'efa_irsaliye_sablon_listele'));
