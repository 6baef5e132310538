import { looksLikeQuantity, parseNumber } from '@/core/numbers';
import type { ScanEntry } from './scanQueue';

/**
 * One way to read codes, which the user chooses in the barcode bar: as barcodes, serials, lots … A screen can bring
 * modes of its own.
 */
export interface ScanMode {
  /** Identifies the mode in the menu. */
  key: string;
  label: string;
  /** Names the mode in `BarButton.onlyForModes`. */
  abbreviation: string;
  /** The `kind` with which its codes enter the scan queue. */
  codeKind: string;
  /** Label of the code field. */
  placeholder: string;
  testID: string;
  maxLength: number;
  /**
   * How a code can get a quantity. `field`: in a field, or typed before or after the code. `rest`: so, too, and without
   * one the code stands for all that has no lot yet. `typed`: no field. Undefined: not at all.
   */
  quantity?: 'field' | 'rest' | 'typed';
  /** Its codes are serials or lots, although `turu` doesn't say so. */
  readsSerialsOrLots?: boolean;
  /** Its codes are product codes, which can have one or two digits. */
  hasShortCodes?: boolean;
  /** S for serials, L for lots. */
  turu?: 'S' | 'L';
  /** Only for ranges of serials: the server can compute the numbers' check digits. */
  canCreateCheckDigit?: boolean;
  /** Further fields of each scan entry. */
  entryFields?: Record<string, unknown>;
}

/** Returns a mode for codes of up to 256 characters, unless `options` say otherwise. */
const createMode = (
  key: string,
  label: string,
  abbreviation: string,
  codeKind: string,
  placeholder: string,
  testID: string,
  options: Partial<ScanMode> = {},
): ScanMode => ({ key, label, abbreviation, codeKind, placeholder, testID, maxLength: 256, ...options });

/** Reads plain barcodes, with a quantity. */
export const BARCODE_MODE = createMode('123B', 'Barkod', 'B', 'multi_barcode', 'Barkod', 'barkod', {
  maxLength: 64,
  quantity: 'field',
  entryFields: { kareBarkod: '' },
});

/** `codeKind` of the numbers of services, which can have a quantity, too. */
export const SERVICE_CODE_KIND = 'hizmet';

/** `codeKind` of ranges of serials. */
export const RANGE_CODE_KIND = 'serial_interval';

/** Reads the first and the last serial of a range. */
export const RANGE_MODE = createMode(
  '123SA',
  'Seri Aralık',
  'SA',
  RANGE_CODE_KIND,
  'Seri Aralık İlk',
  'seri-aralik',
  { canCreateCheckDigit: true },
);

/** The modes of documents, on offer where a screen names none. */
export const DEFAULT_MODES: readonly ScanMode[] = [
  BARCODE_MODE,
  createMode('123S', 'Seri', 'S', 'multi_serial', 'Seri Numarası', 'seri', { turu: 'S' }),
  createMode('123L', 'Lot', 'L', 'multi_serial', 'Lot Numarası', 'lot', {
    maxLength: 64,
    quantity: 'rest',
    turu: 'L',
  }),
  RANGE_MODE,
  createMode('123KAB', 'TBS Kare Barkod', 'KA.B', 'tbs_barcode_t', 'Karebarkod Numarası', 'karebarkodText'),
  createMode('123KOB', 'TBS Koli Barkod', 'KO.B', 'tbs_barcode_x', 'Koli Kodu', 'koliText'),
  createMode('123PAB', 'TBS Palet Barkod', 'PA.B', 'tbs_barcode_p', 'Palet Kodu', 'paletText'),
];

/**
 * Splits "3 8690123456789" into `miktar`, the quantity, and `no`, the code. Otherwise `no` is the whole text: some companies'
 * own barcodes have a blank, such as "6201 2RS".
 */
function splitQuantityAndCode(text: string): { no: string; miktar?: string } {
  const [, quantity = '', no = ''] = /^(\S+)\s+(\d{8,14})$/.exec(text) ?? [];
  return looksLikeQuantity(quantity) ? { no, miktar: parseNumber(quantity) } : { no: text };
}

/**
 * Returns the entry of a read or typed code; the caller adds it to the scan queue. Undefined if the text is blank. It only
 * has a quantity if somebody gave it one, or if one stands before a barcode in `text`. `definitionKey`: the company's own
 * barcode definition, with which blanks belong to the code.
 */
export function createScanEntry(
  mode: ScanMode,
  text: string,
  quantity: string,
  definitionKey = '',
): ScanEntry | undefined {
  const isBarcode = mode.codeKind === BARCODE_MODE.codeKind && !definitionKey;
  const { no, miktar = quantity } = isBarcode ? splitQuantityAndCode(text.trim()) : { no: text.trim() };
  if (!no) return undefined;
  const enteredQuantity = (mode.quantity && miktar) || undefined;
  return {
    ...mode.entryFields,
    no,
    ...(enteredQuantity && { miktar: enteredQuantity }),
    ...(mode.turu && { turu: mode.turu }),
    ...(definitionKey && { kareBarkod: definitionKey }),
  };
}
