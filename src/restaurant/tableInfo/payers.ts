import { findRowByKey, type Key, keyText } from '@/core/keys';
import { toBigOrZero } from '@/core/numbers';
import type { AccountRow } from '@/core/records/accounts';
import type { GuestCardRow } from '@/core/records/hotel';
import type { RestaurantOrderRow, UnpaidAccountRow } from '@/core/records/restaurant';
import type { Decimal } from '@/core/records/values';
import { resultOf, rowsOf, withRetries } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { ALL_ROWS } from '@/restaurant/shared/restaurantData';
import type { RestaurantParameters } from '@/restaurant/shared/restaurantParameters';
import type { Row, TableInfo } from '@/restaurant/shared/types';

/** What a table can be charged to: an account, a hotel guest's card, or an account that nobody pays for. */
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

/**
 * Returns what a table is charged to. If it is charged to nothing: the hotel guest's card if `cardFirst`, or else the
 * account.
 */
export const payerKindOf = (info: TableInfo, cardFirst: boolean): PayerKind =>
  PAYER_KINDS.find(kind => keyText(info[kind.field])) ?? PAYER_KINDS[cardFirst ? 1 : 0]!;

/** The row of an account, a hotel guest's card, or an account that nobody pays for. */
type PayerRow = Partial<AccountRow & GuestCardRow & UnpaidAccountRow> & {
  /** What has been charged to a guest's card. */
  harcamatutari?: Decimal;
  /** Up to which amount a guest's card can be charged. */
  kredilimiti?: Decimal;
};

/**
 * Returns the name of a hotel guest or an account; of an account the field that the company has chosen for that, or
 * else its usual name. "" without a record.
 */
export const payerName = (
  kind: PayerKind,
  row: PayerRow | undefined,
  parameters: RestaurantParameters,
): string => {
  if (!row) return '';
  if (kind.field === '_key_ote_poskarti') return row.misafiradisoyadi ?? '';
  const isAccount = kind.field === '_key_scf_carikart';
  return (
    (row as Row)[isAccount ? parameters.accountNameField : parameters.unpayableNameField] ||
    (isAccount ? row.unvan : row.adisoyadi) ||
    ''
  );
};

/** Balance, limit, and what is left of the limit. */
interface Credit {
  balance: string;
  limit: string;
  left: string;
}
const NO_CREDIT: Credit = { balance: '0', limit: '0', left: '0' };

/**
 * Returns the balance, the limit and what is left of the limit for an account or hotel guest's card: "250.5". What is
 * left can be below 0. All are "0" without a record, and for accounts that nobody pays for.
 */
export function creditOf(field: PayerKind['field'], row: PayerRow | undefined): Credit {
  if (!row || field === '_key_rst_odenmez') return NO_CREDIT;
  const isCard = field === '_key_ote_poskarti';
  const balance = toBigOrZero(isCard ? row.harcamatutari : row.bakiye);
  const limit = toBigOrZero(isCard ? row.kredilimiti : row.risklimiti);
  const left = isCard || row.ba === '(B)' ? limit.minus(balance) : limit.plus(balance);
  return { balance: balance.toFixed(), limit: limit.toFixed(), left: left.toFixed() };
}

/**
 * Fetches the record of an account or card, trying again on a bad connection. Null if there is none or the user may not
 * see it; undefined without an answer. `field`: says which kind it is.
 */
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

/**
 * Fetches how many orders of an account or card are no longer open ("12", at most "500"), and the day of the last one:
 * "2026-12-31". Both are "" if there are none, or if the server doesn't answer or refuses. `field`: says which kind it
 * is.
 */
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
