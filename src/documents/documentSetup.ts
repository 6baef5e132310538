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
import type { Row } from '@/framework/session/editingSession';
import { lineUnits } from '@/framework/session/lineInfo';

export type DocumentMode = 'New' | 'Modify' | 'View';

/** What an opener hands to the document screen. */
export interface DocumentScreenProps {
  mod?: string;
  data?: Row;
  title?: string;
  isDataCopy?: boolean;
  isAuthView?: boolean;
  isAuthListTabChange?: boolean;
  /** The period it belongs to, where it isn't the session's. */
  donem_kodu?: number;
  parameters?: Row;
}

/** Rights and company parameters, so that rules can be asked without a login. */
export interface RightsAndParameters {
  hasRight(right: string): boolean;
  parameter(key: string): string | undefined;
}

/** One opened document: its kind, how it was opened, and who opened it. */
export interface DocumentSetup extends RightsAndParameters {
  type: SifType;
  turu: string;
  kind: DocumentKind;
  subKind?: DocumentSubKind;
  mode: DocumentMode;
  isCopy: boolean;
  /** An invoice that is paid into a cash box at once. */
  isCashInvoice: boolean;
  /** A shipped order, opened to correct unit prices and nothing else. */
  changesOnlyPrices: boolean;
  linesLocked: boolean;
  /** Where it isn't the session's. */
  fiscalPeriod?: number;
  openedRow: Row;
  screenParams: Row;
}

const isTrue = (flag: unknown) => flag === true || flag === 1 || flag === '1' || flag === 'true';
const MODES: DocumentMode[] = ['New', 'Modify', 'View'];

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

/** A document that isn't stored yet: whatever happens to it has to be kept on the device. */
export const isNewOrCopy = ({ mode, isCopy }: DocumentSetup): boolean => mode === 'New' || isCopy;

/** What a warehouse has when its books begin. */
export const isOpeningStockSlip = ({ type, turu }: DocumentSetup): boolean => type === 'MAL' && turu === '5';

export const isParameterOff = (permissions: RightsAndParameters, parameter: string): boolean =>
  !isYes(permissions.parameter(parameter), true);

export const hasRef = (value: unknown): boolean => hasKey(keyOf(value));
export const sameRef = (a: unknown, b: unknown): boolean => sameKey(keyOf(a), keyOf(b));
export const keyTextOf = (value: unknown): string => keyText(keyOf(value));

/** Material slips and requests know only stock and one warehouse, so these fields have shorter names there. */
export const hasOnlyProducts = ({ type }: Pick<DocumentSetup, 'type'>): boolean =>
  type === 'MAL' || type === 'TLP';
export const productOrServiceField = (setup: Pick<DocumentSetup, 'type'>) =>
  hasOnlyProducts(setup) ? '_key_scf_stokkart' : '_key_kalemturu';
export const unitField = (setup: Pick<DocumentSetup, 'type'>) =>
  hasOnlyProducts(setup) ? '_key_scf_stokkart_birimleri' : '_key_scf_kalem_birimleri';
/** Where a line that comes back names the one that was sold. */
export const returnedLineField = (setup: DocumentSetup) =>
  // No line of another document has such a field.
  `_key_${setup.kind.table}_kalemi_iade` as '_key_scf_fatura_kalemi_iade' | '_key_scf_irsaliye_kalemi_iade';
/** A filter of the lists that a document opens. */
export const listFilter = (
  field: string,
  operator: ListFilterEntry['operator'],
  value: unknown,
): ListFilterEntry => ({
  field,
  operator,
  value,
});

export const warehouseField = (setup: Pick<DocumentSetup, 'type'>) =>
  hasOnlyProducts(setup) ? '_key_sis_depo' : '_key_sis_depo_source';
/** Returns the key of the warehouse of a line; that of its document if it names none. */
export function warehouseKeyOf(setup: Pick<DocumentSetup, 'type'>, document?: Row, line?: Row): Key {
  const field = warehouseField(setup);
  return keyOf(hasRef(line?.[field]) ? line![field] : document?.[field]);
}
/** Returns the key of the warehouse that the goods of a line or document leave. Undefined if they come in. */
export const sourceWarehouseOf = (
  setup: Pick<DocumentSetup, 'type' | 'turu'>,
  document?: Row,
  line?: Row,
): unknown =>
  goodsDirection(setup.type, setup.turu) === 'out' ? warehouseKeyOf(setup, document, line) : undefined;
