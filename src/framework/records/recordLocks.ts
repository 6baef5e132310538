import { isYes } from '@/core/flags';
import { hasKey } from '@/core/keys';
import type {
  AnyDocumentRow,
  DeliverySlipRow,
  DispatchNoteRow,
  OfferRow,
  OrderRow,
} from '@/core/records/documents';
import type { RecordLock, Row } from '@/framework/list/types';

const EVERYTHING = ['look', 'change', 'lines'] as const;

/**
 * Returns a lock: where `applies` is true, the record opens read-only and can't be changed at all. `message` tells the
 * user why.
 */
export const lockWhen =
  <R = Row>(
    applies: (row: R, may: { canChangeApproved: boolean; canChangeLocked: boolean }) => unknown,
    message = '',
  ): RecordLock =>
  (row, may) =>
    applies(row, may) ? [message, ...EVERYTHING] : undefined;

/**
 * Returns a lock: where `applies` is true, the record opens read-only, and its form decides whether the user can change
 * it from there. No message if he can see the reason himself.
 */
export const openReadOnlyWhen =
  <R = Row>(applies: (row: R) => unknown, message = ''): RecordLock =>
  row =>
    applies(row) ? [message, 'look'] : undefined;

/** For slips marked as locked, unless the user has the right to change those. */
export const markedAsLockedLock = lockWhen<Pick<AnyDocumentRow, 'kilitli'>>(
  (row, may) => isYes(row.kilitli) && !may.canChangeLocked,
  'Hata: Belge kilitlenmiştir. Değiştirilemez!',
);
/** For records that are in the accounts already. */
export const accountedLock = lockWhen<AnyDocumentRow>(row => row.muhasebelesme === 'M', 'scf02126');
/** For documents made from a service form. */
export const serviceFormLock = lockWhen<AnyDocumentRow>(
  row => hasKey(row._key_shy_servisformu_bagli),
  'scf02543',
);
/** Lets cancelled documents only be viewed. */
export const cancelledLock: RecordLock<AnyDocumentRow> = row =>
  row.iptal === 'X' && ['scf02124', 'look', 'change'];
/** For invoiced dispatch notes: only their lines are locked. */
export const invoicedLinesLock: RecordLock<DispatchNoteRow> = row =>
  row.__fatura === 'F' && ['scf02127', 'lines'];

/** For delivery slips that have a dispatch note, because the products have left. */
export const dispatchedSlipLock = lockWhen(
  row => hasKey(row.irsaliyefisno) || hasKey(row._key_scf_irsaliye),
  'scf03653',
);

/** For invoiced delivery slips, as the invoice wouldn't change with them. */
export const invoicedSlipLock = lockWhen<DeliverySlipRow>(
  row => row.durumack === 'Faturalandı',
  'Faturalandırılmış teslimat fişleri değiştirilemez!',
);

/** For lines of accepted documents: the document opens read-only, and decides itself whether it can be changed. */
export const acceptedLineLock = openReadOnlyWhen<Pick<AnyDocumentRow, 'onay'>>(row => row.onay === 'KABUL');

/** For accepted documents, unless the user has the right to change those. */
export const acceptedLock = lockWhen<AnyDocumentRow>(
  (row, may) => !may.canChangeApproved && row.onay === 'KABUL',
  'scf02125',
);
/** Returns whether an order still has quantities to be shipped. */
export const hasUnshippedQuantity = ({ siparisdurum }: Partial<OrderRow>): boolean =>
  siparisdurum === '+ Bekleyen Miktarlar Var';
export const orderLocks: RecordLock[] = [
  acceptedLock,
  openReadOnlyWhen<OrderRow>(
    row => row.siparisdurum === undefined && Number(row.bekleyenmiktarhesaplanan) > 0,
  ),
  lockWhen<OrderRow>(row => !hasUnshippedQuantity(row)),
];
/** Locks for requests to change an order: only orders that were shipped completely are locked. */
export const changeRequestLocks: RecordLock[] = [
  acceptedLock,
  lockWhen<OrderRow>(row => row.siparisdurum === '- Tamamı Sevk Edilmiş'),
];

export const offerLocks: RecordLock[] = [
  openReadOnlyWhen<OfferRow>(row => row.siparisdurum === undefined && row.siparisbilgi === ''),
  lockWhen<OfferRow>(row => row.siparisdurum === '+ Siparis Tamam.', 'scf00770'),
  lockWhen<OfferRow>(
    row => row.faturadurum === '- Tamamı Faturalandırılmış',
    'Hata: Faturalandırılmış teklifler değiştirilemez!',
  ),
];

/**
 * Returns whether an account slip was made by another record or is linked with one: a cheque slip, a payment, a VAT
 * refund, an accounting voucher or a commission. Such a slip can't be changed itself. Only reads the row.
 */
const isMadeByOtherRecord = (row: Row): boolean =>
  ['_key_bcs_cs_bordro', '_key_scf_fatura_kdviade', '_key_bcs_cs_bordro_dovizfarki'].some(key =>
    hasKey(row[key]),
  ) ||
  ['muhasebefisi', 'odemeislemleri', 'borcalacakesleme', 'satiselemani_prim'].some(
    list => row[`m_${list}_baglantilari`]?.length > 0,
  );

export const accountSlipLocks: RecordLock[] = [
  markedAsLockedLock,
  lockWhen(row => hasKey(row.odemeplanikodu), 'scf00630'),
  lockWhen(isMadeByOtherRecord, 'Bir ödeme sonucu oluşan cari hesap fişleri değiştirilemez!'),
];
