import type { Key } from '@/core/keys';
import type { Decimal, YesNo } from '@/core/records/values';

/** Kinds of an order's lines. */
export const PRODUCT = '1';
export const MATERIAL = '2';

/** The fields of a movement that name the product which was used, lost or came out as a by-product. */
type GoodsField = `_key_scf_stokkart_${'sarf' | 'fire' | 'yan'}`;

export interface Movement {
  /** Kind of the line that it counts on. */
  line: string;
  turu: number;
  text: string;
  short: string;
  icon: string;
  /** Names its material. What is produced has none. */
  column?: GoodsField;
}

const movement = (
  line: string,
  turu: number,
  text: string,
  short: string,
  icon: string,
  column?: GoodsField,
): Movement => ({ line, turu, text, short, icon, column });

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
export const movements: readonly Movement[] = [
  movement('1', 1, 'Mamül Üretimi', 'Mamül', 'cube-outline'),
  movement('3', 2, 'Fire Çıkışı', 'Fire', 'trash-bin-outline', '_key_scf_stokkart_fire'),
  movement('4', 3, 'Yan Ürün Çıkışı', 'Yan Ürün', 'open-outline', '_key_scf_stokkart_yan'),
  movement('2', 4, 'Sarf Girişi', 'Sarf', 'download-outline', '_key_scf_stokkart_sarf'),
];

export const COLUMNS = movements.flatMap(({ column }) => column ?? []);
