import type { ListFilterEntry } from '@/core/data';
import {
  type DocumentKind,
  type DocumentSubKind,
  documentKinds,
  findSubKind,
  goodsDirection,
  type SifType,
  subKindCodes,
} from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { hasKey, type Key, keyOf, keyText, sameKey } from '@/core/keys';
import { Big, toBigOrZero } from '@/core/numbers';
import type { AnyDocumentHeader, AnyDocumentLine } from '@/core/records/documents';
import type { Row } from '@/framework/session/editingSession';
import { lineUnits } from '@/framework/session/lineInfo';

/** The fields of a line's five discounts, in percent. */
export const DISCOUNTS = ['indirim1', 'indirim2', 'indirim3', 'indirim4', 'indirim5'] as const;

/**
 * How a document was opened. "New" includes documents that are created from others. A copy isn't "New": see `isCopy`.
 */
export type DocumentMode = 'New' | 'Modify' | 'View';

/** What the document screen is opened with. */
export interface DocumentScreenProps {
  mod?: string;
  /** The document as its list shows it, or the one that a new one is copied or created from. */
  data?: Row;
  title?: string;
  isDataCopy?: boolean;
  /** False if the user may not change the document. */
  isAuthView?: boolean;
  /** False if the lines can't be changed. */
  isAuthListTabChange?: boolean;
  /** The fiscal period of the document, if it isn't the user's. */
  donem_kodu?: number;
  parameters?: Row;
}

/** The user's rights and the company's parameters. Tests give their own. */
export interface RightsAndParameters {
  hasRight(right: string): boolean;
  /** Undefined if the company hasn't set it. */
  parameter(key: string): string | undefined;
}

/**
 * What kind of document is open, how it was opened, and what the user may do. Most rules for fields, prices and menus
 * are decided by it.
 */
export interface DocumentSetup extends RightsAndParameters {
  /** Invoice (FAT), order (SIP) … */
  type: SifType;
  /** The kind within the type, such as "3" for a wholesale invoice. */
  turu: string;
  /** Table, title, rights and parameters of the type. */
  kind: DocumentKind;
  /** What is known of `turu`. Undefined for an unknown one. */
  subKind?: DocumentSubKind;
  mode: DocumentMode;
  isCopy: boolean;
  /** An invoice that is opened from a cash box and paid into it. */
  isCashInvoice: boolean;
  /** A shipped order that is opened to correct its unit prices and nothing else. */
  changesOnlyPrices: boolean;
  linesLocked: boolean;
  /** The document's fiscal period, if it isn't the user's. */
  fiscalPeriod?: number;
  /** The document as its list showed it, or the one that a new one is copied or created from. {} if there is none. */
  openedRow: Row;
  /** The `parameters` that the screen was opened with. */
  screenParams: Row;
}

/** Returns whether a flag that another screen has passed is set. */
const isTrue = (flag: unknown) => flag === true || flag === 1 || flag === '1' || flag === 'true';
const MODES: DocumentMode[] = ['New', 'Modify', 'View'];

/**
 * Creates the setup of a document from the screen's props, the user's rights and the company's parameters. Without a
 * type it is an invoice, with an unknown `mod` read-only. In an order that is opened to view, the user can change unit
 * prices, and nothing else, if he may correct those of shipped orders.
 */
export function createDocumentSetup(
  props: DocumentScreenProps,
  permissions: RightsAndParameters,
): DocumentSetup {
  const screenParams = props.parameters ?? {};
  const type = (screenParams.sifType ?? 'FAT') as SifType;
  const turu = String(screenParams.sifTur ?? '');
  const requestedMode = MODES.find(mode => mode === props.mod) ?? 'View';
  const kind = documentKinds[type];
  const subKind = findSubKind(type, turu);
  const changesOnlyPrices =
    requestedMode === 'View' &&
    type === 'SIP' &&
    isYes(permissions.parameter('scf.siparis.sevkedilmissiparis.birimfiyatdegistirme')) &&
    permissions.hasRight('scf.scf2200.03') &&
    mayChangePrices({ kind, subKind, hasRight: permissions.hasRight }) &&
    isYes(screenParams.birimFiyatGosterProps, true);
  return {
    ...permissions,
    type,
    turu,
    kind,
    subKind,
    mode: changesOnlyPrices ? 'Modify' : requestedMode,
    isCopy: !!props.isDataCopy,
    isCashInvoice: isTrue(screenParams.isKasaFisi),
    changesOnlyPrices,
    linesLocked: props.isAuthListTabChange === false,
    fiscalPeriod: props.donem_kodu,
    openedRow: props.data ?? {},
    screenParams,
  };
}

/** Returns true for a copy, whatever its `mode`. */
export const isNewOrCopy = ({ mode, isCopy }: DocumentSetup): boolean => mode === 'New' || isCopy;

