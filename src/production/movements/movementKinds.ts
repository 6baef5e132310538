import type { Key } from '@/core/keys';
import type { Decimal, YesNo } from '@/core/records/values';

/** Kinds of an order's lines. */
export const PRODUCT = '1';
export const MATERIAL = '2';

/** The fields of a movement that name the product which was used, lost or came out as a by-product. */
type ProductField = `_key_scf_stokkart_${'sarf' | 'fire' | 'yan'}`;

export interface MovementKind {
  /** Kind of the line that it counts on. */
  lineKind: string;
  turu: number;
  title: string;
  shortTitle: string;
  icon: string;
  /** Names its material. What is produced has none. */
  productField?: ProductField;
}

const createKind = (
  lineKind: string,
  turu: number,
  title: string,
  shortTitle: string,
  icon: string,
  productField?: ProductField,
): MovementKind => ({ lineKind, turu, title, shortTitle, icon, productField });

/** A line of the work order, as the movement entry wants to know it. */
export interface Material {
  stokKey: Key;
  kalemturu: string;
  stokkartkodu?: string;
  aciklama?: string;
  planlananMiktar: Decimal;
  gerceklesenMiktar?: Decimal | null;
  /** "E": a container that the scale weighs as well. */
  dara?: YesNo;
  netagirlik: unknown;
  birim?: string;
}

/** What an operator records, in the order of the buttons. */
export const movementKinds: readonly MovementKind[] = [
  createKind('1', 1, 'Mamül Üretimi', 'Mamül', 'cube-outline'),
  createKind('3', 2, 'Fire Çıkışı', 'Fire', 'trash-bin-outline', '_key_scf_stokkart_fire'),
  createKind('4', 3, 'Yan Ürün Çıkışı', 'Yan Ürün', 'open-outline', '_key_scf_stokkart_yan'),
  createKind('2', 4, 'Sarf Girişi', 'Sarf', 'download-outline', '_key_scf_stokkart_sarf'),
];

export const PRODUCT_FIELDS = movementKinds.flatMap(({ productField }) => productField ?? []);