export const branchField = (setup: Pick<DocumentSetup, 'type'>) =>
  hasOnlyProducts(setup) ? '_key_sis_sube' : '_key_sis_sube_source';

/** Quantities per unit, in the order in which the units first occur. */
export function quantitiesByUnit(lines: Row[], inMainUnit: boolean): { birim: string; miktar: string }[] {
  const totals = new Map<string, Big>();
  for (const line of lines) {
    const { units, unitKey } = lineUnits(line);
    const unit = inMainUnit ? units[0] : units.find(([key]) => sameKey(key, unitKey));
    if (!unit) continue;
    const quantity = toBigOrZero(inMainUnit ? line.anamiktar : line.miktar);
    totals.set(unit[1], (totals.get(unit[1]) ?? new Big(0)).plus(quantity));
  }
  return [...totals].map(([birim, miktar]) => ({ birim, miktar: miktar.toFixed() }));
}

export const maySeeAmounts = (setup: DocumentSetup): boolean =>
  !setup.kind.viewAmountsRight || setup.hasRight(setup.kind.viewAmountsRight);

/** Whether footer items can be added, and the rates and taxes of a line changed. */
export function mayChangeFooters({ kind, subKind, hasRight }: DocumentSetup): boolean {
  if (!kind.changePricesRights) return true;
  const [debit, credit] = kind.changePricesRights;
  if (debit === credit) return hasRight(debit);
  return subKind?.group ? hasRight(subKind.group === 'borc' ? debit : credit) : true;
}

/** It changes what everything costs, in the header as in a line. */
export const mayChangeExchangeRate = (setup: DocumentSetup): boolean =>
  mayChangeFooters(setup) && setup.hasRight('gen.sis.sis1250.06');

/** Unit prices and amounts go by the side of the document, not by its group: the two differ for returns. */
export const mayChangePrices = ({
  kind,
  subKind,
  hasRight,
}: Pick<DocumentSetup, 'kind' | 'subKind' | 'hasRight'>): boolean =>
  !kind.changePricesRights || hasRight(kind.changePricesRights[subKind?.side === 'S' ? 0 : 1]);

export const mayChangeDiscounts = ({ kind, hasRight }: DocumentSetup): boolean =>
  !kind.changeDiscountsRight || hasRight(kind.changeDiscountsRight);

export function hasMaxLines(setup: DocumentSetup, lines: Row[]): boolean {
  const limit = Number((setup.kind.maxLinesParameter && setup.parameter(setup.kind.maxLinesParameter)) || 0);
  return limit > 0 && lines.length >= limit;
}

export function canHavePromotions(setup: DocumentSetup): boolean {
  const { type, turu } = setup;
  if (type === 'FAT' || type === 'IRS') return isNewOrCopy(setup) && ['1', '2', '3'].includes(turu);
  return (type === 'SIP' || type === 'TEK') && ['1', '2'].includes(turu);
}

/** The withholding page and its questions are wanted. */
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

type AuthorityCodes = Record<string, { key: unknown; kodu: string; aciklama: string }[]>;
/** The first code of the record's group is the default one. */
export function defaultAuthorityCode(
  { type }: DocumentSetup,
  codes: AuthorityCodes,
  cashSlip = false,
): Row | undefined {
  const groups = cashSlip ? ['14'] : type === 'MAL' ? ['8'] : type === 'TLP' ? ['10', '6'] : ['6'];
  const first = groups.map(group => codes[group]?.[0]).find(Boolean);
  return first && { _key: first.key, aciklama: first.aciklama, kod: first.kodu };
}

/** Returns whether the document gives something to a customer. What goes back to a supplier is no sale. */
export const isSale = ({ subKind }: Pick<DocumentSetup, 'subKind'>): boolean =>
  subKind?.side === 'S' && subKind.group === 'borc';

/**
 * Returns what the company scans most when goods go out (a kind of code, or the key of its own definition): the barcode bar starts
 * with that. Undefined on documents that bring goods in or back.
 */
export const defaultScanMode = (setup: DocumentSetup): string | undefined => {
  const goodsLeave =
    isSale(setup) || (setup.type === 'MAL' && goodsDirection(setup.type, setup.turu) === 'out');
  const mode = goodsLeave && String(setup.parameter('scf.sif.ontanimlibarkod') ?? '');
  return mode && mode !== 'B' ? mode : undefined;
};

export const invoiceKindsOfGroup = (group: 'borc' | 'alacak') => subKindCodes('FAT', { group });
