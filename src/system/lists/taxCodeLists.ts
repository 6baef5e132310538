import type { SpecialTaxBaseRow, TaxExemptionRow, WithheldTaxRow } from '@/core/records/system';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/** Settings of lists from which electronic invoices pick a code. Everybody may; a tap opens nothing. */
const onlyPicked = { rights: { list: true }, tapAction: null } as const;
const codeRow = {
  nameField: 'kodu',
  design: rowDesign(['kodu #FF6D00 14 left 1', 'yok'], ['aciklama black 14 left 5', 'yok']),
} as const;

/** Reasons why an invoice has no tax. `parameters.trx_id` restricts them to a kind of invoice. */
export const TaxExemptionList = defineList<TaxExemptionRow>({
  ...onlyPicked,
  code: 'Sis9150i',
  title: 'İstisna Kodları',
  method: 'sis_istisnakodu_listele',
  fieldListCode: 'sis9150',
  baseRequest: ({ screenParams }) => ({
    params: screenParams.parameters?.trx_id && { trx_id: screenParams.parameters.trx_id },
  }),
  searchFields: ['kodu', 'aciklama'],
  row: codeRow,
  rowMenu: [designAction],
  functional: { baseRequest: { filters: [['durum', '=', 'A']] } },
});

/** Goods whose tax is computed from another amount than the price. */
export const SpecialTaxBaseList = defineList<SpecialTaxBaseRow>({
  ...onlyPicked,
  code: 'Sis9150o',
  title: 'Özel Matrah Kodları',
  method: 'sis_ozelmatrahkodu_listele',
  fieldListCode: 'sis9150',
  searchFields: ['kodu', 'aciklama'],
  row: codeRow,
  rowMenu: [designAction],
});

/** Kinds of work for which the buyer pays a part of the tax himself. */
export const WithheldTaxList = defineList<WithheldTaxRow>({
  ...onlyPicked,
  code: 'Sis9150t',
  title: 'Tevkifat Kodları',
  method: 'sis_tevkifatkodu_listele',
  searchFields: ['kodu', 'adi'],
  row: {
    nameField: 'kodu',
    design: rowDesign(['kodu #FF6D00 14 left 1', 'orani black 14 right 1'], ['adi black 14 left 3', 'yok']),
  },
  rowMenu: [designAction],
});
