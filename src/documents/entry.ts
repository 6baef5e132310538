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

export type Mode = 'New' | 'Modify' | 'View';

/** What an opener hands to the document screen. */
export interface EntryProps {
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
export interface Company {
  may(right: string): boolean;
  par(key: string): string | undefined;
}

/** One opened document: its kind, how it was opened, and who opened it. */
export interface Entry extends Company {
  type: SifType;
  turu: string;
  kind: DocumentKind;
  sub?: DocumentSubKind;
  mode: Mode;
  copy: boolean;
  /** An invoice that is paid into a cash box at once. */
  cash: boolean;
  /** A shipped order, opened to correct unit prices and nothing else. */
  pricesOnly: boolean;
  linesLocked: boolean;
  /** Where it isn't the session's. */
  period?: number;
  row: Row;
  parameters: Row;
}

const isTrue = (flag: unknown) => flag === true || flag === 1 || flag === '1' || flag === 'true';
const MODES: Mode[] = ['New', 'Modify', 'View'];

export function readEntry(props: EntryProps, company: Company): Entry {
  const parameters = props.parameters ?? {};
  const type = (parameters.sifType ?? 'FAT') as SifType;
  const turu = String(parameters.sifTur ?? '');
  const opened = MODES.find(mode => mode === props.mod) ?? 'View';
  const kind = documentKinds[type];
  const sub = findSubKind(type, turu);
  const pricesOnly =
    opened === 'View' &&
    type === 'SIP' &&
    isYes(company.par('scf.siparis.sevkedilmissiparis.birimfiyatdegistirme')) &&
    company.may('scf.scf2200.03') &&
    mayChangePrices({ kind, sub, may: company.may }) &&
    isYes(parameters.birimFiyatGosterProps, true);
  return {
    ...company,
    type,
    turu,
    kind,
    sub,
    mode: pricesOnly ? 'Modify' : opened,
    copy: !!props.isDataCopy,
    cash: isTrue(parameters.isKasaFisi),
    pricesOnly,
    linesLocked: props.isAuthListTabChange === false,
    period: props.donem_kodu,
    row: props.data ?? {},
    parameters,
  };
}

/** A document that isn't stored yet: whatever happens to it has to be kept on the device. */
export const isUnsaved = ({ mode, copy }: Entry): boolean => mode === 'New' || copy;

/** What a warehouse has when its books begin. */
export const isOpening = ({ type, turu }: Entry): boolean => type === 'MAL' && turu === '5';

export const isOff = (of: Company, parameter: string): boolean => !isYes(of.par(parameter), true);

export const hasRef = (value: unknown): boolean => hasKey(keyOf(value));
export const sameRef = (a: unknown, b: unknown): boolean => sameKey(keyOf(a), keyOf(b));
export const refText = (value: unknown): string => keyText(keyOf(value));

/** Material slips and requests know only stock and one warehouse, so these fields have shorter names there. */
export const isPlain = ({ type }: Pick<Entry, 'type'>): boolean => type === 'MAL' || type === 'TLP';
export const cardField = (of: Pick<Entry, 'type'>) => (isPlain(of) ? '_key_scf_stokkart' : '_key_kalemturu');
export const unitField = (of: Pick<Entry, 'type'>) =>
  isPlain(of) ? '_key_scf_stokkart_birimleri' : '_key_scf_kalem_birimleri';
/** Where a line that comes back names the one that was sold. */
export const returnLink = (of: Entry) =>
  // No line of another document has such a field.
  `_key_${of.kind.table}_kalemi_iade` as '_key_scf_fatura_kalemi_iade' | '_key_scf_irsaliye_kalemi_iade';
/** A filter of the lists that a document opens. */
export const filter = (
  field: string,
  operator: ListFilterEntry['operator'],
  value: unknown,
): ListFilterEntry => ({
  field,
  operator,
  value,
});

export const depotField = (of: Pick<Entry, 'type'>) =>
  isPlain(of) ? '_key_sis_depo' : '_key_sis_depo_source';
/** Returns the key of the warehouse of a line; that of its document if it names none. */
export function warehouseOf(of: Pick<Entry, 'type'>, document?: Row, line?: Row): Key {
  const field = depotField(of);
  return keyOf(hasRef(line?.[field]) ? line![field] : document?.[field]);
}
/** Returns the key of the warehouse that the goods of a line or document leave. Undefined if they come in. */
export const sourceWarehouse = (of: Pick<Entry, 'type' | 'turu'>, document?: Row, line?: Row): unknown =>
  goodsDirection(of.type, of.turu) === 'out' ? warehouseOf(of, document, line) : undefined;
export const branchField = (of: Pick<Entry, 'type'>) =>
  isPlain(of) ? '_key_sis_sube' : '_key_sis_sube_source';

/** Quantities per unit, in the order in which the units first occur. */
export function unitTotals(lines: Row[], inMainUnit: boolean): { birim: string; miktar: string }[] {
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

export const maySeeAmounts = (of: Entry): boolean =>
  !of.kind.viewAmountsRight || of.may(of.kind.viewAmountsRight);

/** Whether footer items can be added, and the rates and taxes of a line changed. */
export function mayChangeFooters({ kind, sub, may }: Entry): boolean {
  if (!kind.changePricesRights) return true;
  const [debit, credit] = kind.changePricesRights;
  if (debit === credit) return may(debit);
  return sub?.group ? may(sub.group === 'borc' ? debit : credit) : true;
}

/** It changes what everything costs, in the header as in a line. */
export const mayChangeRate = (of: Entry): boolean => mayChangeFooters(of) && of.may('gen.sis.sis1250.06');

/** Unit prices and amounts go by the side of the document, not by its group: the two differ for returns. */
export const mayChangePrices = ({ kind, sub, may }: Pick<Entry, 'kind' | 'sub' | 'may'>): boolean =>
  !kind.changePricesRights || may(kind.changePricesRights[sub?.side === 'S' ? 0 : 1]);

export const mayChangeDiscounts = ({ kind, may }: Entry): boolean =>
  !kind.changeDiscountsRight || may(kind.changeDiscountsRight);

export function isFull(of: Entry, lines: Row[]): boolean {
  const limit = Number((of.kind.maxLinesParameter && of.par(of.kind.maxLinesParameter)) || 0);
  return limit > 0 && lines.length >= limit;
}

export function promotionsApply(of: Entry): boolean {
  const { type, turu } = of;
  if (type === 'FAT' || type === 'IRS') return isUnsaved(of) && ['1', '2', '3'].includes(turu);
  return (type === 'SIP' || type === 'TEK') && ['1', '2'].includes(turu);
}

/** The withholding page and its questions are wanted. */
export function withholds(of: Entry): boolean {
  const parameter =
    of.type === 'SIP' || of.type === 'TEK'
      ? 'scf.sif.stopaj.siparis'
      : of.type !== 'FAT' && of.type !== 'IRS'
        ? undefined
        : of.sub?.side === 'S'
          ? 'scf.sif.stopaj.satis'
          : 'scf.sif.stopaj.alim';
  return !parameter || !isOff(of, parameter);
}

type Codes = Record<string, { key: unknown; kodu: string; aciklama: string }[]>;
/** The first code of the record's group is the default one. */
export function defaultAuthority({ type }: Entry, codes: Codes, cashSlip = false): Row | undefined {
  const groups = cashSlip ? ['14'] : type === 'MAL' ? ['8'] : type === 'TLP' ? ['10', '6'] : ['6'];
  const first = groups.map(group => codes[group]?.[0]).find(Boolean);
  return first && { _key: first.key, aciklama: first.aciklama, kod: first.kodu };
}

/** Returns whether the document gives something to a customer. What goes back to a supplier is no sale. */
export const isSale = ({ sub }: Pick<Entry, 'sub'>): boolean => sub?.side === 'S' && sub.group === 'borc';

/**
 * Returns what the company scans most when goods go out (a kind of code, or the key of its own definition): the barcode bar starts
 * with that. Undefined on documents that bring goods in or back.
 */
export const usualCode = (of: Entry): string | undefined => {
  const isGiven = isSale(of) || (of.type === 'MAL' && goodsDirection(of.type, of.turu) === 'out');
  const usual = isGiven && String(of.par('scf.sif.ontanimlibarkod') ?? '');
  return usual && usual !== 'B' ? usual : undefined;
};

export const invoicesOfGroup = (group: 'borc' | 'alacak') => subKindCodes('FAT', { group });
