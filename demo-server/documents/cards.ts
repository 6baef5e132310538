/** Products and services ("cards"), their units and barcodes, and linked records as replies have them. */
import { type Db, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import type { StoredKind } from './kinds.ts';

/** Returns whether a card is a service and no product: only services have a service code. */
export const isService = (card: Row): boolean => !!card.hizmetkartkodu;

export const cardCodeOf = (card: Row): string => card.stokkartkodu ?? card.hizmetkartkodu ?? '';

const unitsOf = (card: Row | undefined): Row[] => card?.m_birimler ?? [];
/** Returns the unit of a card that has this key, else its first one. Undefined without a card. */
export const unitOf = (card: Row | undefined, key?: unknown): Row | undefined =>
  unitsOf(card).find(unit => unit._key === keyOf(key)) ?? unitsOf(card)[0];

/**
 * Returns the unit of a card that a client names, the first one if it names none. Throws a `refusal` if the card has no
 * such unit.
 */
export function requireUnit(card: Row, key: unknown): Row | undefined {
  const unit = unitOf(card, key);
  if (keyOf(key) && unit?._key !== keyOf(key)) throw refusal(`${card.aciklama} için böyle bir birim yok.`);
  return unit;
}

export const unitName = (db: Db, unit: Row | undefined): string =>
  db.find(unit?._key_sis_stok_birim_listesi)?.birimadi ?? unit?.birimadi ?? '';

/** Returns key and name of each unit of a card, followed by the key of the chosen one. */
export const unitList = (db: Db, card: Row | undefined, chosen: unknown): unknown[] => [
  ...unitsOf(card).map(unit => [unit._key, unitName(db, unit)]),
  keyOf(chosen),
];

/** Returns a linked record without its lines, as replies have it. 0 if there is none. */
export function linkedRecord(db: Db, key: unknown): Row | 0 {
  const row = db.find(key);
  if (!row) return 0;
  return Object.fromEntries(Object.entries(row).filter(([name]) => !name.startsWith('m_')));
}

const nameFields = ['kodu', 'kod', 'aciklama', 'adi', 'subeadi', 'depoadi', '_key_sis_sube'];
/** Returns only key and names of a linked record, because a reply may have five hundred lines. 0 if there is none. */
export function shortLinkedRecord(db: Db, key: unknown): Row | 0 {
  const row = db.find(key);
  if (!row) return 0;
  return {
    _key: row._key,
    ...Object.fromEntries(nameFields.filter(name => name in row).map(name => [name, row[name]])),
  };
}

/** Returns the product or service of a line, as replies have it. 0 if there is none. */
export function linkedCard(db: Db, key: unknown): Row | 0 {
  const card = db.find(key);
  if (!card) return 0;
  return {
    _key: card._key,
    ...(isService(card) ? { hizmetkartkodu: card.hizmetkartkodu } : { stokkartkodu: card.stokkartkodu }),
    aciklama: card.aciklama,
    takip: card.takip ?? '-',
    durum: card.durum,
    ozelliksayisi: card.m_varyantlar?.length ?? 0,
    kdvtevkifatkodu: card.kdvtevkifatkodu ?? '',
  };
}

/**
 * Returns the line of another document from which a line was made, with the key and day of that document. 0 if there is
 * none.
 */
export function linkedLine(db: Db, key: unknown, kind: StoredKind): Row | 0 {
  const line = db.find(key);
  if (!line) return 0;
  const owner = `_key_${kind.table}`;
  const date = db.find(line[owner])?.tarih ?? '';
  return {
    _key: line._key,
    [owner]: line[owner],
    tarih: date,
    ...(kind.type === 'SIP' && { siptarih: date }),
  };
}

export interface FoundCode {
  card: Row;
  unit: Row;
  /** Quantity that the code itself contains, such as a weight. */
  quantity?: string;
}

/** Returns the variant with this barcode and its product. Undefined if there is none. */
export function findVariantByCode(db: Db, code: string): { card: Row; variant: Row } | undefined {
  for (const card of db.table('scf_stokkart'))
    for (const variant of card.m_varyantlar ?? []) if (variant.barkod === code) return { card, variant };
  return undefined;
}

/**
 * Returns the product and unit that a barcode or product code stands for. Undefined if there is none. A barcode of kind
 * "M" has a quantity behind its first seven digits.
 */
export function findCode(db: Db, code: string): FoundCode | undefined {
  for (const card of db.table('scf_stokkart'))
    for (const unit of unitsOf(card))
      for (const { barkod, turu, ondalik } of unit.m_barkodlar ?? []) {
        if (barkod === code) return { card, unit };
        if (turu === 'M' && code.length === 13 && code.startsWith(String(barkod).slice(0, 7))) {
          const digits = code.slice(7, 12).padStart(6, '0');
          const whole = digits.length - Number(ondalik || 0);
          return { card, unit, quantity: `${digits.slice(0, whole)}.${digits.slice(whole) || 0}` };
        }
      }
  const card =
    findVariantByCode(db, code)?.card ?? db.table('scf_stokkart').find(row => row.stokkartkodu === code);
  return card && { card, unit: unitsOf(card)[0]! };
}
