/*
 * Checks how balances of online bank accounts are formatted, added up and searched, using plain
 * data without a screen or server. The last two tests on banks share one small list, whose third
 * bank has no accounts at all.
 */
import type { OnlineBankAccount } from '@/core/records/bank';
import {
  type BankBalances,
  findBanks,
  formatBalances,
  formatTotal,
  iconFileName,
  totalsByCurrency,
} from './onlineAccounts';

// Extra decimals are cut, so 0.129 reads 0,12 and not 0,13. A value without a decimal point, null
// included, gets two decimals.
test.each([
  [{ TL: 1234567.891, USD: 50 }, '1.234.567,89 TL | 50,00 USD'],
  [{ TL: 1234.5 }, '1.234,5 TL'],
  [{ TL: -1234 }, '-1.234,00 TL'],
  [{ TL: 0.129 }, '0,12 TL'],
  [{ TL: '1000.5000000000' }, '1.000,50 TL'],
  [{ TL: null }, '0,00 TL'],
  [undefined, ''],
])('%j reads %s', (balances, text) => {
  expect(formatBalances(balances as any)).toBe(text);
});

const createAccount = (bankasubeismi: string, dovizadi: string, bakiye: string): OnlineBankAccount => ({
  _key: 9223365439785130001n,
  bankahesapno: '12-3',
  bankasubeismi,
  dovizadi,
  bakiye,
  durum: 'A',
  hesapturu: '0',
});
const banks: BankBalances[] = [
  {
    _key: 9223365439785130001n,
    aciklama: 'Göl Bankası (Ana)',
    bakiyeler: { TL: 1250.5, USD: 10 },
    hesaplar: [createAccount('Şişli Şube', 'TL', '1000.5'), createAccount('Çarşı', 'USD', '10')],
  },
  {
    _key: 9223365439785130002n,
    aciklama: 'Dağ Bankası',
    hesaplar: [createAccount('Çarşı', 'TL', '250'), createAccount('Köy', 'TL', '0.1')],
  },
  { _key: 9223365439785130003n, aciklama: 'Boş Banka' },
];

// Adds the accounts, not the banks' own `bakiyeler`: 1000.5 + 250 + 0.1 = 1250.6 TL.
test('the totals are exact', () => {
  const texts = [...totalsByCurrency(banks)].map(([currency, sum]) => `${currency}: ${formatTotal(sum)}`);
  expect(texts).toEqual(['TL: 1.250,6', 'USD: 10']);
});

// A match in the bank's name or balance brings all its accounts. The search text is no pattern:
// "k.y" doesn't find "Köy".
test.each([
  ['SUBE', ['Şişli Şube']],
  ['carsi', ['Çarşı', 'Çarşı']],
  ['göl', ['Şişli Şube', 'Çarşı']],
  ['(ana', ['Şişli Şube', 'Çarşı']],
  ['1.250,5', ['Şişli Şube', 'Çarşı']],
  ['k.y', []],
])('%s finds %j', (text, branches) => {
  expect(findBanks(banks, text).flatMap(bank => bank.hesaplar!.map(one => one.bankasubeismi))).toEqual(
    branches,
  );
});

test('the file name of a bank’s icon has no Turkish letters', () => {
  expect(iconFileName('Örnek Çiftçi Bankası')).toBe('banka_ornekciftcibankasi.png');
});