/** Returns whether the document is the material slip with the stock that a warehouse begins a fiscal period with. */
export const isOpeningStockSlip = ({ type, turu }: DocumentSetup): boolean => type === 'MAL' && turu === '5';

/** Returns false if the company hasn't set the parameter. */
export const isParameterOff = (permissions: RightsAndParameters, parameter: string): boolean =>
  !isYes(permissions.parameter(parameter), true);

/** Returns whether a field links to a record. Takes a key, a record, or a list with one record. */
export const hasRef = (value: unknown): boolean => hasKey(keyOf(value));
/** Returns whether two fields link to the same record, or both to none. Takes keys or records. */
export const sameRef = (a: unknown, b: unknown): boolean => sameKey(keyOf(a), keyOf(b));
/** Returns the key of a record, or of the record that a field links to, as text. "" if there is none. */
export const keyTextOf = (value: unknown): string => keyText(keyOf(value));

/**
 * Returns whether documents of this type contain products, no services. Material slips and requests do, and their
 * fields for product, unit and warehouse have other names.
 */
export const hasOnlyProducts = ({ type }: Pick<DocumentSetup, 'type'>): boolean =>
  type === 'MAL' || type === 'TLP';
/** Returns the name of the line's field with the product or service. */
export const productOrServiceField = (setup: Pick<DocumentSetup, 'type'>) =>
  hasOnlyProducts(setup) ? '_key_scf_stokkart' : '_key_kalemturu';
/** Returns the name of the line's field with the unit. */
export const unitField = (setup: Pick<DocumentSetup, 'type'>) =>
  hasOnlyProducts(setup) ? '_key_scf_stokkart_birimleri' : '_key_scf_kalem_birimleri';
/**
 * Returns the name of the field that links a returned line to the line that was sold or bought. It is empty in all
 * other lines.
 */
export const returnedLineField = (setup: DocumentSetup) =>
  // Only invoices and dispatch notes have such a field.
  `_key_${setup.kind.table}_kalemi_iade` as '_key_scf_fatura_kalemi_iade' | '_key_scf_irsaliye_kalemi_iade';
/** Returns a filter for a list that a document opens or reads. */
export const listFilter = (
  field: string,
  operator: ListFilterEntry['operator'],
  value: unknown,
): ListFilterEntry => ({
  field,
  operator,
  value,
});

/** Returns the name of the field with the warehouse, in the header as in a line. */
export const warehouseField = (setup: Pick<DocumentSetup, 'type'>) =>
  hasOnlyProducts(setup) ? '_key_sis_depo' : '_key_sis_depo_source';
/**
 * Returns the key of the line's warehouse, or of the document's if the line names none. Undefined or empty if neither
 * does.
 */
export function warehouseKeyOf(
  setup: Pick<DocumentSetup, 'type'>,
  document?: Partial<AnyDocumentHeader>,
  line?: Partial<AnyDocumentLine>,
): Key {
  const field = warehouseField(setup);
  return keyOf(hasRef(line?.[field]) ? line![field] : document?.[field]);
}
/**
 * Returns the key of the warehouse that the goods of a line leave; without a line, that of the document. Undefined if
 * its goods come in.
 */
export const sourceWarehouseOf = (
  setup: Pick<DocumentSetup, 'type' | 'turu'>,
  document?: Partial<AnyDocumentHeader>,
  line?: Partial<AnyDocumentLine>,
): unknown =>
  goodsDirection(setup.type, setup.turu) === 'out' ? warehouseKeyOf(setup, document, line) : undefined;
/** Returns the name of the header's field with the branch. */
export const branchField = (setup: Pick<DocumentSetup, 'type'>) =>
  hasOnlyProducts(setup) ? '_key_sis_sube' : '_key_sis_sube_source';

/**
 * Returns the lines' quantities added up by unit: { unit: 'Koli', quantity: '3' } and { unit: 'Adet', quantity: '5' }.
 * `inMainUnit`: converts each to its product's main unit first, so that 3 boxes of 12 count as 36 pieces.
 */
export function quantitiesByUnit(
  lines: readonly AnyDocumentLine[],
  inMainUnit: boolean,
): { unit: string; quantity: string }[] {
  const totals = new Map<string, Big>();
  for (const line of lines) {
    const { units, unitKey } = lineUnits(line);
    const unit = inMainUnit ? units[0] : units.find(([key]) => sameKey(key, unitKey));
    if (!unit) continue;
    const quantity = toBigOrZero(inMainUnit ? line.anamiktar : line.miktar);
    totals.set(unit[1], (totals.get(unit[1]) ?? new Big(0)).plus(quantity));
  }
  return [...totals].map(([unit, quantity]) => ({ unit, quantity: quantity.toFixed() }));
}

export const maySeeAmounts = (setup: DocumentSetup): boolean =>
  !setup.kind.viewAmountsRight || setup.hasRight(setup.kind.viewAmountsRight);

/**
 * Returns whether the user has the right to change discounts and costs of the whole document, and currency and taxes of
 * its lines. Sales and purchases have separate rights, and so have discounts of single lines. Only reads rights: the
 * document can be read-only all the same.
 */
