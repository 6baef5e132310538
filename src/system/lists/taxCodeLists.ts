import type { SpecialTaxBaseRow, TaxExemptionRow, WithheldTaxRow } from '@/core/records/system';
import { defineList } from '@/framework/list/defineList';
import { designAction } from '@/framework/list/standardActions';
import { rowDesign } from '@/framework/rows/rowDesign';

/**
 * Reasons and rates of electronic invoices, to pick from. Whoever knows the kind of invoice opens them with
 * `params: { trx_id }`.
 */
const onlyPicked = { rights: { list: true }, tapAction: null } as const;
const codeRow = {
  nameField: 'kodu',
  design: rowDesign(['kodu #FF6D00 14 left 1', 'yok'], ['aciklama black 14 left 5', 'yok']),
} as const;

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
