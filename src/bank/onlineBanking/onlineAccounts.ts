import type { Key } from '@/core/keys';
import { Big, formatNumber, toBigOrZero, truncateDecimals } from '@/core/numbers';
import { normalizeForSearch } from '@/core/text';

/** An account as its bank last told the server. */
export interface OnlineAccount {
  _key: Key;
  bankahesapno: string;
  bankasubeismi: string;
  /** "B": blocked at the bank. */
  durum?: string;
  dovizadi: string;
  bakiye?: number | string;
  hesapturu?: string | number;
}
export interface OnlineBank {
  _key: Key;
  aciklama: string;
  ebanka_adi?: string;
  /** The bank's balances by currency. */
  bakiyeler?: Record<string, number | string>;
  hesaplar?: OnlineAccount[];
}

/** For whoever may see no balances. */
export const withoutBalances = ({ bakiyeler, hesaplar, ...bank }: OnlineBank): OnlineBank => ({
  ...bank,
  hesaplar: hesaplar?.map(({ bakiye, ...account }) => account),
});

/** With points between groups and a comma before the kuruş, in every language of the app. */
const NUMBER_FORMAT = { groupSeparator: '.', decimalMark: ',' } as const;

/** "1.234.567,89 TL | 50,00 USD": cut, not rounded, so that no kuruş is shown that isn't there. */
export const formatBalances = (balances: Record<string, unknown> = {}): string =>
  Object.entries(balances)
    .map(([currency, value]) => {
      const decimals = Math.min(String(value).split('.')[1]?.length ?? 2, 2);
      return `${formatNumber(truncateDecimals(toBigOrZero(value), decimals), decimals, NUMBER_FORMAT)} ${currency}`;
    })
    .join(' | ');

export const formatTotal = (sum: Big): string => formatNumber(sum, undefined, NUMBER_FORMAT);

/** What all accounts hold together, by currency. */
export function totalsByCurrency(banks: readonly OnlineBank[]): Map<string, Big> {
  const totals = new Map<string, Big>();
  for (const { dovizadi, bakiye } of banks.flatMap(bank => bank.hesaplar ?? []))
    if (bakiye !== undefined)
      totals.set(dovizadi, (totals.get(dovizadi) ?? new Big(0)).plus(toBigOrZero(bakiye)));
  return totals;
}

export const accountTitle = ({ bankahesapno, bankasubeismi, durum }: OnlineAccount): string =>
  `${bankahesapno} / ${bankasubeismi}${durum === 'B' ? ' [B]' : ''}`;
export const formatBalance = ({ dovizadi, bakiye }: OnlineAccount): string =>
  formatBalances({ [dovizadi]: bakiye });

/** Banks that say the text themselves come whole, others with the accounts that say it. */
export function findBanks(banks: readonly OnlineBank[], search: string): readonly OnlineBank[] {
  const wanted = normalizeForSearch(search);
  if (!wanted) return banks;
  const contains = (...texts: string[]) => texts.some(text => normalizeForSearch(text).includes(wanted));
  return banks.flatMap(bank => {
    if (contains(bank.aciklama, formatBalances(bank.bakiyeler))) return bank;
    const hesaplar = (bank.hesaplar ?? []).filter(one => contains(accountTitle(one), formatBalance(one)));
    return hesaplar.length ? { ...bank, hesaplar } : [];
  });
}

/** Under which the bank's picture is kept. */
export const iconFileName = (name: string): string =>
  `banka_${normalizeForSearch(name).replace(/\s/g, '')}.png`;
