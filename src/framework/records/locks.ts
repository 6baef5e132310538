import { isYes } from '@/core/flags';
import { hasKey } from '@/core/keys';
import type { RecordLock, Row } from '../list/types';

const CLOSED = ['look', 'change', 'lines'] as const;

/** Nothing of the record can be changed, for the reason given. */
export const closed =
  (
    when: (row: Row, may: { canChangeApproved: boolean; canChangeLocked: boolean }) => unknown,
    message = '',
  ): RecordLock =>
  (row, may) =>
    when(row, may) ? [message, ...CLOSED] : undefined;

/** It opens to be looked at, with the message where the user couldn't know why. */
export const looked =
  (when: (row: Row) => unknown, message = ''): RecordLock =>
  row =>
    when(row) ? [message, 'look'] : undefined;

export const lockedSlip = closed(
  (row, may) => isYes(row.kilitli) && !may.canChangeLocked,
  'Hata: Belge kilitlenmiştir. Değiştirilemez!',
);
export const accounted = closed(row => row.muhasebelesme === 'M', 'scf02126');
export const linkedToService = closed(row => hasKey(row._key_shy_servisformu_bagli), 'scf02543');
export const cancelled: RecordLock = row => row.iptal === 'X' && ['scf02124', 'look', 'change'];
export const invoiced: RecordLock = row => row.__fatura === 'F' && ['scf02127', 'lines'];

/** Goods on a delivery slip have left with their dispatch note. */
export const delivered = closed(
  row => hasKey(row.irsaliyefisno) || hasKey(row._key_scf_irsaliye),
  'scf03653',
);

/** Its invoice would keep what the slip said before. */
export const invoicedSlip = closed(
  row => row.durumack === 'Faturalandı',
  'Faturalandırılmış teslimat fişleri değiştirilemez!',
);

/** Of a line's document its row may say no more than this; the rest says the document itself once it is open. */
export const acceptedLine = looked(row => row.onay === 'KABUL');

export const accepted = closed((row, may) => !may.canChangeApproved && row.onay === 'KABUL', 'scf02125');
/** Goods are still to be shipped. */
export const isPending = ({ siparisdurum }: Row): boolean => siparisdurum === '+ Bekleyen Miktarlar Var';
export const orderLocks: RecordLock[] = [
  accepted,
  looked(row => row.siparisdurum === undefined && Number(row.bekleyenmiktarhesaplanan) > 0),
  closed(row => !isPending(row)),
];
/** For who asks to change an order: only one that has left as a whole stays as it is. */
export const shippedLocks: RecordLock[] = [
  accepted,
  closed(row => row.siparisdurum === '- Tamamı Sevk Edilmiş'),
];

export const offerLocks: RecordLock[] = [
  looked(row => row.siparisdurum === undefined && row.siparisbilgi === ''),
  closed(row => row.siparisdurum === '+ Siparis Tamam.', 'scf00770'),
  closed(
    row => row.faturadurum === '- Tamamı Faturalandırılmış',
    'Hata: Faturalandırılmış teklifler değiştirilemez!',
  ),
];

const madeByPayment = (row: Row): boolean =>
  ['_key_bcs_cs_bordro', '_key_scf_fatura_kdviade', '_key_bcs_cs_bordro_dovizfarki'].some(key =>
    hasKey(row[key]),
  ) ||
  ['muhasebefisi', 'odemeislemleri', 'borcalacakesleme', 'satiselemani_prim'].some(
    list => row[`m_${list}_baglantilari`]?.length > 0,
  );

export const accountSlipLocks: RecordLock[] = [
  lockedSlip,
  closed(row => hasKey(row.odemeplanikodu), 'scf00630'),
  closed(madeByPayment, 'Bir ödeme sonucu oluşan cari hesap fişleri değiştirilemez!'),
];
