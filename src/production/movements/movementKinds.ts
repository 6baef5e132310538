import type { Key } from '@/core/keys';
import type { Decimal, YesNo } from '@/core/records/values';
import type { IconName } from '@/utils/images/icons';

/** Kind of a work order's line: the product that is made. */
export const PRODUCT = '1';
/** Kind of a work order's line: a material that is used. */
export const MATERIAL = '2';

/** The fields of a movement that name the product which was used, lost or came out as a by-product. */
type ProductField = `_key_scf_stokkart_${'sarf' | 'fire' | 'yan'}`;

/** What an operator can record: a product made, a material used, waste or a by-product. */
export interface MovementKind {
  /** Kind of the work order's line for which it is recorded, such as `PRODUCT`. */
  lineKind: string;
  /** The server's number for this kind of movement. It isn't that of the line's kind. */
  turu: number;
  title: string;
  shortTitle: string;
  icon: IconName;
  /** The movement's field that names the product. Missing where that is always the work order's own product. */
  productField?: ProductField;
}

const createKind = (
  lineKind: string,
  turu: number,
  title: string,
  shortTitle: string,
  icon: IconName,
  productField?: ProductField,
): MovementKind => ({ lineKind, turu, title, shortTitle, icon, productField });

/** What the form of a new movement knows of a line of the work order. The work order's form hands it over. */
export interface Material {
  stokKey: Key;
  kalemturu: string;
  stokkartkodu?: string;
  aciklama?: string;
  /** Planned quantity, in the unit of `birim`. */
  planlananMiktar: Decimal;
  /** Quantity that was recorded so far. */
  gerceklesenMiktar?: Decimal | null;
  /** "E" for a container that the scale weighs along with the goods. */
  dara?: YesNo;
  /** Weight of one unit. */
  netagirlik: unknown;
  /** Name of the unit. */
  birim?: string;
}

/** All kinds, in the order of their buttons. */
export const movementKinds: readonly MovementKind[] = [
  createKind('1', 1, 'Mamül Üretimi', 'Mamül', 'cube'),
  createKind('3', 2, 'Fire Çıkışı', 'Fire', 'trash', '_key_scf_stokkart_fire'),
  createKind('4', 3, 'Yan Ürün Çıkışı', 'Yan Ürün', 'open', '_key_scf_stokkart_yan'),
  createKind('2', 4, 'Sarf Girişi', 'Sarf', 'download', '_key_scf_stokkart_sarf'),
];

/** Fields of a movement that name what was used, lost or came out as a by-product. */
export const PRODUCT_FIELDS = movementKinds.flatMap(({ productField }) => productField ?? []);
