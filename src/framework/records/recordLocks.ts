import { isYes } from '@/core/flags';
import { hasKey } from '@/core/keys';
import type { RecordLock, Row } from '@/framework/list/types';

const EVERYTHING = ['look', 'change', 'lines'] as const;

/** Nothing of the record can be changed, for the reason given. */
export const lockWhen =
  (
    applies: (row: Row, may: { canChangeApproved: boolean; canChangeLocked: boolean }) => unknown,
    message = '',
  ): RecordLock =>
  (row, may) =>
    applies(row, may) ? [message, ...EVERYTHING] : undefined;

/** It opens to be looked at, with the message where the user couldn't know why. */
export const openReadOnlyWhen =
  (applies: (row: Row) => unknown, message = ''): RecordLock =>
  row =>
    applies(row) ? [message, 'look'] : undefined;

export const markedAsLockedLock = lockWhen(
  (row, may) => isYes(row.kilitli) && !may.canChangeLocked,
  'Hata: Belge kilitlenmiştir. Değiştirilemez!',
);
export const accountedLock = lockWhen(row => row.muhasebelesme === 'M', 'scf02126');
export const serviceFormLock = lockWhen(row => hasKey(row._key_shy_servisformu_bagli), 'scf02543');
export const cancelledLock: RecordLock = row => row.iptal === 'X' && ['scf02124', 'look', 'change'];
export const invoicedLinesLock: RecordLock = row => row.__fatura === 'F' && ['scf02127', 'lines'];

/** Goods on a delivery slip have left with their dispatch note. */
export const dispatchedSlipLock = lockWhen(
  row => hasKey(row.irsaliyefisno) || hasKey(row._key_scf_irsaliye),
  'scf03653',
);

/** Its invoice would keep what the slip said before. */
export const invoicedSlipLock = lockWhen(
  row => row.durumack === 'Faturalandı',
  'Faturalandırılmış teslimat fişleri değiştirilemez!',
);

/** Of a line's document its row may say no more than this; the rest says the document itself once it is open. */
export const acceptedLineLock = openReadOnlyWhen(row => row.onay === 'KABUL');

export const acceptedLock = lockWhen(
  (row, may) => !may.canChangeApproved && row.onay === 'KABUL',
  'scf02125',
);
/** Goods are still to be shipped. */
export const hasUnshippedQuantity = ({ siparisdurum }: Row): boolean =>
  siparisdurum === '+ Bekleyen Miktarlar Var';
export const orderLocks: RecordLock[] = [
  acceptedLock,
  openReadOnlyWhen(row => row.siparisdurum === undefined && Number(row.bekleyenmiktarhesaplanan) > 0),
  lockWhen(row => !hasUnshippedQuantity(row)),
];
/** For who asks to change an order: only one that has left as a whole stays as it is. */
export const changeRequestLocks: RecordLock[] = [
  acceptedLock,
  lockWhen(row => row.siparisdurum === '- Tamamı Sevk Edilmiş'),
];

export const offerLocks: RecordLock[] = [
  openReadOnlyWhen(row => row.siparisdurum === undefined && row.siparisbilgi === ''),
  lockWhen(row => row.siparisdurum === '+ Siparis Tamam.', 'scf00770'),
  lockWhen(
    row => row.faturadurum === '- Tamamı Faturalandırılmış',
    'Hata: Faturalandırılmış teklifler değiştirilemez!',
  ),
];

const isMadeByPayment = (row: Row): boolean =>
  ['_key_bcs_cs_bordro', '_key_scf_fatura_kdviade', '_key_bcs_cs_bordro_dovizfarki'].some(key =>
    hasKey(row[key]),
  ) ||
  ['muhasebefisi', 'odemeislemleri', 'borcalacakesleme', 'satiselemani_prim'].some(
    list => row[`m_${list}_baglantilari`]?.length > 0,
  );

export const accountSlipLocks: RecordLock[] = [
  markedAsLockedLock,
  lockWhen(row => hasKey(row.odemeplanikodu), 'scf00630'),
  lockWhen(isMadeByPayment, 'Bir ödeme sonucu oluşan cari hesap fişleri değiştirilemez!'),
];
