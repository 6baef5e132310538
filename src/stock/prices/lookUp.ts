import { ScfWebServiceBody, SisWebServiceBody, WebServiceBody } from '@/core/bodies';
import { today } from '@/core/days';
import { translate } from '@/core/translate';
import { webservice } from '@/core/webservice';
import { type Campaign, type Item, itemOfBarcode, itemOfRow } from './prices';

export type CodeKind = 'barkod' | 'stokkodu';

export interface Found {
  item: Item;
  campaign?: Campaign;
  /** The campaign wasn't read: the price may be lower than shown. */
  unsure?: boolean;
}

const active = { field: 'durum', operator: '=' as const, value: 'A' };

async function itemOf(kind: CodeKind, code: string): Promise<Item | string> {
  const outcome =
    kind === 'barkod'
      ? await webservice.call<any[]>(ScfWebServiceBody.getScfBarkodOkut('BARKOD', [code]), 'scf')
      : await webservice.call<any[]>(
          WebServiceBody.getDataList('scf_stokkart_listele', {
            filters: [active, { field: 'stokkartkodu', operator: '=', value: code }],
          }),
          'scf',
        );
  const reply = outcome.state === 'unknown' ? undefined : outcome.reply;
  const [row] = outcome.state === 'done' && Array.isArray(reply?.result) ? reply.result : [];
  if (row) return kind === 'barkod' ? itemOfBarcode(row) : itemOfRow(row);
  const said = kind === 'barkod' && reply?.msg;
  return said || `${code} ${translate._('nolu ürün bulunamadı veya bir hata oluştu')}`;
}

/** The item behind a code with its price in a branch, or why there is none. */
export async function lookUp(kind: CodeKind, code: string, branch: unknown): Promise<Found | string> {
  const item = await itemOf(kind, code);
  if (typeof item === 'string') return item;
  const cards = await webservice.call<Campaign[]>(
    ScfWebServiceBody.getScfFiyatKartListele(String(branch), item.key as bigint, today()),
    'scf',
  );
  if (cards.state !== 'done') return { item, unsure: true };
  return { item, campaign: cards.reply.result?.[0] };
}

export async function picturesOf(item: Item): Promise<string[]> {
  const outcome = await webservice.call<{ aws_url_full: string }[]>(
    SisWebServiceBody.awsDosyaListele(item.key as bigint),
    'sis',
    { silent: true },
  );
  return outcome.state === 'done' ? (outcome.reply.result ?? []).map(row => row.aws_url_full) : [];
}
