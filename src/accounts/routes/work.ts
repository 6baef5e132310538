/*
 * Holds what a user can do at a customer as two tables, plus the sums for his balances. An entry
 * names its right, its screen and a function that turns the account and the visited address into
 * that screen's parameters. Entries of `groups` need a kind first, which carries the right and is
 * handed to that function too; those of `works` carry the right themselves. Rights are only named
 * here and not checked. `balancesOf` stands apart from the tables and works on a row of the
 * account list.
 */
import { type DocumentSubKind, documentKinds, findSubKind } from '@/core/documentKinds';
import { Big, toBigOrZero } from '@/core/numbers';
import type { Account, AccountCardAddress, AccountRow } from '@/core/records/accounts';
import type { Params } from '@/framework/list/types';
import { ACCOUNT_AMOUNTS_RIGHT } from '@/framework/records/amountRights';
import { cashInvoiceRights } from '@/framework/records/recordForms';
import { accountOf, MOVEMENTS } from '../account';

/** Something to do at a customer: the screen that it opens, and the kind of visit record that follows. */
export interface Work {
  text: string;
  icon: string;
  screen: string;
  title: string;
  /** Kind of the visit that is recorded with it; without a kind none is recorded. */
  visit?: string;
  mod?: 'Modify';
  /**
   * The address may be undefined, so entries that pass on its key read it with `?.` and then send
   * undefined.
   */
  parameters: (account: Account, address: AccountCardAddress | undefined) => Params;
}

export interface Kind {
  /**
   * Reaches the opened screen as `sifTur` for documents and as `kalemturu` for cheques and notes.
   */
  turu: string;
  text: string;
  right: string;
  /** Code of the payroll that a cheque belongs to. */
  payroll?: string;
  /** Chosen for one document: the next customer isn't given a return because this one was. */
  once?: boolean;
}
export interface WorkGroup extends Omit<Work, 'parameters'> {
  /** Where the device remembers the chosen kind. */
  kept: string;
  kinds: Kind[];
  parameters: (account: Account, kind: Kind, address: AccountCardAddress | undefined) => Params;
}

/**
 * Without `text` the kind goes by its own name. `once` comes out true for returns and price
 * differences.
 */
const kindFrom = (
  { turu, name, returnOf, priceDifference }: DocumentSubKind,
  right: string,
  text = name,
): Kind => ({
  turu,
  text,
  right,
  once: !!returnOf || priceDifference,
});

/**
 * Sales returns are included, as only the side is compared. The `!` relies on each sales kind of
 * the type having an `addRight`; the compiler won't report one that lacks it.
 */
const salesOf = (type: 'FAT' | 'IRS'): Kind[] =>
  documentKinds[type].subKinds.filter(kind => kind.side === 'S').map(kind => kindFrom(kind, kind.addRight!));

/**
 * Stricter than the filter in `salesOf`: a return is on the sales side but doesn't count. As a
 * sort key it gives 1 or 0, so purchase, sale, return, sale becomes sale, sale, purchase, return;
 * the sort is stable and keeps the order within both halves.
 */
const sells = ({ side, returnOf }: DocumentSubKind): boolean => side === 'S' && !returnOf;

/** Sales come first: whoever visits customers has a new phone begin with one, and not with a purchase. */
const fromCash = [...cashInvoiceRights]
  .map(([turu, right]) => ({ kind: findSubKind('FAT', turu)!, right }))
  .sort((a, b) => Number(sells(b.kind)) - Number(sells(a.kind)))
  .map(({ kind, right }) => kindFrom(kind, right, `${kind.name} Faturası (Kasadan)`));

/** Goods go to the shop in which they are ordered, and not to the customer's first one. */
const document =
  (sifType: string, more: Params = {}) =>
  (cariData: Account, { turu }: Pick<Kind, 'turu'>, address: AccountCardAddress | undefined): Params => ({
    sifTur: turu,
    sifType,
    cariData,
    _key_scf_carikart_adresleri: address?._key,
    ...more,
  });

