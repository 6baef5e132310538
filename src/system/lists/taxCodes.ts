/*
 * Declares lists of tax codes for picking, all built on `picked`, which opens them to everybody
 * and switches off the tap.
 */
import { defineList } from '@/framework/list/define';
import { rowDesign } from '@/framework/list/entries';
import { design } from '@/framework/rows/design';

/**
 * Reasons and rates of electronic invoices, to pick from. Whoever knows the kind of invoice opens them with
 * `params: { trx_id }`.
 */
const picked = { rights: { list: true }, tap: null } as const;
/**
 * Shared by Sis9150i and Sis9150o; Sis9150t has its own row because it shows a rate.
 */
const reasons = {
  name: 'kodu',
  design: design(['kodu #FF6D00 14 left 1', 'yok'], ['aciklama black 14 left 5', 'yok']),
};

export const Sis9150i = defineList({
  ...picked,
  code: 'Sis9150i',
  title: 'İstisna Kodları',
  method: 'sis_istisnakodu_listele',
  template: 'sis9150',
  // Opened with trx_id 5, it requests { trx_id: 5 }. Without parameters, `params` is undefined and
  // nothing is restricted.
  base: ({ opening }) => ({ params: opening.parameters?.trx_id && { trx_id: opening.parameters.trx_id } }),
  search: ['kodu', 'aciklama'],
  row: reasons,
  menu: [rowDesign],
  functional: { base: { filters: [['durum', '=', 'A']] } },
});

/**
 * Uses the same template as Sis9150i but takes no trx_id.
 */
export const Sis9150o = defineList({
  ...picked,
  code: 'Sis9150o',
  title: 'Özel Matrah Kodları',
  method: 'sis_ozelmatrahkodu_listele',
  template: 'sis9150',
  search: ['kodu', 'aciklama'],
  row: reasons,
  menu: [rowDesign],
});

/**
 * Searches and shows adi where the other lists use aciklama.
 */
export const Sis9150t = defineList({
  ...picked,
  code: 'Sis9150t',
  title: 'Tevkifat Kodları',
  method: 'sis_tevkifatkodu_listele',
  search: ['kodu', 'adi'],
  row: {
    name: 'kodu',
    design: design(['kodu #FF6D00 14 left 1', 'orani black 14 right 1'], ['adi black 14 left 3', 'yok']),
  },
  menu: [rowDesign],
});
