import { hasKey } from '@/core/keys';
import type { RecordForm, Row } from '../list/types';
import { behind, payrollTitle, records } from './records';

const invoice = behind(records.invoice, '_key_scf_fatura', '_key_fiskalemi');
const dispatchNote = behind(records.dispatchNote, '_key_scf_irsaliye', '_key_fiskalemi');
const exchange = behind(records.exchange, '_key_kaynak1', '_key_kaynak2');
const endsOf = (row: Row | undefined) => [row?._key_kaynak1, row?._key_kaynak2].filter(hasKey).length;

/** In a cash box an exchange stands twice, and each row names its own end. */
export const exchangeOf = (row: Row | undefined): RecordForm | undefined =>
  row?.bilgi === 'D' || endsOf(row) ? exchange : undefined;

const materialSlip = behind(records.materialSlip, '_key_scf_malzeme_fisi');

type Source = RecordForm | ((row: Row) => RecordForm | undefined);

/** Goods move with a dispatch note until it has been invoiced. */
const goods: Source = row => (hasKey(row._key_scf_fatura) ? invoice : dispatchNote);

/** Money in a cash box: one slip of a bulk entry has no form of its own. */
function cash(row: Row): RecordForm | undefined {
  if (hasKey(row._key_scf_fatura)) return invoice;
  return hasKey(row._key_scf_kasaislemleri_toplu) ? undefined : records.cashSlip;
}

/** By `tip`, or by `ref_tablo` where rows name their table. */
const SOURCES: Record<string, Source> = {
  FATURA: invoice,
  IRSALIYE: dispatchNote,
  SIPARIS: behind(records.order, '_key_scf_siparis', '_key_fiskalemi'),
  TEKLIF: behind(records.offer, '_key_scf_teklif', '_key_fiskalemi'),
  TESLIMAT_FISI: behind(records.delivery, '_key_scf_teslimat_fisi'),
  CARIFIS: behind(records.accountSlip, '_key_carihesap_fisi'),
  BANKA: records.bankSlip,
  'CEK-SENET': row => ({ ...records.payroll, title: payrollTitle(row.turu) }),
  KASAISLEM: cash,
  FAT: goods,
  IRS_GIRIS: goods,
  IRS_CIKIS: goods,
  MLZM_FIS_GIRIS: materialSlip,
  MLZM_FIS_CIKIS: materialSlip,
  IS_EMRI: behind(records.workOrder, '_key_scf_uretim_fisi'),
  fat: invoice,
  irs: dispatchNote,
};

/**
 * Movements come from several tables, each of which counts its keys on its own; and goods that change their warehouse go out
 * and come in by one line. So a key alone doesn't tell them apart.
 */
export const movementId = (row: Row): string => `${row.tip ?? row.ref_tablo}/${row._key}`;

/** The record that a movement of an account, a stock card, a service or a cash box comes from; none for some kinds. */
export function sourceOf(row: Row | undefined): RecordForm | undefined {
  if (!row) return undefined;
  const kind = row.tip ?? row.ref_tablo;
  // An account's row can name one end of an exchange without being one.
  const ends = endsOf(row);
  if (ends === 2 || (ends && kind === undefined)) return exchange;
  const source = kind === undefined ? cash : SOURCES[kind];
  return typeof source === 'function' ? source(row) : source;
}
