import { today } from '@/core/days';
import { methods } from '@/core/methods';
import type { BarcodeResult, ProductRow } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { failureReason, listArguments, SHORT_TIMEOUT_MS, webservice } from '@/core/webservice';
import { type Campaign, type Item, itemOfBarcode, itemOfRow } from './prices';

export type CodeKind = 'barkod' | 'stokkodu';

export interface Found {
  item: Item;
  campaign?: Campaign;
  /** The campaign is still asked for, or couldn't be read: the price may be lower than shown. */
  unsure?: 'asked' | 'unread';
}

const active = { field: 'durum', operator: '=' as const, value: 'A' };

/** The item behind a code with its prices, or why there is none. */
export async function itemOf(kind: CodeKind, code: string): Promise<Item | string> {
  const outcome =
    kind === 'barkod'
      ? await webservice.call<BarcodeResult[]>(methods.barkodOku, {
          barkodtipi: 'BARKOD',
          barkodlist: [code],
        })
      : await webservice.call<ProductRow[]>(
          'scf_stokkart_listele',
          listArguments({
            filters: [active, { field: 'stokkartkodu', operator: '=', value: code }],
          }),
        );
  // Nobody has looked: a customer would hear that there is no such thing.
  if (outcome.state === 'unknown') return failureReason(outcome);
  const { reply } = outcome;
  const [row] = outcome.state === 'done' && Array.isArray(reply.result) ? reply.result : [];
  if (row) return 'stokkartkodu' in row ? itemOfRow(row) : itemOfBarcode(row);
  const said = kind === 'barkod' && reply.msg;
  return said || `${code} ${translate._('nolu ürün bulunamadı veya bir hata oluştu')}`;
}

/** The item with what it costs less in a branch these days. */
export async function withCampaign(item: Item, branch: unknown): Promise<Found> {
  const day = today();
  const query = {
    filters: [
      { field: '_key_scf_kampanya', operator: '!=', value: '0' },
      { field: '_key_sis_sube', operator: '=', value: String(branch) },
      { field: '_key_scf_carikart', operator: '=', value: '0' },
      { field: 'turu', operator: 'IN', value: 'MS, MF, MA' },
      { field: '_key_scf_kart', operator: '=', value: item.key },
      { field: 'bastarih', operator: '<=', value: day },
      { field: 'bittarih', operator: '>=', value: day },
    ],
    sorts: [
      { field: 'oncelik', sorttype: 'ASC' },
      { field: 'bastarih', sorttype: 'DESC' },
    ],
    params: '',
    // The first one is in force.
    limit: 1,
    offset: 0,
  };
  const cards = await webservice.call<Campaign[]>('scf_fiyatkart_listele', query, { ms: SHORT_TIMEOUT_MS });
  if (cards.state !== 'done') return { item, unsure: 'unread' };
  return { item, campaign: cards.reply.result?.[0] };
}

export async function picturesOf(item: Item): Promise<string[]> {
  const outcome = await webservice.call<{ aws_url_full: string }[]>(
    methods.fotografListele,
    { _key_kayit: item.key as bigint },
    { silent: true },
  );
  return outcome.state === 'done' ? (outcome.reply.result ?? []).map(row => row.aws_url_full) : [];
}
