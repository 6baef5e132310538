import { accountReferenceOf, VIEW_MOVEMENTS_RIGHT } from '@/accounts/accountActions';
import { type DocumentSubKind, documentKinds, findSubKind } from '@/core/documentKinds';
import { Big, toBigOrZero } from '@/core/numbers';
import type { Account, AccountCardAddress, AccountRow } from '@/core/records/accounts';
import type { Params } from '@/framework/list/types';
import { ACCOUNT_AMOUNTS_RIGHT } from '@/framework/records/amountRights';
import { cashInvoiceRights } from '@/framework/records/recordForms';
import type { IconName } from '@/utils/images/icons';

/** Something that the user can do at a customer: the screen that it opens, and the record of the visit that follows. */
export interface VisitActivity {
  text: string;
  icon: IconName;
  screen: string;
  title: string;
  /** Kind of the record that says what was done during the visit. Without it nothing is recorded. */
  visitKind?: string;
  /** Given if the screen changes something that is there. By default it adds something. */
  mod?: 'Modify';
  /** Returns what the screen is opened with. `address`: the visited one, if it is known. */
  parameters: (account: Account, address: AccountCardAddress | undefined) => Params;
}

/** One kind of document that an activity can make, such as a retail invoice. */
export interface ActivityKind {
  /** Code of the kind. */
  turu: string;
  text: string;
  /** Only users with this right can choose the kind. */
  right: string;
  /** Code of the slip on which a cheque or promissory note is entered. */
  slipKind?: string;
  /** The device doesn't remember this choice: after one return, the next customer isn't given a return, too. */
  isForOnce?: boolean;
}
/** An activity for which the user first chooses the kind of document. */
export interface ActivityGroup extends Omit<VisitActivity, 'parameters'> {
  /** The name under which the device stores the chosen kind. */
  storageName: string;
  kinds: ActivityKind[];
  /** Returns what the form of a new document of this kind is opened with. */
  parameters: (account: Account, kind: ActivityKind, address: AccountCardAddress | undefined) => Params;
}

/** Returns a document's kind as a choice for a visit. `text`: what the user reads, if not the kind's name. */
const createKind = (
  { turu, name, returnOf, priceDifference }: DocumentSubKind,
  right: string,
  text = name,
): ActivityKind => ({
  turu,
  text,
  right,
  isForOnce: !!returnOf || priceDifference,
});

/**
 * Returns the kinds of sales invoices ('FAT') or dispatch notes ('IRS'), with those for returned goods, each with the
 * right to add it.
 */
const salesKindsOf = (type: 'FAT' | 'IRS'): ActivityKind[] =>
  documentKinds[type].subKinds
    .filter(kind => kind.side === 'S')
    .map(kind => createKind(kind, kind.addRight!));

/** Returns whether the document sells goods. False for returns. */
const isSale = ({ side, returnOf }: DocumentSubKind): boolean => side === 'S' && !returnOf;

/**
 * Kinds of invoices that are paid from the cash box. Sales come first, because the first one is chosen on a new phone.
 */
const cashInvoiceKinds = [...cashInvoiceRights]
  .map(([turu, right]) => ({ kind: findSubKind('FAT', turu)!, right }))
  .sort((a, b) => Number(isSale(b.kind)) - Number(isSale(a.kind)))
  .map(({ kind, right }) => createKind(kind, right, `${kind.name} Faturası (Kasadan)`));

/**
 * Returns a function that returns what the form of a new document is opened with: the account, the kind of document,
 * the visited address, to which the goods go, and `more`.
 */
const documentParameters =
  (sifType: string, more: Params = {}) =>
  (
    cariData: Account,
    { turu }: Pick<ActivityKind, 'turu'>,
    address: AccountCardAddress | undefined,
  ): Params => ({
    sifTur: turu,
    sifType,
    cariData,
    _key_scf_carikart_adresleri: address?._key,
    ...more,
  });

/**
 * Returns a kind of cheque or promissory note as a choice for a visit. `turu`: its code, such as "CEK_MST" for a
 * customer's cheque.
 */
const chequeKind = (turu: string, text: string, slipKind: string): ActivityKind => ({
  turu,
  text,
  right: 'bcs.bcs2100.02',
  slipKind,
});

export const activityGroups: ActivityGroup[] = [
  {
    text: 'Fatura',
    icon: 'receipt',
    screen: 'Scf2201',
    title: 'Fatura',
    visitKind: '0',
    storageName: 'rotacaridetayfatturuselection',
    kinds: salesKindsOf('FAT'),
    parameters: documentParameters('FAT'),
  },
  {
    text: 'İrsaliye',
    icon: 'receipt',
    screen: 'Scf2201',
    title: 'İrsaliye',
    visitKind: '1',
    storageName: 'rotacaridetayirsturuselection',
    kinds: salesKindsOf('IRS'),
    parameters: documentParameters('IRS'),
  },
  {
    text: 'Çek Senet Bordrosu',
    icon: 'cash-multiple',
    screen: 'Bcs2101',
    title: 'Çek Senet',
    visitKind: '13',
    storageName: 'rotacaridetayceksenetselection',
    kinds: [
      chequeKind('CEK_MST', 'Çek Müşteri', 'CG'),
      chequeKind('CEK_KND', 'Çek Kendi', 'CC_CH'),
      chequeKind('SNT_MST', 'Senet Müşteri', 'SG'),
      chequeKind('SNT_KND', 'Senet Kendi', 'SC_CH'),
    ],
    parameters: (cariData, { turu }) => ({ kalemturu: turu, cariData }),
  },
  {
    text: 'Kasadan Fatura',
    icon: 'receipt',
    screen: 'Scf2201',
    title: 'Fatura (Kasadan)',
    visitKind: '0',
    storageName: 'rotacaridetaykasadanfatturuselection',
    kinds: cashInvoiceKinds,
    parameters: documentParameters('FAT', { isKasaFisi: true }),
  },
];