/**
 * All four kinds stand under one right, so they differ only in code, name and payroll.
 */
const cheque = (turu: string, text: string, payroll: string): Kind => ({
  turu,
  text,
  right: 'bcs.bcs2100.02',
  payroll,
});

/**
 * `kept` must differ between groups even where screen and visit kind are the same, as with the two
 * invoice groups; otherwise a choice in one would replace that in the other. Changing such a name
 * loses what devices have remembered.
 */
export const groups: WorkGroup[] = [
  {
    text: 'Fatura',
    icon: 'receipt',
    screen: 'Scf2201',
    title: 'Fatura',
    visit: '0',
    kept: 'rotacaridetayfatturuselection',
    kinds: salesOf('FAT'),
    parameters: document('FAT'),
  },
  {
    text: 'İrsaliye',
    icon: 'receipt',
    screen: 'Scf2201',
    title: 'İrsaliye',
    visit: '1',
    kept: 'rotacaridetayirsturuselection',
    kinds: salesOf('IRS'),
    parameters: document('IRS'),
  },
  {
    text: 'Çek Senet Bordrosu',
    icon: 'cash-multiple',
    screen: 'Bcs2101',
    title: 'Çek Senet',
    visit: '13',
    kept: 'rotacaridetayceksenetselection',
    kinds: [
      cheque('CEK_MST', 'Çek Müşteri', 'CG'),
      cheque('CEK_KND', 'Çek Kendi', 'CC_CH'),
      cheque('SNT_MST', 'Senet Müşteri', 'SG'),
      cheque('SNT_KND', 'Senet Kendi', 'SC_CH'),
    ],
    // Neither the payroll nor the address is passed to this screen.
    parameters: (cariData, { turu }) => ({ kalemturu: turu, cariData }),
  },
  {
    text: 'Kasadan Fatura',
    icon: 'receipt',
    screen: 'Scf2201',
    title: 'Fatura (Kasadan)',
    visit: '0',
    kept: 'rotacaridetaykasadanfatturuselection',
    kinds: fromCash,
    parameters: document('FAT', { isKasaFisi: true }),
  },
];

/**
 * Collections and payments share screen and visit kind; only `fisTuru` tells them apart.
 */
const slip = (fisTuru: string) => (cariData: Account) => ({ fisTuru, cariData });
/**
 * Puts the same account under each given name, because the screens call that parameter
 * differently: two names give two entries with equal content.
 */
const forAccount =
  (...names: string[]) =>
  (account: Account): Params =>
    Object.fromEntries(names.map(name => [name, accountOf(account)]));

