import { hasKey } from '@/core/keys';
import type { RecordForm, Row } from '@/framework/list/types';
import { chequeSlipTitle, linkedRecordForm, recordForms } from './recordForms';

const invoice = linkedRecordForm(recordForms.invoice, '_key_scf_fatura', '_key_fiskalemi');
const dispatchNote = linkedRecordForm(recordForms.dispatchNote, '_key_scf_irsaliye', '_key_fiskalemi');
const exchange = linkedRecordForm(recordForms.exchange, '_key_kaynak1', '_key_kaynak2');
/** Returns how many of its two movements an exchange's row names. */
const countLinkedMovements = (row: Row | undefined) =>
  [row?._key_kaynak1, row?._key_kaynak2].filter(hasKey).length;

/**
 * Returns the form of the currency exchange that a cash box's row belongs to; undefined if it is no exchange. Each
 * exchange has two rows, one for each currency.
 */
export const exchangeFormOf = (row: Row | undefined): RecordForm | undefined =>
  row?.bilgi === 'D' || countLinkedMovements(row) ? exchange : undefined;

const materialSlip = linkedRecordForm(recordForms.materialSlip, '_key_scf_malzeme_fisi');

/** A form, or a function that chooses it by the row. */
type FormOrChooser = RecordForm | ((row: Row) => RecordForm | undefined);

/** Returns the invoice if there is one, else the dispatch note. */
const goodsDocument: FormOrChooser = row => (hasKey(row._key_scf_fatura) ? invoice : dispatchNote);

/** Returns the invoice or the cash slip of a cash movement. Undefined for slips of a bulk entry, which have no form. */
function cashDocument(row: Row): RecordForm | undefined {
  if (hasKey(row._key_scf_fatura)) return invoice;
  return hasKey(row._key_scf_kasaislemleri_toplu) ? undefined : recordForms.cashSlip;
}

/** By the row's `tip` or `ref_tablo`. */
const FORM_BY_KIND: Record<string, FormOrChooser> = {
  FATURA: invoice,
  IRSALIYE: dispatchNote,
  SIPARIS: linkedRecordForm(recordForms.order, '_key_scf_siparis', '_key_fiskalemi'),
  TEKLIF: linkedRecordForm(recordForms.offer, '_key_scf_teklif', '_key_fiskalemi'),
  TESLIMAT_FISI: linkedRecordForm(recordForms.delivery, '_key_scf_teslimat_fisi'),
  CARIFIS: linkedRecordForm(recordForms.accountSlip, '_key_carihesap_fisi'),
  BANKA: recordForms.bankSlip,
  'CEK-SENET': row => ({ ...recordForms.chequeSlip, title: chequeSlipTitle(row.turu) }),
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
 * Returns an id for a movement that is unique in its list. Its key alone isn't: several tables number their rows, and
 * products that change their warehouse have two rows with one key.
 */
export const movementId = (row: Row): string => `${row.tip ?? row.ref_tablo}/${row._key}`;

/**
 * Returns how to open the record that a movement of an account, product, service or cash box comes from, such as its
 * invoice: the form with its rights and locks. Opens nothing and asks no server. Undefined if the movement has no such
 * form.
 */
export function formOfMovement(row: Row | undefined): RecordForm | undefined {
  if (!row) return undefined;
  const kind = row.tip ?? row.ref_tablo;
  // An account's row can name one movement of an exchange without being one itself.
  const linkedMovements = countLinkedMovements(row);
  if (linkedMovements === 2 || (linkedMovements && kind === undefined)) return exchange;
  const source = kind === undefined ? cashDocument : FORM_BY_KIND[kind];
  return typeof source === 'function' ? source(row) : source;
}
