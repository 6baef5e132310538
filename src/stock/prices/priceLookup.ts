import { today } from '@/core/days';
import { methods } from '@/core/methods';
import type { BarcodeResult, ProductRow } from '@/core/records/stock';
import { translate } from '@/core/translate';
import { failureReason, listArguments, SHORT_TIMEOUT_MS, webservice } from '@/core/webservice';
import { type CampaignPrice, type PricedProduct, productOfBarcode, productOfRow } from './prices';

export type CodeKind = 'barkod' | 'stokkodu';

/** A product with the campaign that holds for it. */
export interface PriceLookup {
  product: PricedProduct;
  campaign?: CampaignPrice;
  /**
   * 'asked': the campaign is still being looked up. 'unread': that has failed, so the price may be lower than shown.
   */
  campaignState?: 'asked' | 'unread';
}

const onlyActive = { field: 'durum', operator: '=' as const, value: 'A' };

/**
 * Fetches the product for a barcode or product code, with its prices. Returns a text to show if there is none, or the
 * server doesn't answer. An inactive product isn't found by its code.
 */
export async function fetchProductWithPrices(kind: CodeKind, code: string): Promise<PricedProduct | string> {
  const outcome =
    kind === 'barkod'
      ? await webservice.call<BarcodeResult[]>(methods.barkodOku, {
          barkodtipi: 'BARKOD',
          barkodlist: [code],
        })
      : await webservice.call<ProductRow[]>(
          'scf_stokkart_listele',
          listArguments({
            filters: [onlyActive, { field: 'stokkartkodu', operator: '=', value: code }],
          }),
        );
  // Without an answer the product may exist. The user mustn't be told that it doesn't.
  if (outcome.state === 'unknown') return failureReason(outcome);
  const { reply } = outcome;
  const [row] = outcome.state === 'done' && Array.isArray(reply.result) ? reply.result : [];
  if (row) return 'stokkartkodu' in row ? productOfRow(row) : productOfBarcode(code, row);
  const serverText = kind === 'barkod' && reply.msg;
  return serverText || `${code} ${translate._('nolu ürün bulunamadı veya bir hata oluştu')}`;
}

/**
 * Fetches the campaign that holds for a product in a branch today, for all customers. Returns the product with it;
 * without a campaign if there is none. If there is no answer, `campaignState` is 'unread', and the user has been told.
 */
export async function fetchCampaignOf(product: PricedProduct, branch: unknown): Promise<PriceLookup> {
  const day = today();
  const query = {
    filters: [
      { field: '_key_scf_kampanya', operator: '!=', value: '0' },
      { field: '_key_sis_sube', operator: '=', value: String(branch) },
      { field: '_key_scf_carikart', operator: '=', value: '0' },
      { field: 'turu', operator: 'IN', value: 'MS, MF, MA' },
      { field: '_key_scf_kart', operator: '=', value: product.key },
      { field: 'bastarih', operator: '<=', value: day },
      { field: 'bittarih', operator: '>=', value: day },
    ],
    sorts: [
      { field: 'oncelik', sorttype: 'ASC' },
      { field: 'bastarih', sorttype: 'DESC' },
    ],
    params: '',
    // Sorted like this, the first campaign is the one that holds.
    limit: 1,
    offset: 0,
  };
  const cards = await webservice.call<CampaignPrice[]>('scf_fiyatkart_listele', query, {
    ms: SHORT_TIMEOUT_MS,
  });
  if (cards.state !== 'done') return { product, campaignState: 'unread' };
  return { product, campaign: cards.reply.result?.[0] };
}

/**
 * Fetches the addresses of a product's photos. [] if it has none, or without an answer, of which the user isn't told.
 */
export async function fetchPictures(product: PricedProduct): Promise<string[]> {
  const outcome = await webservice.call<{ aws_url_full: string }[]>(
    methods.fotografListele,
    { _key_kayit: product.key as bigint },
    { silent: true },
  );
  return outcome.state === 'done' ? (outcome.reply.result ?? []).map(row => row.aws_url_full) : [];
}
