import { Big, formatNumber, toBigOrZero, truncateDecimals } from '@/core/numbers';
import type { OnlineBank, OnlineBankAccount } from '@/core/records/bank';
import { normalizeForSearch } from '@/core/text';

/** A bank with its accounts. Balances are missing for users who may not see them. */
export type BankBalances = Pick<OnlineBank, '_key' | 'aciklama'> & Partial<OnlineBank>;

export const withoutBalances = ({ bakiyeler, hesaplar, ...bank }: OnlineBank): BankBalances => ({
  ...bank,
  hesaplar: hesaplar?.map(({ bakiye, ...account }) => account),
});

/** The same in every language of the app: 1.234,50. */
const NUMBER_FORMAT = { groupSeparator: '.', decimalMark: ',' } as const;

/**
 * Formats balances, given by the currency's name: "1.234.567,89 TL | 50,00 USD". Further decimals are cut off, not
 * rounded, so that no kuruş is shown that isn't there. A balance of 1234.5 has only one: "1.234,5 TL". "" if there are
 * none.
 */
export const formatBalances = (balances: Record<string, unknown> = {}): string =>
  Object.entries(balances)
    .map(([currency, value]) => {
      const decimals = Math.min(String(value).split('.')[1]?.length ?? 2, 2);
      return `${formatNumber(truncateDecimals(toBigOrZero(value), decimals), decimals, NUMBER_FORMAT)} ${currency}`;
    })
    .join(' | ');

/** Formats a total without its currency: "1.250,6". Shows as many decimals as it has. */
export const formatTotal = (sum: Big): string => formatNumber(sum, undefined, NUMBER_FORMAT);

/**
 * Returns the sum of all accounts' balances, by the currency's name. Currencies aren't converted into each other.
 * Accounts without a balance are left out.
 */
export function totalsByCurrency(banks: readonly BankBalances[]): Map<string, Big> {
  const totals = new Map<string, Big>();
  for (const { dovizadi, bakiye } of banks.flatMap(bank => bank.hesaplar ?? []))
    if (bakiye !== undefined)
      totals.set(dovizadi, (totals.get(dovizadi) ?? new Big(0)).plus(toBigOrZero(bakiye)));
  return totals;
}

/** Returns number and branch of an account: "12-3 / Çarşı", with " [B]" if the bank has blocked it. */
export const accountTitle = ({ bankahesapno, bankasubeismi, durum }: OnlineBankAccount): string =>
  `${bankahesapno} / ${bankasubeismi}${durum === 'B' ? ' [B]' : ''}`;
/** Formats an account's balance with its currency: "250,00 TL". */
export const formatBalance = ({ dovizadi, bakiye }: OnlineBankAccount): string =>
  formatBalances({ [dovizadi]: bakiye });

/**
 * Finds the banks that have this text in their name or balances, with all their accounts. Other banks come with only
 * those accounts that have it in their number, branch or balance, or not at all. Ignores case and Turkish accents. All
 * banks if the text is empty.
 */
export function findBanks(banks: readonly BankBalances[], search: string): readonly BankBalances[] {
  const wanted = normalizeForSearch(search);
  if (!wanted) return banks;
  const contains = (...texts: string[]) => texts.some(text => normalizeForSearch(text).includes(wanted));
  return banks.flatMap(bank => {
    if (contains(bank.aciklama, formatBalances(bank.bakiyeler))) return bank;
    const hesaplar = (bank.hesaplar ?? []).filter(one => contains(accountTitle(one), formatBalance(one)));
    return hesaplar.length ? { ...bank, hesaplar } : [];
  });
}

/**
 * Returns the name of the file with the bank's icon: "banka_golbankasi.png" for "Göl Bankası". The file has to be
 * fetched from `appinfo.bankIconsUrl`.
 */
export const iconFileName = (name: string): string =>
  `banka_${normalizeForSearch(name).replace(/\s/g, '')}.png`;
