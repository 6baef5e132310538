/** What the banks report online: accounts, balances and movements. */
import { type Area, type CallContext, type Db, decimal, type Row, timeOf } from '../core.ts';
import { keyOf } from '../json.ts';
import { amountInAccountCurrency } from './bankAccounts.ts';

/**
 * Stores what each bank reports online: the company's accounts there, and a term account, credit or card that the
 * company's books don't have.
 */
export function seedOnlineBanks(db: Db) {
  // Accounts that the books lack, handed out to the banks in turn; a fourth bank would get the
  // first again. A negative amount is a debt.
  const more: [type: string, currency: string, amount: number][] = [
    ['1', 'TL', 150000],
    ['2', 'TL', -18420.75],
    ['1', 'USD', 5000],
  ];
  for (const [i, bank] of db.table('sis_banka').entries()) {
    // Bank and account are linked by the bank's name, not by a key, so the two texts must be
    // equal.
    const accounts = db.table('bcs_bankahesabi').filter(account => account.bankaadi === bank.aciklama);
    const [hesapturu, dovizadi, amount] = more[i % more.length]!;
    // Accounts from the books get no `bakiye`, as `listOnlineBanks` computes it. The extra one has
    // the key 0n and therefore stores its own.
    db.add('bcs_ebanka', {
      aciklama: bank.aciklama,
      ebanka_adi: bank.aciklama,
      m_hesaplar: [
        ...accounts.map(account => ({
          _key_bcs_bankahesabi: account._key,
          bankahesapno: account.hesapno,
          bankasubeismi: account.hesapsubesi,
          durum: account.durum === 'A' ? 'A' : 'B',
          dovizadi: db.find(account._key_sis_doviz)!.adi,
          hesapturu: '0',
          _key_sis_sube: account._key_sis_sube,
        })),
        {
          _key_bcs_bankahesabi: 0n,
          bankahesapno: `9${i}77-${i + 1}`,
          bankasubeismi: accounts[0]?.hesapsubesi ?? 'Merkez',
          durum: 'A',
          dovizadi,
          bakiye: decimal(amount),
          hesapturu,
          _key_sis_sube: db.table('sis_sube')[0]!._key,
        },
      ],
    });
  }
}

/**
 * Returns the banks with their accounts and balances, in one branch or in all. Banks without an account there are
 * missing.
 */
function listOnlineBanks({ params }: Row, ctx: CallContext): Row[] {
  // Without a branch in the request the key is falsy, and the filter below lets all accounts
  // through.
  const branch = keyOf(params?._key_sis_sube);
  const bookings = Map.groupBy(ctx.ledger('banka'), row => row._key_bcs_bankahesabi);
  // A key of 0n is falsy and leads to the stored amount, such as -18420.75. Other accounts get
  // debits minus credits from the ledger, or 0 if they have no bookings.
  const balanceOf = ({ _key_bcs_bankahesabi: key, bakiye }: Row): number =>
    key
      ? (bookings.get(key) ?? []).reduce(
          (sum, row) => sum + amountInAccountCurrency(row, 'borc') - amountInAccountCurrency(row, 'alacak'),
          0,
        )
      : Number(bakiye);
  return ctx.db.table('bcs_ebanka').flatMap(bank => {
    // Rounds each balance before the sums are made, so that a bank's totals agree with the
    // balances shown.
    const hesaplar = bank.m_hesaplar
      .filter((account: Row) => !branch || account._key_sis_sube === branch)
      .map((account: Row) => ({ ...account, bakiye: Number(balanceOf(account).toFixed(2)) }));
    // One sum for each currency name, so lira and dollars are never added together.
    const bakiyeler: Row = {};
    // Rounding after each step keeps floating-point remainders from piling up: 0.1 + 0.2 is stored
    // as 0.3.
    for (const { dovizadi, bakiye } of hesaplar)
      bakiyeler[dovizadi] = Number(((bakiyeler[dovizadi] ?? 0) + bakiye).toFixed(2));
    // An empty array disappears in `flatMap`, which drops a bank without matching accounts.
    return hesaplar.length ? { ...bank, bakiyeler, hesaplar } : [];
  });
}

/**
 * Transfers in and out share one text; the sign of `tutar` tells them apart. Kinds that are not
 * listed here show their `turuack`.
 */
const MOVEMENT_TYPES: Record<string, string> = {
  GEHVL: 'EFT/Havale',
  GOHVL: 'EFT/Havale',
  VRM: 'Virman',
  BNK: 'Masraf',
  YAT: 'Nakit Yatırma',
  CEK: 'Nakit Çekme',
};

/** Returns the movements that the banks report, newest first: of one bank or account, or of all. */
function listOnlineMovements({ params }: Row, ctx: CallContext): Row[] {
  const bank = keyOf(params?._key_bcs_ebanka);
  const one = keyOf(params?._key_bcs_ebanka_hesaplar);
  // Looks up bank and account data by the key that the bookings carry. Accounts outside the books
  // share the key 0n and fall together into one entry; slip lines do not match it, since a slip is
  // stored only if each line names an account.
  const accounts = new Map<bigint, Row>(
    ctx.db
      .table('bcs_ebanka')
      .flatMap(ebank =>
        ebank.m_hesaplar
          .filter((account: Row) => (!bank || ebank._key === bank) && (!one || account._key === one))
          .map((account: Row) => [account._key_bcs_bankahesabi, { ...account, ebankaadi: ebank.aciklama }]),
      ),
  );
  // Opening and rate difference slips exist only in the company's books, so they are left out of
  // what a bank reports.
  return ctx
    .ledger('banka')
    .filter(row => accounts.has(row._key_bcs_bankahesabi) && row.turu !== 'ACLS' && row.turu !== 'KF')
    .map(row => {
      // The filter above has kept only bookings whose account is in the map, so this lookup finds
      // one.
      const { ebankaadi, bankasubeismi, dovizadi } = accounts.get(row._key_bcs_bankahesabi)!;
      return {
        _key: row._key,
        ebankaadi,
        bankasubeismi,
        bankahesapdovizadi: dovizadi,
        islemturu_txt: MOVEMENT_TYPES[row.turu] ?? row.turuack,
        entdurum: 'Aktarıldı',
        tarih: row.tarih,
        saat: row.saat,
        tutar: decimal(
          (amountInAccountCurrency(row, 'borc') - amountInAccountCurrency(row, 'alacak')).toFixed(2),
        ),
        aciklama: row.aciklama,
      };
    })
    .sort((a, b) => `${b.tarih} ${b.saat}`.localeCompare(`${a.tarih} ${a.saat}`));
}

export const onlineBanking = {
  tables: ['bcs_ebanka'],
  lists: { bcs5030: 'bcs_ebanka_hareket' },
  computedLists: { bcs_ebanka_hareket_listele: listOnlineMovements } satisfies Area['computedLists'],
  methods: {
    // A method wraps its rows in `result`, whereas a computed list returns them directly.
    bcs_ebanka_hesabi_listele: (args: Row, ctx: CallContext) => ({ result: listOnlineBanks(args, ctx) }),
    // Stores nothing: the lists read the ledger on each call, so the answer only gives the time.
    bcs_ebanka_guncel_verileri_al: (_: Row, ctx: CallContext) => ({
      msg: `Veriler alındı: ${timeOf(ctx.now())}`,
    }),
  } satisfies Area['methods'],
  columnTitles: `
    ebankaadi            Banka
    bankasubeismi        Şube
    islemturu_txt        İşlem Türü
    entdurum             Entegrasyon
    tutar                Tutar
    bankahesapdovizadi   Döviz
  `,
};
