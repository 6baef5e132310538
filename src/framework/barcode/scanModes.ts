import { looksLikeQuantity, parseNumber } from '@/core/numbers';
import type { ScanEntry } from './scanQueue';

/** One way to read codes. A screen can bring modes of its own. */
export interface ScanMode {
  /** What the menu hands back. */
  key: string;
  label: string;
  /** Names the mode for the buttons that stand beside it. */
  abbreviation: string;
  /** What the queue's owner is told with the code. */
  codeKind: string;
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
  defaultQuantity?: string;
  /** Serial or lot. */
  turu?: 'S' | 'L';
  /** Of a range: whoever takes it can work out the check digits of its numbers. */
  canCreateCheckDigit?: boolean;
  /** Goes along with each code, for a form that reads several kinds. */
  entryFields?: Record<string, unknown>;
}

const createMode = (
  key: string,
  label: string,
  abbreviation: string,
  codeKind: string,
  placeholder: string,
  testID: string,
  options: Partial<ScanMode> = {},
): ScanMode => ({ key, label, abbreviation, codeKind, placeholder, testID, maxLength: 256, ...options });

export const BARCODE_MODE = createMode('123B', 'Barkod', 'B', 'multi_barcode', 'Barkod', 'barkod', {
  maxLength: 64,
  quantity: true,
  entryFields: { kareBarkod: '' },
});

export const DEFAULT_MODES: readonly ScanMode[] = [
  BARCODE_MODE,
  createMode('123S', 'Seri', 'S', 'multi_serial', 'Seri Numarası', 'seri', { turu: 'S' }),
  createMode('123L', 'Lot', 'L', 'multi_serial', 'Lot Numarası', 'lot', {
    maxLength: 64,
    quantity: 'rest',
    turu: 'L',
  }),
  createMode('123SA', 'Seri Aralık', 'SA', 'serial_interval', 'Seri Aralık İlk', 'seri-aralik', {
    canCreateCheckDigit: true,
  }),
  createMode('123KAB', 'TBS Kare Barkod', 'KA.B', 'tbs_barcode_t', 'Karebarkod Numarası', 'karebarkodText'),
  createMode('123KOB', 'TBS Koli Barkod', 'KO.B', 'tbs_barcode_x', 'Koli Kodu', 'koliText'),
  createMode('123PAB', 'TBS Palet Barkod', 'PA.B', 'tbs_barcode_p', 'Palet Kodu', 'paletText'),
];

/** "3 8690123456789" is three of that code. What is longer than a quantity belongs to the code. */
export function parseQuantityAndCode(text: string): { no: string; miktar?: string } {
  const [, quantity = '', no] = /^(\S+)\s+(\S.*)$/s.exec(text.trim()) ?? [];
  return no && looksLikeQuantity(quantity.replace('-', ''))
    ? { no, miktar: parseNumber(quantity) }
    : { no: text.trim() };
}

/** A code as its owner wants it; nothing for one that is empty or only blanks. */
export function createScanEntry(
  mode: ScanMode,
  text: string,
  quantity: string,
  definitionKey = '',
): ScanEntry | undefined {
  // A definition of the company's own says what each part of the code is.
  const { no, miktar } = mode.quantity && !definitionKey ? parseQuantityAndCode(text) : { no: text.trim() };
  if (!no) return undefined;
  const countsAsOne = mode.quantity !== 'said' && mode.quantity !== 'rest';
  const quantityWithoutPrefix =
    (mode.quantity && mode.quantity !== 'said' && quantity.trim()) ||
    (countsAsOne ? (mode.defaultQuantity ?? '1') : undefined);
  return {
    ...mode.entryFields,
    no,
    miktar: miktar ?? quantityWithoutPrefix,
    ...(mode.turu && { turu: mode.turu }),
    ...(definitionKey && { kareBarkod: definitionKey }),
  };
}
