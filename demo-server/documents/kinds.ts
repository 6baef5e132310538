/** Which columns the kinds of documents have, and whether they bring goods in or take them out. */
import {
  type DocumentKind,
  documentKinds,
  findSubKind,
  goodsDirection,
  movesStock,
  type SifType,
} from '../../src/core/documentKinds.ts';

/** A kind of document with the names of the columns that differ between kinds. */
export interface StoredKind extends DocumentKind {
  /** Column of the product or service in a line. */
  cardField: '_key_kalemturu' | '_key_scf_stokkart';
  /** Column of the unit in a line. */
  unitField: '_key_scf_kalem_birimleri' | '_key_scf_stokkart_birimleri';
  branchField: '_key_sis_sube_source' | '_key_sis_sube';
  warehouseField: '_key_sis_depo_source' | '_key_sis_depo';
  /** The number that must be unique. */
  numberField: 'fisno' | 'belgeno2';
}

export const kinds = Object.fromEntries(
  Object.values(documentKinds).map(kind => {
    const plain = kind.type === 'MAL' || kind.type === 'TLP';
    return [
      kind.type,
      {
        ...kind,
        cardField: plain ? '_key_scf_stokkart' : '_key_kalemturu',
        unitField: plain ? '_key_scf_stokkart_birimleri' : '_key_scf_kalem_birimleri',
        branchField: plain ? '_key_sis_sube' : '_key_sis_sube_source',
        warehouseField: plain ? '_key_sis_depo' : '_key_sis_depo_source',
        numberField: kind.type === 'FAT' || kind.type === 'IRS' ? 'belgeno2' : 'fisno',
      } satisfies StoredKind,
    ];
  }),
) as unknown as Record<SifType, StoredKind>;

/** Returns a sub-kind such as "Toptan Satış" by its code. Undefined if the kind has no such one. */
export const subKindOf = (kind: StoredKind, turu: unknown) => findSubKind(kind.type, turu);

/** Returns whether goods or services come in. True for kinds without sides. */
export const isPurchase = (kind: StoredKind, turu: unknown): boolean =>
  kind.type === 'MAL' ? stockDirection(kind, turu) > 0 : (subKindOf(kind, turu)?.side ?? 'A') === 'A';

/** Returns 1 if a document brings goods into its warehouse, -1 if it takes them out, 0 if it moves none. */
export function stockDirection(kind: StoredKind, turu: unknown): 1 | -1 | 0 {
  const direction = movesStock(kind.type) && goodsDirection(kind.type, turu);
  if (!direction) return 0;
  return direction === 'in' ? 1 : -1;
}