/**
 * Returns a function that returns what the form of a new cash slip is opened with. `fisTuru`: "TAH" for money in, "ODM"
 * for money out.
 */
const cashSlipParameters = (fisTuru: string) => (cariData: Account) => ({ fisTuru, cariData });
/** Returns a function that returns the account's key, code and name under each of these names. */
const accountParameters =
  (...names: string[]) =>
  (account: Account): Params =>
    Object.fromEntries(names.map(name => [name, accountReferenceOf(account)]));

/**
 * Activities that begin at once, without a choice before. `right`: who may use them. `money`: a further right that is
 * needed, because the activity shows amounts.
 */
export const activities: (VisitActivity & { right: string; money?: string })[] = [
  {
    text: 'Sipariş Al',
    right: 'scf.scf2200.02.01',
    icon: 'cart',
    screen: 'Scf2201',
    title: 'Sipariş',
    visitKind: '2',
    parameters: (account, address) =>
      documentParameters('SIP', { isSipOntanimliKasa: true })(account, { turu: '2' }, address),
  },
  {
    text: 'Teklif Ver',
    right: 'scf.scf2500.02.00',
    icon: 'pricetag',
    screen: 'Scf2201',
    title: 'Teklif',
    visitKind: '12',
    parameters: (account, address) => documentParameters('TEK')(account, { turu: '1' }, address),
  },
  {
    text: 'Tahsilat',
    right: 'scf.scf3100.02.00.00',
    icon: 'cash',
    screen: 'Scf3101',
    title: 'Tahsilat',
    visitKind: '3',
    parameters: cashSlipParameters('TAH'),
  },
  {
    text: 'Ödeme',
    right: 'scf.scf3100.02.00.01',
    icon: 'bank',
    screen: 'Scf3101',
    title: 'Ödeme',
    visitKind: '3',
    parameters: cashSlipParameters('ODM'),
  },
  {
    text: 'Görev Ekle',
    right: 'gts.gts1000.02',
    icon: 'clipboard',
    screen: 'Gts1001',
    title: 'Görev Tanımı',
    visitKind: '4',
    parameters: accountParameters('carikartkodu', '_key_scf_carikart'),
  },
  {
    text: 'Görüşme Notu',
    right: 'gts.gts2000.02',
    icon: 'chat',
    screen: 'Gts2001',
    title: 'Görüşme Notları',
    visitKind: '5',
    parameters: accountParameters('_key_scf_carikart'),
  },
  {
    text: 'Servis Formu',
    right: 'shy.shy1000.02',
    icon: 'tools',
    screen: 'Shy1001',
    title: 'Servis Formu',
    visitKind: '6',
    parameters: (account, address) => ({
      ...accountParameters('carikartkodu')(account),
      adres1: address?._key,
    }),
  },
  {
    text: 'Cari Ekstre',
    right: VIEW_MOVEMENTS_RIGHT,
    money: ACCOUNT_AMOUNTS_RIGHT,
    icon: 'reader',
    screen: 'Rpr2101',
    title: 'Cari Hesap Ekstresi',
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
    parameters: ({ _key }, address) => ({ cariData: address, _key_scf_carikart: _key }),
  },
  {
    text: 'Kredi Kartı Fişi',
    right: 'scf.scf1300.02',
    icon: 'card',
    screen: 'Scf1301',
    title: 'Kredi Kartı Fişi',
    parameters: account => ({ fisTur: 'KK', ...accountParameters('carikartkodu')(account) }),
  },
];

/**
 * Returns one amount of a column that holds several with commas between them: the first, or that at index `at`. 0 if it
 * isn't there.
 */
const amountIn = (row: Partial<AccountRow>, field: keyof AccountRow, at = 0): Big =>
  toBigOrZero(String(row[field] ?? '').split(',')[at]);
/** Where booked amounts come from: invoices, account slips, cash slips, cheques and bank slips. */
const ORIGINS = ['fatura', 'carifis', 'kasaislem', 'cs', 'bankafisi'] as const;
/** Returns all booked debits or credits of an account in the main currency. */
const bookedAmount = (row: Partial<AccountRow>, side: 'borc' | 'alacak') =>
  ORIGINS.reduce((all, origin) => all.plus(amountIn(row, `${side}_${origin}_bilgi`)), new Big(0));

/**
 * Returns what an account owes the company, in the main currency; negative if the company owes. `balance`: as it is
 * booked, with service forms. `withDispatchNotes`: with those that aren't invoiced. `withOrders`: with orders that
 * aren't delivered, but without dispatch notes.
 */
export function balancesOf(row: Partial<AccountRow>): {
  balance: Big;
  withDispatchNotes: Big;
  withOrders: Big;
} {
  const debit = bookedAmount(row, 'borc').plus(amountIn(row, 'borcservisformu'));
  const balance = debit.minus(bookedAmount(row, 'alacak'));
  return {
    balance,
    withDispatchNotes: balance
      .plus(amountIn(row, 'borc_irsaliye_bilgi'))
      .minus(amountIn(row, 'alacak_irsaliye_bilgi')),
    withOrders: balance
      .plus(amountIn(row, 'teslimolmamissiparis_bilgi'))
      .minus(amountIn(row, 'teslimolmamissiparis_bilgi', 1)),
  };
}
