import { currentTime, formatTimeWithSeconds } from '@/core/days';
import type { Key } from '@/core/keys';
import { shelfSlipKinds, shelfSlipSources } from '@/core/methods';
import type { Day } from '@/core/records/values';

/**
 * What is known of a shelf slip itself, without its documents and movements. The fields are those of the server's
 * `ShelfSlip`, as texts.
 */
export interface SlipHeader {
  /** Undefined until the slip is stored on the server. */
  _key?: Key;
  fisno: string;
  tarih: Day;
  saat: string;
  aciklama: string;
  /** What is done, one of `shelfSlipKinds`. */
  turu: string;
  /** Kind of its documents, one of `shelfSlipSources`. */
  belgeturu: string;
  /** Open or closed, one of `shelfSlipStates`. */
  surec: string;
  /** Key of the warehouse. */
  _key_sis_depo: unknown;
}

/** Returns the present time with seconds, such as "17:30:05". */
export const currentTimeWithSeconds = (): string => formatTimeWithSeconds(currentTime());

/** The slip moves products from shelf to shelf, not into or out of the warehouse. */
export const isTransfer = ({ turu }: Pick<SlipHeader, 'turu'>): boolean => turu === shelfSlipKinds.transfer;
/** The slip's products belong to documents, such as orders. False for transfers. */
export const hasDocuments = (slip: Pick<SlipHeader, 'turu' | 'belgeturu'>): boolean =>
  !isTransfer(slip) && slip.belgeturu !== shelfSlipSources.none;

/**
 * Returns what is sent to add the slip. By these values a slip that was sent without an answer is also found again on
 * the server.
 */
export const createSlipBody = (
  header: SlipHeader,
  documents: readonly Key[],
): Omit<SlipHeader, '_key' | 'surec'> & { _key_scf_belgeler: readonly Key[] } => ({
  fisno: header.fisno,
  tarih: header.tarih,
  saat: header.saat,
  turu: header.turu,
  belgeturu: header.belgeturu,
  _key_scf_belgeler: documents,
  _key_sis_depo: header._key_sis_depo,
  aciklama: header.aciklama,
});

/** Title of each kind of slip, by `turu`. */
export const SLIP_TITLES: Record<string, string> = {
  [shelfSlipKinds.entry]: 'Raf Giriş Fişi',
  [shelfSlipKinds.exit]: 'Raf Çıkış Fişi',
  [shelfSlipKinds.transfer]: 'Raf Transfer Fişi',
};
