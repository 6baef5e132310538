/** The company's bank accounts with their balances. */
import { balanceColumns } from '../balances.ts';
import { type Area, type CallContext, type Db, decimal, type Row, refusal } from '../core.ts';
import { rateOf } from '../system/company.ts';

/**
 * Seeds the bank accounts, lists them with balances and refuses duplicate codes. The rows below
 * supply what differs between the demo accounts, and `seedBankAccounts` turns their places and
 * currency names into keys. No balance is stored with an account: `listBankAccounts` adds up the
 * `banka` ledger on each call, taking amounts through `amountInAccountCurrency`, which the
 * statement and the online lists share. `bankAccounts` bundles forms, list, check and titles for
 * the area.
 */
const accounts: [
  code: string,
  name: string,
  bank: number,
  branch: string,
  currency: 'lira' | 'dollar' | 'euro',
  state: string,
][] = [
  ['B01', 'Merkez TL Hesabı', 0, 'Çarşı Şubesi', 'lira', 'A'],
  ['B02', 'Sahil TL Hesabı', 1, 'Sahil Şubesi', 'lira', 'A'],
  ['B03', 'Dolar Hesabı', 0, 'Çarşı Şubesi', 'dollar', 'A'],
  ['B04', 'Euro Hesabı', 2, 'Şişli Şubesi', 'euro', 'A'],
  ['B05', 'Eski Kredi Hesabı', 1, 'Sahil Şubesi', 'lira', 'P'],
];

/** Stores five bank accounts in three currencies; the last one is closed. */
export function seedBankAccounts(db: Db) {
  // The third value of a seed row is a place in this table, so the banks must be stored first, at
  // least three of them.
  const banks = db.table('sis_banka');
  for (const [i, [hesapkodu, hesapadi, bank, hesapsubesi, currency, durum]] of accounts.entries())
    db.add('bcs_bankahesabi', {
      hesapkodu,
      hesapadi,
      hesapno: `0000${1204 + 317 * i}-${i + 1}`,
      iban: `TR00 0000 0000 0000 0000 0000 ${String(10 + i)}`,
      bankaadi: banks[bank]!.aciklama,
      hesapsubesi,
      _key_sis_doviz: db[currency],
      _key_sis_sube: db.table('sis_sube')[i % 2]!._key,
      _key_sis_seviyekodu: 0,
      aciklama: '',
      durum,
    });
}

/** Returns the debit or credit of a booking in the currency of its bank account. */
export const amountInAccountCurrency = (row: Row, side: 'borc' | 'alacak'): number =>
  Number(row[`doviz${side}`] ?? row[side]);

/** Returns all bank accounts with their balance, in their own currency and, in the columns with `_rd`, in dollars. */
function listBankAccounts(_: Row, ctx: CallContext): Row[] {
  // Groups the ledger once, so that each account finds its bookings by key without another pass.
  // An account without bookings gets zeros.
  const bookings = Map.groupBy(ctx.ledger('banka'), row => row._key_bcs_bankahesabi);
  return ctx.db.table('bcs_bankahesabi').map(account => {
    const rows = bookings.get(account._key) ?? [];
    const sum = (side: 'borc' | 'alacak') =>
      rows.reduce((total, row) => total + amountInAccountCurrency(row, side), 0);
    // The balance comes from the unrounded sums, and is rounded only once, after the conversion.
    const columns = (rate: number) => ({
      borc: decimal((sum('borc') * rate).toFixed(2)),
      alacak: decimal((sum('alacak') * rate).toFixed(2)),
      ...balanceColumns((sum('borc') - sum('alacak')) * rate),
    });
    // Both rates are in lira, so their quotient converts to dollars: with 44 for the euro and 40
    // for the dollar, 100 euros become 110.00.
    const reported = columns(
      Number(rateOf(ctx.db, account._key_sis_doviz)) / Number(rateOf(ctx.db, ctx.db.dollar)),
    );
    return {
      ...account,
      ...columns(1),
      ...Object.fromEntries(Object.entries(reported).map(([name, value]) => [`${name}_rd`, value])),
      kullaniciadi: ctx.db.find(account._user)?.kullaniciadi ?? 'demo',
      tarih: account._cdate.slice(0, 10),
    };
  });
}

export const bankAccounts = {
  forms: {
    bcs1001: [
      'bcs_bankahesabi',
      {
        'Banka Hesabı': `*hesapkodu# *hesapadi *bankaadi hesapsubesi hesapno iban _key_sis_doviz _key_sis_sube
          _key_sis_seviyekodu aciklama durum`,
      },
    ],
  } satisfies Area['forms'],
  computedLists: { bcs_bankahesabi_listele: listBankAccounts } satisfies Area['computedLists'],
  beforeStoring: {
    // Leaves out `old` by identity, so an account can be saved again under its own code. For a new
    // account `old` is undefined and all rows are compared.
    bcs_bankahesabi(row: Row, { db }: CallContext, old?: Row) {
      const same = db.table('bcs_bankahesabi').find(one => one !== old && one.hesapkodu === row.hesapkodu);
      if (same) throw refusal(`${row.hesapkodu} kodlu banka hesabı zaten var.`);
    },
  } satisfies Area['beforeStoring'],
  columnTitles: `
    hesapkodu            Hesap Kodu
    hesapadi             Hesap Adı
    hesapno              Hesap No
    hesapsubesi          Hesap Şubesi
    bankaadi             Banka Adı
    iban                 IBAN
  `,
  lookups: `
    bcs_bankahesabi      Banka Hesabı          hesapkodu hesapadi hesapsubesi
  `,
};