/** `money`: the right to see the amounts that it tells. */
export const works: (Work & { right: string; money?: string })[] = [
  {
    text: 'Sipariş Al',
    right: 'scf.scf2200.02.01',
    icon: 'cart',
    screen: 'Scf2201',
    title: 'Sipariş',
    visit: '2',
    // `document` is called in two steps: the first fixes type and extras, the second takes the
    // customer. No kind is chosen for an order, so '2' is fixed.
    parameters: (account, address) =>
      document('SIP', { isSipOntanimliKasa: true })(account, { turu: '2' }, address),
  },
  {
    text: 'Teklif Ver',
    right: 'scf.scf2500.02.00',
    icon: 'pricetag',
    screen: 'Scf2201',
    title: 'Teklif',
    visit: '12',
    parameters: (account, address) => document('TEK')(account, { turu: '1' }, address),
  },
  {
    text: 'Tahsilat',
    right: 'scf.scf3100.02.00.00',
    icon: 'cash',
    screen: 'Scf3101',
    title: 'Tahsilat',
    visit: '3',
    parameters: slip('TAH'),
  },
  {
    text: 'Ödeme',
    right: 'scf.scf3100.02.00.01',
    icon: 'bank',
    screen: 'Scf3101',
    title: 'Ödeme',
    visit: '3',
    parameters: slip('ODM'),
  },
  {
    text: 'Görev Ekle',
    right: 'gts.gts1000.02',
    icon: 'clipboard',
    screen: 'Gts1001',
    title: 'Görev Tanımı',
    visit: '4',
    parameters: forAccount('carikartkodu', '_key_scf_carikart'),
  },
  {
    text: 'Görüşme Notu',
    right: 'gts.gts2000.02',
    icon: 'chat',
    screen: 'Gts2001',
    title: 'Görüşme Notları',
    visit: '5',
    parameters: forAccount('_key_scf_carikart'),
  },
  {
    text: 'Servis Formu',
    right: 'shy.shy1000.02',
    icon: 'tools',
    screen: 'Shy1001',
    title: 'Servis Formu',
    visit: '6',
    // This screen takes the address key as `adres1`, not as `_key_scf_carikart_adresleri`.
    parameters: (account, address) => ({ ...forAccount('carikartkodu')(account), adres1: address?._key }),
  },
  {
    text: 'Cari Ekstre',
    right: MOVEMENTS,
    money: ACCOUNT_AMOUNTS_RIGHT,
    icon: 'reader',
    screen: 'Rpr2101',
    title: 'Cari Hesap Ekstresi',
    // Has no `visit`, so looking at a statement records none. Only key and code of the account go
    // along, not the whole record.
    parameters: ({ _key, carikartkodu }) => ({
      report_code: 'scf1110a',
      carikartkodu: { _key, carikartkodu },
    }),
  },
  {
    text: 'Adres Güncelle',
    right: 'scf.scf1100.03',
    icon: 'map-marker',
    screen: 'Dag1100AdresGuncelle',
    title: 'Adres Güncelle',
    mod: 'Modify',
    // Here `cariData` is the address and not the account, unlike in the other entries. The form
    // shows it as its record, and needs the account's key to fetch the latest state before saving.
    parameters: ({ _key }, address) => ({ cariData: address, _key_scf_carikart: _key }),
  },
  {
    text: 'Kredi Kartı Fişi',
    right: 'scf.scf1300.02',
    icon: 'card',
    screen: 'Scf1301',
    title: 'Kredi Kartı Fişi',
    // The name is `fisTur` here, but `fisTuru` in `slip`.
    parameters: account => ({ fisTur: 'KK', ...forAccount('carikartkodu')(account) }),
  },
];

/** These columns hold several amounts with commas between them. */
const part = (row: Partial<AccountRow>, field: keyof AccountRow, at = 0): Big =>
  toBigOrZero(String(row[field] ?? '').split(',')[at]);
/**
 * Each name must exist as a column on both sides, such as `borc_fatura_bilgi` and
 * `alacak_fatura_bilgi`, since `sum` builds the names from it.
 */
const ORIGINS = ['fatura', 'carifis', 'kasaislem', 'cs', 'bankafisi'] as const;
/**
 * Takes only the first amount of each column: '100.00,20.00' adds 100.
 */
const sum = (row: Partial<AccountRow>, side: 'borc' | 'alacak') =>
  ORIGINS.reduce((all, origin) => all.plus(part(row, `${side}_${origin}_bilgi`)), new Big(0));

/** What an account owes: as it is booked, with its dispatch notes, with its orders. */
export function balancesOf(row: Partial<AccountRow>): { bakiye: Big; irsliBakiye: Big; sipliBakiye: Big } {
  // Service forms count as debit only. With debits of 100, credits of 30, dispatch notes of 50 and
  // 10, and orders '25,5', the results are 70, 110 and 90: both wider balances start from
  // `bakiye`, so orders don't include dispatch notes.
  const debit = sum(row, 'borc').plus(part(row, 'borcservisformu'));
  const bakiye = debit.minus(sum(row, 'alacak'));
  return {
    bakiye,
    irsliBakiye: bakiye.plus(part(row, 'borc_irsaliye_bilgi')).minus(part(row, 'alacak_irsaliye_bilgi')),
    sipliBakiye: bakiye
      .plus(part(row, 'teslimolmamissiparis_bilgi'))
      .minus(part(row, 'teslimolmamissiparis_bilgi', 1)),
  };
}
