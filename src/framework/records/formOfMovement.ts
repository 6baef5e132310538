import { hasKey } from '@/core/keys';
import type { RecordForm, Row } from '@/framework/list/types';
import { linkedRecordForm, payrollTitle, recordForms } from './recordForms';

const invoice = linkedRecordForm(recordForms.invoice, '_key_scf_fatura', '_key_fiskalemi');
const dispatchNote = linkedRecordForm(recordForms.dispatchNote, '_key_scf_irsaliye', '_key_fiskalemi');
const exchange = linkedRecordForm(recordForms.exchange, '_key_kaynak1', '_key_kaynak2');
const countLinkedMovements = (row: Row | undefined) =>
  [row?._key_kaynak1, row?._key_kaynak2].filter(hasKey).length;

/** In a cash box an exchange stands twice, and each row names its own end. */
export const exchangeFormOf = (row: Row | undefined): RecordForm | undefined =>
  row?.bilgi === 'D' || countLinkedMovements(row) ? exchange : undefined;

const materialSlip = linkedRecordForm(recordForms.materialSlip, '_key_scf_malzeme_fisi');

type FormOrChooser = RecordForm | ((row: Row) => RecordForm | undefined);

/** Goods move with a dispatch note until it has been invoiced. */
const goodsDocument: FormOrChooser = row => (hasKey(row._key_scf_fatura) ? invoice : dispatchNote);

/** Money in a cash box: one slip of a bulk entry has no form of its own. */
function cashDocument(row: Row): RecordForm | undefined {
  if (hasKey(row._key_scf_fatura)) return invoice;
  return hasKey(row._key_scf_kasaislemleri_toplu) ? undefined : recordForms.cashSlip;
}

/** By `tip`, or by `ref_tablo` where rows name their table. */
const FORM_BY_KIND: Record<string, FormOrChooser> = {
  FATURA: invoice,
  IRSALIYE: dispatchNote,
  SIPARIS: linkedRecordForm(recordForms.order, '_key_scf_siparis', '_key_fiskalemi'),
  TEKLIF: linkedRecordForm(recordForms.offer, '_key_scf_teklif', '_key_fiskalemi'),
  TESLIMAT_FISI: linkedRecordForm(recordForms.delivery, '_key_scf_teslimat_fisi'),
  CARIFIS: linkedRecordForm(recordForms.accountSlip, '_key_carihesap_fisi'),
  BANKA: recordForms.bankSlip,
  'CEK-SENET': row => ({ ...recordForms.payroll, title: payrollTitle(row.turu) }),
  KASAISLEM: cashDocument,
  FAT: goodsDocument,
  IRS_GIRIS: goodsDocument,
  IRS_CIKIS: goodsDocument,
  MLZM_FIS_GIRIS: materialSlip,
  MLZM_FIS_CIKIS: materialSlip,
  IS_EMRI: linkedRecordForm(recordForms.workOrder, '_key_scf_uretim_fisi'),
  fat: invoice,
  irs: dispatchNote,
};

/**
 * Movements come from several tables, each of which counts its keys on its own; and goods that change their warehouse go out
 * and come in by one line. So a key alone doesn't tell them apart.
 */
export const movementId = (row: Row): string => `${row.tip ?? row.ref_tablo}/${row._key}`;

/** The record that a movement of an account, a stock card, a service or a cash box comes from; none for some kinds. */
export function formOfMovement(row: Row | undefined): RecordForm | undefined {
  if (!row) return undefined;
  const kind = row.tip ?? row.ref_tablo;
  // An account's row can name one end of an exchange without being one.
  const ends = countLinkedMovements(row);
  if (ends === 2 || (ends && kind === undefined)) return exchange;
  const source = kind === undefined ? cashDocument : FORM_BY_KIND[kind];
  return typeof source === 'function' ? source(row) : source;
}
