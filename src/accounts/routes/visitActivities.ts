import { accountReferenceOf, VIEW_MOVEMENTS_RIGHT } from '@/accounts/accountActions';
import { type DocumentSubKind, documentKinds, findSubKind } from '@/core/documentKinds';
import { Big, toBigOrZero } from '@/core/numbers';
import type { Account, AccountCardAddress, AccountRow } from '@/core/records/accounts';
import type { Params } from '@/framework/list/types';
import { ACCOUNT_AMOUNTS_RIGHT } from '@/framework/records/amountRights';
import { cashInvoiceRights } from '@/framework/records/recordForms';

/** Something to do at a customer: the screen that it opens, and the kind of visit record that follows. */
export interface VisitActivity {
  text: string;
  icon: string;
  screen: string;
  title: string;
  /** Kind of the visit that is recorded with it; without a kind none is recorded. */
  visitKind?: string;
  mod?: 'Modify';
  parameters: (account: Account, address: AccountCardAddress | undefined) => Params;
}

export interface ActivityKind {
  turu: string;
  text: string;
  right: string;
  /** Code of the payroll that a cheque belongs to. */
  slipKind?: string;
  /** Chosen for one document: the next customer isn't given a return because this one was. */
  isForOnce?: boolean;
}
export interface ActivityGroup extends Omit<VisitActivity, 'parameters'> {
  /** Where the device remembers the chosen kind. */
  storageName: string;
  kinds: ActivityKind[];
  parameters: (account: Account, kind: ActivityKind, address: AccountCardAddress | undefined) => Params;
}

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

const salesKindsOf = (type: 'FAT' | 'IRS'): ActivityKind[] =>
  documentKinds[type].subKinds
    .filter(kind => kind.side === 'S')
    .map(kind => createKind(kind, kind.addRight!));

const isSale = ({ side, returnOf }: DocumentSubKind): boolean => side === 'S' && !returnOf;

/** Sales come first: whoever visits customers has a new phone begin with one, and not with a purchase. */
const cashInvoiceKinds = [...cashInvoiceRights]
  .map(([turu, right]) => ({ kind: findSubKind('FAT', turu)!, right }))
  .sort((a, b) => Number(isSale(b.kind)) - Number(isSale(a.kind)))
  .map(({ kind, right }) => createKind(kind, right, `${kind.name} Faturası (Kasadan)`));

/** Goods go to the shop in which they are ordered, and not to the customer's first one. */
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

const cashSlipParameters = (fisTuru: string) => (cariData: Account) => ({ fisTuru, cariData });
const accountParameters =
  (...names: string[]) =>
  (account: Account): Params =>
    Object.fromEntries(names.map(name => [name, accountReferenceOf(account)]));

/** `money`: the right to see the amounts that it tells. */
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

/** These columns hold several amounts with commas between them. */
const amountIn = (row: Partial<AccountRow>, field: keyof AccountRow, at = 0): Big =>
  toBigOrZero(String(row[field] ?? '').split(',')[at]);
const ORIGINS = ['fatura', 'carifis', 'kasaislem', 'cs', 'bankafisi'] as const;
const bookedAmount = (row: Partial<AccountRow>, side: 'borc' | 'alacak') =>
  ORIGINS.reduce((all, origin) => all.plus(amountIn(row, `${side}_${origin}_bilgi`)), new Big(0));

/** What an account owes: as it is booked, with its dispatch notes, with its orders. */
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
