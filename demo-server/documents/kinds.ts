import {
  type DocumentKind,
  documentKinds,
  findSubKind,
  goodsDirection,
  movesStock,
  type SifType,
} from '../../src/core/documentKinds.ts';

/** A kind as the server stores and books it. */
export interface Kind extends DocumentKind {
  /** Columns of the card and of the unit in a line. */
  card: '_key_kalemturu' | '_key_scf_stokkart';
  unit: '_key_scf_kalem_birimleri' | '_key_scf_stokkart_birimleri';
  /** Columns of branch and warehouse. */
  branch: '_key_sis_sube_source' | '_key_sis_sube';
  warehouse: '_key_sis_depo_source' | '_key_sis_depo';
  /** The number that no second document may carry. */
  number: 'fisno' | 'belgeno2';
}

export const kinds = Object.fromEntries(
  Object.values(documentKinds).map(kind => {
    const plain = kind.type === 'MAL' || kind.type === 'TLP';
    return [
      kind.type,
      {
        ...kind,
        card: plain ? '_key_scf_stokkart' : '_key_kalemturu',
        unit: plain ? '_key_scf_stokkart_birimleri' : '_key_scf_kalem_birimleri',
        branch: plain ? '_key_sis_sube' : '_key_sis_sube_source',
        warehouse: plain ? '_key_sis_depo' : '_key_sis_depo_source',
        number: kind.type === 'FAT' || kind.type === 'IRS' ? 'belgeno2' : 'fisno',
      } satisfies Kind,
    ];
  }),
) as unknown as Record<SifType, Kind>;

export const sub = (kind: Kind, turu: unknown) => findSubKind(kind.type, turu);

export const isPurchase = (kind: Kind, turu: unknown): boolean =>
  kind.type === 'MAL' ? movement(kind, turu) > 0 : (sub(kind, turu)?.side ?? 'A') === 'A';

/** What a document does to its warehouse: 1 brings goods in, -1 takes them out. */
export function movement(kind: Kind, turu: unknown): 1 | -1 | 0 {
  const direction = movesStock(kind.type) && goodsDirection(kind.type, turu);
  if (!direction) return 0;
  return direction === 'in' ? 1 : -1;
}
