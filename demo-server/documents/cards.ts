/** Stock and service cards, currencies and references as a document needs them. */
import { type Db, type Row, refusal } from '../core.ts';
import { keyOf } from '../json.ts';
import type { StoredKind } from './kinds.ts';

/** Whether the card is a service: only those have a service code. */
export const isService = (card: Row): boolean => !!card.hizmetkartkodu;

export const cardCodeOf = (card: Row): string => card.stokkartkodu ?? card.hizmetkartkodu ?? '';

const unitsOf = (card: Row | undefined): Row[] => card?.m_birimler ?? [];
export const unitOf = (card: Row | undefined, key?: unknown): Row | undefined =>
  unitsOf(card).find(unit => unit._key === keyOf(key)) ?? unitsOf(card)[0];

/** The unit that a client names; none is the card's first one. */
export function requireUnit(card: Row, key: unknown): Row | undefined {
  const unit = unitOf(card, key);
  if (keyOf(key) && unit?._key !== keyOf(key)) throw refusal(`${card.aciklama} için böyle bir birim yok.`);
  return unit;
}

export const unitName = (db: Db, unit: Row | undefined): string =>
  db.find(unit?._key_sis_stok_birim_listesi)?.birimadi ?? unit?.birimadi ?? '';

/** [unit, name] for each unit of the card, then the key of the one the line is in. */
export const unitList = (db: Db, card: Row | undefined, chosen: unknown): unknown[] => [
  ...unitsOf(card).map(unit => [unit._key, unitName(db, unit)]),
  keyOf(chosen),
];

/** A record that another one refers to: its own columns, without its lines. */
export function linkedRecord(db: Db, key: unknown): Row | 0 {
  const row = db.find(key);
  if (!row) return 0;
  return Object.fromEntries(Object.entries(row).filter(([name]) => !name.startsWith('m_')));
}

const nameFields = ['kodu', 'kod', 'aciklama', 'adi', 'subeadi', 'depoadi', '_key_sis_sube'];
/** The same within a line, where five hundred of them add up. */
export function shortLinkedRecord(db: Db, key: unknown): Row | 0 {
  const row = db.find(key);
  if (!row) return 0;
  return {
    _key: row._key,
    ...Object.fromEntries(nameFields.filter(name => name in row).map(name => [name, row[name]])),
  };
}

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

/** The line another document's line was made from, with the document it stands in. */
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
  /** Quantity that the code itself carries. */
  quantity?: string;
}

/** The variant that has this code. */
export function findVariantByCode(db: Db, code: string): { card: Row; variant: Row } | undefined {
  for (const card of db.table('scf_stokkart'))
    for (const variant of card.m_varyantlar ?? []) if (variant.barkod === code) return { card, variant };
  return undefined;
}

/** Finds what a printed code stands for. A code of kind "M" carries its quantity behind the first seven digits. */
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