export function mayChangeFooters({ kind, subKind, hasRight }: DocumentSetup): boolean {
  if (!kind.changePricesRights) return true;
  const [debit, credit] = kind.changePricesRights;
  if (debit === credit) return hasRight(debit);
  return subKind?.group ? hasRight(subKind.group === 'borc' ? debit : credit) : true;
}

/**
 * Returns whether the user has the rights to change the exchange rate of the document and of its lines. Doesn't check
 * whether the document is read-only.
 */
export const mayChangeExchangeRate = (setup: DocumentSetup): boolean =>
  mayChangeFooters(setup) && setup.hasRight('gen.sis.sis1250.06');

/**
 * Returns whether the user has the right to change unit prices and amounts, which sales and purchases have separately.
 * A return to a supplier counts as a purchase here, but as a sale in `mayChangeFooters`.
 */
export const mayChangePrices = ({
  kind,
  subKind,
  hasRight,
}: Pick<DocumentSetup, 'kind' | 'subKind' | 'hasRight'>): boolean =>
  !kind.changePricesRights || hasRight(kind.changePricesRights[subKind?.side === 'S' ? 0 : 1]);

/** Returns whether the user may change the discounts of single lines. */
export const mayChangeDiscounts = ({ kind, hasRight }: DocumentSetup): boolean =>
  !kind.changeDiscountsRight || hasRight(kind.changeDiscountsRight);

/** Returns false if the company sets no limit. */
export function hasMaxLines(setup: DocumentSetup, lines: readonly unknown[]): boolean {
  const limit = Number((setup.kind.maxLinesParameter && setup.parameter(setup.kind.maxLinesParameter)) || 0);
  return limit > 0 && lines.length >= limit;
}

/**
 * Returns whether such a document can have promotions: purchases and sales can, returns and services can't. Invoices
 * and dispatch notes only until they are stored, orders and offers also afterwards. Doesn't check the user's right.
 */
export function canHavePromotions(setup: DocumentSetup): boolean {
  const { type, turu } = setup;
  if (type === 'FAT' || type === 'IRS') return isNewOrCopy(setup) && ['1', '2', '3'].includes(turu);
  return (type === 'SIP' || type === 'TEK') && ['1', '2'].includes(turu);
}

/**
 * Returns whether the company withholds income tax on documents of this type. True unless it has switched that off,
 * which it can for sales, for purchases, and for orders and offers. If false, the fields and questions for it aren't
 * shown.
 */
export function usesWithholding(setup: DocumentSetup): boolean {
  const parameter =
    setup.type === 'SIP' || setup.type === 'TEK'
      ? 'scf.sif.stopaj.siparis'
      : setup.type !== 'FAT' && setup.type !== 'IRS'
        ? undefined
        : setup.subKind?.side === 'S'
          ? 'scf.sif.stopaj.satis'
          : 'scf.sif.stopaj.alim';
  return !parameter || !isParameterOff(setup, parameter);
}

/** The codes that say who may see a record, by group. */
type AuthorityCodes = Record<string, { key: unknown; kodu: string; aciklama: string }[]>;
/**
 * Returns the authority code with which a new document begins, or with `forCashSlip` the cash slip that is made with an
 * invoice. It says who may see the record. It is the first one in its type's group of `codes`; undefined if there is
 * none.
 */
export function defaultAuthorityCode(
  { type }: DocumentSetup,
  codes: AuthorityCodes,
  { forCashSlip = false } = {},
): Row | undefined {
  const groups = forCashSlip ? ['14'] : type === 'MAL' ? ['8'] : type === 'TLP' ? ['10', '6'] : ['6'];
  const first = groups.map(group => codes[group]?.[0]).find(Boolean);
  return first && { _key: first.key, aciklama: first.aciklama, kod: first.kodu };
}

/** Returns false for returns to a supplier. */
export const isSale = ({ subKind }: Pick<DocumentSetup, 'subKind'>): boolean =>
  subKind?.side === 'S' && subKind.group === 'borc';

/**
 * Returns what the barcode bar reads at first, as the company has set it for sales and for material slips with which
 * goods leave: "S" for serials, or the key of a code's definition. Undefined for ordinary barcodes, and for all other
 * documents.
 */
export const defaultScanMode = (setup: DocumentSetup): string | undefined => {
  const goodsLeave =
    isSale(setup) || (setup.type === 'MAL' && goodsDirection(setup.type, setup.turu) === 'out');
  const mode = goodsLeave && String(setup.parameter('scf.sif.ontanimlibarkod') ?? '');
  return mode && mode !== 'B' ? mode : undefined;
};

/** Returns the kinds (`turu`) of all invoices that are owed to the company ("borc") or by it ("alacak"). */
export const invoiceKindsOfGroup = (group: 'borc' | 'alacak') => subKindCodes('FAT', { group });
