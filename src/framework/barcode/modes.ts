import { looksLikeQuantity, parseNumber } from '@/core/numbers';
import type { ScanEntry } from './queue';

/** One way to read codes. A screen can bring modes of its own. */
export interface Mode {
  /** What the menu hands back. */
  key: string;
  label: string;
  /** Names the mode for the buttons that stand beside it. */
  code: string;
  /** What the queue's owner is told with the code. */
  kind: string;
  /** Of the code field and its test ids. */
  placeholder: string;
  testID: string;
  maxLength: number;
  /**
   * A code can stand for several: "3 8690…". `true`: there is a field for the quantity, too. `rest`: as long as it is empty, a
   * number takes all that has none yet. `said`: where no number is said, that doesn't mean one.
   */
  quantity?: true | 'rest' | 'typed' | 'said';
  /** So many are meant where no number is said; one if not given. */
  usual?: string;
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
  more: { kareBarkod: '' },
});

export const MODES: readonly Mode[] = [
  BARCODE,
  mode('123S', 'Seri', 'S', 'multi_serial', 'Seri Numarası', 'seri', { turu: 'S' }),
  mode('123L', 'Lot', 'L', 'multi_serial', 'Lot Numarası', 'lot', {
    maxLength: 64,
    quantity: 'rest',
    turu: 'L',
  }),
  mode('123SA', 'Seri Aralık', 'SA', 'serial_interval', 'Seri Aralık İlk', 'seri-aralik', {
    makesDigit: true,
  }),
  mode('123KAB', 'TBS Kare Barkod', 'KA.B', 'tbs_barcode_t', 'Karebarkod Numarası', 'karebarkodText'),
  mode('123KOB', 'TBS Koli Barkod', 'KO.B', 'tbs_barcode_x', 'Koli Kodu', 'koliText'),
  mode('123PAB', 'TBS Palet Barkod', 'PA.B', 'tbs_barcode_p', 'Palet Kodu', 'paletText'),
];

/** "3 8690123456789" is three of that code. What is longer than a quantity belongs to the code. */
export function readCode(text: string): { no: string; miktar?: string } {
  const [, many = '', no] = /^(\S+)\s+(\S.*)$/s.exec(text.trim()) ?? [];
  return no && looksLikeQuantity(many.replace('-', ''))
    ? { no, miktar: parseNumber(many) }
    : { no: text.trim() };
}

/** A code as its owner wants it; nothing for one that is empty or only blanks. */
export function entryOf(mode: Mode, text: string, quantity: string, definition = ''): ScanEntry | undefined {
  // A definition of the company's own says what each part of the code is.
  const { no, miktar } = mode.quantity && !definition ? readCode(text) : { no: text.trim() };
  if (!no) return undefined;
  const isOne = mode.quantity !== 'said' && mode.quantity !== 'rest';
  const typed =
    (mode.quantity && mode.quantity !== 'said' && quantity.trim()) ||
    (isOne ? (mode.usual ?? '1') : undefined);
  return {
    ...mode.more,
    no,
    miktar: miktar ?? typed,
    ...(mode.turu && { turu: mode.turu }),
    ...(definition && { kareBarkod: definition }),
  };
}
