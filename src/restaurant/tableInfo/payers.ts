import { findRowByKey, type Key, keyText } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { RestaurantOrderRow } from '@/core/records/restaurant';
import { resultOf, rowsOf, withRetries } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { ALL_ROWS } from '@/restaurant/shared/restaurantData';
import type { RestaurantParameters } from '@/restaurant/shared/restaurantParameters';
import type { Row, TableInfo } from '@/restaurant/shared/types';

/** Whom a table can be charged to. */
export interface PayerKind {
  field: '_key_scf_carikart' | '_key_ote_poskarti' | '_key_rst_odenmez';
  title: string;
  right: string;
  method: string;
  targetscreenid: string;
  targetresultkey: string;
}

export const PAYER_KINDS: PayerKind[] = [
  {
    field: '_key_scf_carikart',
    title: 'Cari Kart',
    right: 'scf.scf1100.00',
    method: 'scf_carikart_listele',
    targetscreenid: 'scf1100',
    targetresultkey: 'carikartkodu',
  },
  {
    field: '_key_ote_poskarti',
    title: 'Pos Kartı',
    right: 'ote.ote1060.00',
    method: 'ote_poskarti_listele',
    targetscreenid: 'ote1060',
    targetresultkey: 'kartno',
  },
  {
    field: '_key_rst_odenmez',
    title: 'ÖDENMEZ',
    right: 'rst.rst1700.00',
    method: 'rst_odenmez_listele',
    targetscreenid: 'rst1700',
    targetresultkey: 'kodu',
  },
];

export const payerKindOf = (info: TableInfo, cardFirst: boolean): PayerKind =>
  PAYER_KINDS.find(kind => keyText(info[kind.field])) ?? PAYER_KINDS[cardFirst ? 1 : 0]!;

export const payerName = (
  kind: PayerKind,
  row: Row | undefined,
  parameters: RestaurantParameters,
): string => {
  if (!row) return '';
  if (kind.field === '_key_ote_poskarti') return row.misafiradisoyadi ?? '';
  const isAccount = kind.field === '_key_scf_carikart';
  return (
    row[isAccount ? parameters.accountNameField : parameters.unpayableNameField] ||
    (isAccount ? row.unvan : row.adisoyadi) ||
    ''
  );
};

interface Credit {
  balance: string;
  limit: string;
  left: string;
}
const NO_CREDIT: Credit = { balance: '0', limit: '0', left: '0' };

/** How much more may be charged: what somebody owes takes from the limit, what he has paid before adds to it. */
export function creditOf(field: PayerKind['field'], row: Row | undefined): Credit {
  if (!row || field === '_key_rst_odenmez') return NO_CREDIT;
  const isCard = field === '_key_ote_poskarti';
  const balance = toBigOrZero(isCard ? row.harcamatutari : row.bakiye);
  const limit = toBigOrZero(isCard ? row.kredilimiti : row.risklimiti);
  const left = isCard || row.ba === '(B)' ? limit.minus(balance) : limit.plus(balance);
  return { balance: balance.toFixed(), limit: limit.toFixed(), left: left.toFixed() };
}

/** Null: there is none, or this user may not see it. Undefined: nobody has answered. */
export async function fetchPayer(
  app: AppServices,
  field: PayerKind['field'],
  key: Key,
): Promise<Row | null | undefined> {
  const { method } = PAYER_KINDS.find(kind => kind.field === field)!;
  const query = { ...ALL_ROWS, params: { __where: [['_key', '=', key]] }, limit: 10 };
  const outcome = await withRetries(app.callServer)<Row[]>(method, query);
  const isHeard = outcome.state === 'done' || (outcome.state === 'refused' && !outcome.isLoginLost);
  return isHeard ? (findRowByKey(resultOf(outcome), key) ?? null) : undefined;
}

/** When the guests of an account were here last, and how often. */
export async function fetchVisits(
  app: AppServices,
  field: PayerKind['field'],
  value: Key,
): Promise<{ last: string; count: string }> {
  const query = {
    ...ALL_ROWS,
    filters: [
      { field, operator: '=', value },
      { field: 'durum', operator: '!', value: 'A' },
    ],
    sorts: [{ field: 'tarih', sorttype: 'DESC' }],
  };
  const outcome = await app.callServer('rst_siparis_listele', query);
  const rows = rowsOf<RestaurantOrderRow>(outcome) ?? [];
  return rows.length
    ? { last: String(rows[0]!.sonsiparistarihi ?? ''), count: String(rows.length) }
    : { last: '', count: '' };
}
