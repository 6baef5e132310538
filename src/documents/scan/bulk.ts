import { type SifType, turuList } from '@/core/documentKinds';
import { hasKey } from '@/core/keys';
import { amount } from '@/core/numbers';
import type { Row } from '@/framework/session/editingSession';

export type BulkMode = 'Barkod' | 'Seri' | 'Lot' | 'SeriAralik';

export interface BulkRow {
  no: string;
  miktar: string;
  turu?: 'S' | 'L';
  serilot_key?: unknown;
}

const sum = (a: string, b: string) => amount(a).plus(amount(b)).toFixed();

/** The newest code stands first. A code read again adds to its row, but each serial number stays a row of its own. */
export function withCode(rows: BulkRow[], mode: BulkMode, row: BulkRow): BulkRow[] {
  const turu = mode === 'Seri' ? 'S' : mode === 'Lot' ? 'L' : undefined;
  const at = mode === 'Seri' ? -1 : rows.findIndex(one => one.no === row.no);
  if (at < 0) return [{ ...row, ...(turu && { turu }) }, ...rows];
  return rows.with(at, { ...rows[at]!, miktar: sum(rows[at]!.miktar, row.miktar) });
}

/** Rows chosen in the serial or lot list. */
export const withChosen = (rows: BulkRow[], mode: BulkMode, chosen: Row[]): BulkRow[] =>
  chosen.reduce<BulkRow[]>(
    (all, { numarasi, selectedMiktar, _key }) =>
      withCode(
        all,
        mode,
        mode === 'Lot'
          ? { no: numarasi, miktar: String(selectedMiktar ?? 1), serilot_key: _key }
          : { no: numarasi, miktar: '1' },
      ),
    rows,
  );

export const bulkKind = (mode: BulkMode) =>
  mode === 'Barkod' ? 'multi_barcode' : mode === 'SeriAralik' ? 'serial_interval' : 'multi_serial';

interface SerialLotQuery {
  filters: Row[];
  params?: Row;
}

/** Which serials or lots fit a line: what stands in the warehouse, or for goods that come in what is still free. */
export function serialLotQuery(
  mode: 'Seri' | 'Lot',
  { kalemKey, isAlim, isMalzeme, sifTur, paramsDefault }: Row,
): SerialLotQuery {
  if (!hasKey(kalemKey)) return { filters: [] };
  const own = { field: '_key_kalemturu', operator: '=', value: kalemKey };
  const ownOrFree = { field: '_key_kalemturu', operator: 'IN', value: `${kalemKey},0` };
  const state = (operator: string, value: string) => ({ field: 'durumu', operator, value });
  const turu = { field: 'turu', operator: '=', value: mode === 'Seri' ? 'S' : 'L' };
  const slip = String(sifTur ?? '');
  const params = ['2', '8'].includes(slip) && isMalzeme ? paramsDefault : undefined;
  if (!isMalzeme) {
    if (mode === 'Lot') return { filters: [turu, isAlim ? ownOrFree : own] };
    return { filters: isAlim ? [turu, state('<', '1')] : [turu, state('>=', '1'), own] };
  }
  if (mode === 'Lot') return { filters: [['5', '6', '7', '2'].includes(slip) ? ownOrFree : own], params };
  if (slip === '5') return { filters: [state('=', '-1')] };
  if (slip === '6' || slip === '7') return { filters: [own] };
  if (slip !== '2' && slip !== '8') return { filters: [state('=', '1'), own] };
  const back = {
    AND: [
      ['_key_kalemturu', '=', kalemKey],
      ['durumu', '=', '0'],
    ],
  };
  const fresh = { AND: [['durumu', '=', '-1']] };
  const __where = [{ AND: [{ AND: [['turu', '=', 'S']] }, { OR: [back, fresh] }] }];
  return { filters: [turu], params: { ...params, __where } };
}

/** Goods come in with the document, so their serials needn't be known yet. */
export const isIncoming = (type: SifType, turu: string): boolean =>
  (type === 'FAT' || type === 'IRS') && turuList(type, { group: 'alacak' }).includes(turu);
