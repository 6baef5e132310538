import {
  type DocumentKind,
  documentKinds,
  findSubKind,
  goodsDirection,
  movesStock,
  type SifType,
} from '../../src/core/documentKinds.ts';

/** A kind as the server stores and books it. */
export interface StoredKind extends DocumentKind {
  /** Columns of the card and of the unit in a line. */
  cardField: '_key_kalemturu' | '_key_scf_stokkart';
  unitField: '_key_scf_kalem_birimleri' | '_key_scf_stokkart_birimleri';
  /** Columns of branch and warehouse. */
  branchField: '_key_sis_sube_source' | '_key_sis_sube';
  warehouseField: '_key_sis_depo_source' | '_key_sis_depo';
  /** The number that no second document may carry. */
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

export const subKindOf = (kind: StoredKind, turu: unknown) => findSubKind(kind.type, turu);

export const isPurchase = (kind: StoredKind, turu: unknown): boolean =>
  kind.type === 'MAL' ? stockDirection(kind, turu) > 0 : (subKindOf(kind, turu)?.side ?? 'A') === 'A';

/** What a document does to its warehouse: 1 brings goods in, -1 takes them out. */
export function stockDirection(kind: StoredKind, turu: unknown): 1 | -1 | 0 {
  const direction = movesStock(kind.type) && goodsDirection(kind.type, turu);
  if (!direction) return 0;
  return direction === 'in' ? 1 : -1;
}
