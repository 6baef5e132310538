import type { ScanEntry } from './queue';

/** One way to read codes. A screen can bring modes of its own. */
export interface Mode {
  /** What the menu hands back. */
  key: string;
  label: string;
  /** Shown on the mode button. */
  code: string;
  /** What the queue's owner is told with the code. */
  kind: string;
  /** Of the code field and its test ids. */
  placeholder: string;
  testID: string;
  maxLength: number;
  /** A quantity can be entered; else each code counts once. */
  quantity?: boolean;
  /** Serial or lot. */
  turu?: 'S' | 'L';
  /** Of a range: whoever takes it can work out the check digits of its numbers. */
  makesDigit?: boolean;
  /** Goes along with each code, for a form that reads several kinds. */
  more?: Record<string, unknown>;
}

const mode = (
  key: string,
  label: string,
  code: string,
  kind: string,
  placeholder: string,
  testID: string,
  more: Partial<Mode> = {},
): Mode => ({ key, label, code, kind, placeholder, testID, maxLength: 256, ...more });

export const BARCODE = mode('123B', 'Barkod', 'B', 'multi_barcode', 'Barkod', 'barkod', {
  maxLength: 64,
  quantity: true,
});

export const MODES: readonly Mode[] = [
  BARCODE,
  mode('123S', 'Seri', 'S', 'multi_serial', 'Seri Numarası', 'seri', { turu: 'S' }),
  mode('123L', 'Lot', 'L', 'multi_serial', 'Lot Numarası', 'lot', {
    maxLength: 64,
    quantity: true,
    turu: 'L',
  }),
  mode('123SA', 'Seri Aralık', 'SA', 'serial_interval', 'Seri Aralık İlk', 'seri-aralik', {
    makesDigit: true,
  }),
  mode('123KAB', 'TBS Kare Barkod', 'KA.B', 'tbs_barcode_t', 'Karebarkod Numarası', 'karebarkodText'),
  mode('123KOB', 'TBS Koli Barkod', 'KO.B', 'tbs_barcode_x', 'Koli Kodu', 'koliText'),
  mode('123PAB', 'TBS Palet Barkod', 'PA.B', 'tbs_barcode_p', 'Palet Kodu', 'paletText'),
];

/** A code as its owner wants it; nothing for one that is empty or only blanks. */
export function entryOf(mode: Mode, code: string, quantity: string, definition = ''): ScanEntry | undefined {
  const no = code.trim();
  if (!no) return undefined;
  const miktar = (mode.quantity && quantity.trim()) || '1';
  if (mode.kind === 'multi_barcode') return { ...mode.more, no, miktar, kareBarkod: definition };
  return {
    ...mode.more,
    no,
    miktar,
    ...(mode.turu && { turu: mode.turu }),
    ...(definition && { kareBarkod: definition }),
  };
}
