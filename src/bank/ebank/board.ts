import type { Key } from '@/core/keys';
import { Big, formatNumber, toBigOrZero, truncateDecimals } from '@/core/numbers';
import { normalizeForSearch } from '@/core/text';

/** An account as its bank last told the server. */
export interface EbankAccount {
  _key: Key;
  bankahesapno: string;
  bankasubeismi: string;
  /** "B": blocked at the bank. */
  durum?: string;
  dovizadi: string;
  bakiye?: number | string;
  hesapturu?: string | number;
}
export interface Ebank {
  _key: Key;
  aciklama: string;
  ebanka_adi?: string;
  /** The bank's balances by currency. */
  bakiyeler?: Record<string, number | string>;
  hesaplar?: EbankAccount[];
}

/** For whoever may see no balances. */
export const withoutBalances = ({ bakiyeler, hesaplar, ...bank }: Ebank): Ebank => ({
  ...bank,
  hesaplar: hesaplar?.map(({ bakiye, ...account }) => account),
});

/** With points between groups and a comma before the kuruş, in every language of the app. */
const LOOK = { groupSeparator: '.', decimalMark: ',' } as const;

/** "1.234.567,89 TL | 50,00 USD": cut, not rounded, so that no kuruş is shown that isn't there. */
export const balanceText = (balances: Record<string, unknown> = {}): string =>
  Object.entries(balances)
    .map(([currency, value]) => {
      const decimals = Math.min(String(value).split('.')[1]?.length ?? 2, 2);
      return `${formatNumber(truncateDecimals(toBigOrZero(value), decimals), decimals, LOOK)} ${currency}`;
    })
    .join(' | ');

export const totalText = (sum: Big): string => formatNumber(sum, undefined, LOOK);

/** What all accounts hold together, by currency. */
export function totalsOf(banks: readonly Ebank[]): Map<string, Big> {
  const totals = new Map<string, Big>();
  for (const { dovizadi, bakiye } of banks.flatMap(bank => bank.hesaplar ?? []))
    if (bakiye !== undefined)
      totals.set(dovizadi, (totals.get(dovizadi) ?? new Big(0)).plus(toBigOrZero(bakiye)));
  return totals;
}

export const accountTitle = ({ bankahesapno, bankasubeismi, durum }: EbankAccount): string =>
  `${bankahesapno} / ${bankasubeismi}${durum === 'B' ? ' [B]' : ''}`;
export const accountBalance = ({ dovizadi, bakiye }: EbankAccount): string =>
  balanceText({ [dovizadi]: bakiye });

/** Banks that say the text themselves come whole, others with the accounts that say it. */
export function found(banks: readonly Ebank[], search: string): readonly Ebank[] {
  const wanted = normalizeForSearch(search);
  if (!wanted) return banks;
  const says = (...texts: string[]) => texts.some(text => normalizeForSearch(text).includes(wanted));
  return banks.flatMap(bank => {
    if (says(bank.aciklama, balanceText(bank.bakiyeler))) return bank;
    const hesaplar = (bank.hesaplar ?? []).filter(one => says(accountTitle(one), accountBalance(one)));
    return hesaplar.length ? { ...bank, hesaplar } : [];
  });
}

/** Under which the bank's picture is kept. */
export const iconFile = (name: string): string => `banka_${normalizeForSearch(name).replace(/\s/g, '')}.png`;
