/** Offer, order, dispatch note, invoice, material slip, request, delivery slip. */
export type SifType = 'TEK' | 'SIP' | 'IRS' | 'FAT' | 'MAL' | 'TLP' | 'TSL';

/** A: purchase, S: sales. */
export type Side = 'A' | 'S';

export interface DocumentSubKind {
  /** The code in a document's `turu` and its screen's `sifTur`. */
  turu: string;
  name: string;
  side?: Side;
  /** "borc": the company has something to claim. "alacak": it has something to pay. */
  group?: 'borc' | 'alacak';
  /** The right to add such a document. */
  addRight?: string;
  /** Sold over the counter and paid at once. */
  isRetail?: boolean;
  /** Contains services only, no products. */
  service?: boolean;
  /** Lines have no unit, quantity or unit price. */
  priceDifference?: boolean;
  /** Takes back goods of documents of these kinds. */
  returnOf?: string[];
  /** The buyer withholds the seller's tax, as the seller is a farmer without books. */
  withholdsTax?: boolean;
  /** Which way goods go, where `group` doesn't tell it. Read it with `goodsDirection`. */
  goods?: 'in' | 'out';
  /** Serials and lots are entered on the line, not on the barcode bar. */
  serialsOnLine?: boolean;
  /** Kinds of dispatch notes that can be turned into this invoice. */
  billedDispatchNotes?: string[];
}

export interface DocumentKind {
  type: SifType;
  /** Table of the header and prefix of its fields. The lines' prefix has "_kalemi" after it. */
  table: string;
  /** End of the screen template's name. */
  template: string;
  title: string;
  /** The right to see amounts. */
  viewAmountsRight?: string;
  /** The rights to change prices and footer items. */
  changePricesRights?: [debit: string, credit: string];
  /** The right to change discounts. */
  changeDiscountsRight?: string;
  report?: { code: string; title: string; quickTitle: string; number: 'fisno' | 'belgeno2' };
  /** Parameter that says whether to ask for a print after saving. */
  printQuestionParameter?: string;
  maxLinesParameter?: string;
  numberParameter?: string;
  /** `turkodu` of the special codes, by side. */
  specialCodeKinds?: Record<Side, string>;
  subKinds: DocumentSubKind[];
}

const FAT: DocumentSubKind[] = [
  {
    turu: '1',
    name: 'Mal Alım',
    side: 'A',
    group: 'alacak',
    addRight: 'scf.scf2220.02.00.00',
    billedDispatchNotes: ['1', '12'],
  },
  {
    turu: '4',
    name: 'Alınan Hizmet',
    side: 'A',
    group: 'alacak',
    addRight: 'scf.scf2220.02.00.01',
    service: true,
  },
  {
    turu: '6',
    name: 'Alım İade',
    side: 'A',
    group: 'borc',
    addRight: 'scf.scf2220.02.00.02',
    returnOf: ['1', '4'],
    billedDispatchNotes: ['6'],
  },
  {
    turu: '9',
    name: 'Alınan Fiyat Farkı',
    side: 'A',
    group: 'alacak',
    addRight: 'scf.scf2220.02.00.03',
    priceDifference: true,
  },
  {
    turu: '15',
    name: 'Müstahsil Makbuzu',
    side: 'A',
    group: 'alacak',
    addRight: 'scf.scf2220.02.00.04',
    withholdsTax: true,
    billedDispatchNotes: ['15'],
  },
  {
    turu: '2',
    name: 'Perakende Satış',
    side: 'S',
    isRetail: true,
    group: 'borc',
    addRight: 'scf.scf2220.02.01.00',
    billedDispatchNotes: ['2', '5', '13'],
  },
  {
    turu: '3',
    name: 'Toptan Satış',
    side: 'S',
    group: 'borc',
    addRight: 'scf.scf2220.02.01.01',
    billedDispatchNotes: ['3', '5'],
  },
  {
    turu: '5',
    name: 'Verilen Hizmet',
    side: 'S',
    group: 'borc',
    addRight: 'scf.scf2220.02.01.04',
    service: true,
  },
  {
    turu: '7',
    name: 'Perakende Satış İade',
    side: 'S',
    isRetail: true,
    group: 'alacak',
    addRight: 'scf.scf2220.02.01.02',
    returnOf: ['2', '3', '5'],
    billedDispatchNotes: ['7'],
  },
  {
    turu: '8',
    name: 'Toptan Satış İade',
    side: 'S',
    group: 'alacak',
    addRight: 'scf.scf2220.02.01.03',
    returnOf: ['2', '3', '5'],
    billedDispatchNotes: ['8'],
  },
  {
    turu: '10',
    name: 'Verilen Fiyat Farkı',
    side: 'S',
    group: 'borc',
    addRight: 'scf.scf2220.02.01.05',
    priceDifference: true,
  },
];

const IRS: DocumentSubKind[] = [
  { turu: '1', name: 'Mal Alım', side: 'A', group: 'alacak', addRight: 'scf.scf2210.02.00.00' },
  { turu: '4', name: 'Konsinye Giriş', side: 'A', group: 'alacak', addRight: 'scf.scf2210.02.00.01' },
  {
    turu: '6',
    name: 'Mal Alım İade',
    side: 'A',
    group: 'borc',
    addRight: 'scf.scf2210.02.00.02',
    returnOf: ['1'],
  },
  {
    turu: '9',
    name: 'Konsinye Giriş İade',
    side: 'A',
    group: 'borc',
    addRight: 'scf.scf2210.02.00.03',
    returnOf: ['4'],
  },
  { turu: '12', name: 'Özel Giriş', side: 'A', group: 'alacak', addRight: 'scf.scf2210.02.00.04' },
  { turu: '15', name: 'Müstahsil', side: 'A', group: 'alacak', addRight: 'scf.scf2210.02.00.05' },
  {
    turu: '2',
    name: 'Perakende Satış',
    side: 'S',
    group: 'borc',
    addRight: 'scf.scf2210.02.01.00',
  },
  {
    turu: '3',
    name: 'Toptan Satış',
    side: 'S',
    group: 'borc',
    addRight: 'scf.scf2210.02.01.01',
  },
  {
    turu: '5',
    name: 'Konsinye Çıkış',
    side: 'S',
    group: 'borc',
    addRight: 'scf.scf2210.02.01.02',
  },
  {
    turu: '7',
    name: 'Perakende Satış İade',
    side: 'S',
    group: 'alacak',
    addRight: 'scf.scf2210.02.01.03',
    returnOf: ['2', '3'],
  },
  {
    turu: '8',
    name: 'Toptan Satış İade',
    side: 'S',
    group: 'alacak',
    addRight: 'scf.scf2210.02.01.04',
    returnOf: ['2', '3'],
  },
  {
    turu: '11',
    name: 'Konsinye Çıkış İade',
    side: 'S',
    group: 'alacak',
    addRight: 'scf.scf2210.02.01.05',
    returnOf: ['5'],
  },
  {
    turu: '13',
    name: 'Özel Çıkış',
    side: 'S',
    group: 'borc',
    addRight: 'scf.scf2210.02.01.06',
  },
];

const MAL: DocumentSubKind[] = [
  { turu: '1', name: 'Depo Fişi (Transfer)', addRight: 'scf.scf2700.02.00', goods: 'out' },
  { turu: '2', name: 'Üretimden Giriş Fişi', addRight: 'scf.scf2700.02.01', goods: 'in' },
  { turu: '3', name: 'Sarf Fişi', addRight: 'scf.scf2700.02.02', goods: 'out' },
  { turu: '4', name: 'Fire Fişi', addRight: 'scf.scf2700.02.03', goods: 'out' },
  { turu: '5', name: 'Devir Fişi', addRight: 'scf.scf2700.02.04', goods: 'in' },
  { turu: '6', name: 'Sayım Fazlası Fişi', addRight: 'scf.scf2700.02.05', goods: 'in' },
  { turu: '7', name: 'Sayım Eksiği Fişi', addRight: 'scf.scf2700.02.06', goods: 'out' },
  { turu: '8', name: 'Sair Giriş', addRight: 'scf.scf2700.02.07', goods: 'in' },
  { turu: '9', name: 'Sair Çıkış', addRight: 'scf.scf2700.02.08', goods: 'out' },
  { turu: '10', name: 'Maliyet Farkı Giriş' },
  { turu: '11', name: 'Maliyet Farkı Çıkış' },
];

for (const kind of [...FAT, ...IRS]) kind.serialsOnLine = kind.group === 'alacak';

export const documentKinds: Record<SifType, DocumentKind> = {
  TEK: {
    type: 'TEK',
    table: 'scf_teklif',
    template: 'teklif',
    title: 'Teklif',
    viewAmountsRight: 'gen.scf.scf2100.04',
    changePricesRights: ['gen.scf.scf2000.05', 'gen.scf.scf2000.15'],
    changeDiscountsRight: 'gen.scf.scf3000.04',
    report: { code: 'scf2201d', title: 'Teklif Fişi', quickTitle: 'Teklif Fişi', number: 'fisno' },
    printQuestionParameter: 'mob.yazdirma.teklif',
    numberParameter: 'scf.belgeno.teklif',
    specialCodeKinds: { S: 'VT', A: 'AT' },
    subKinds: [
      {
        turu: '1',
        name: 'Verilen',
        side: 'S',
        group: 'borc',
        addRight: 'scf.scf2500.02.00',
        serialsOnLine: true,
      },
      { turu: '2', name: 'Alınan', side: 'A', group: 'alacak', addRight: 'scf.scf2500.02.01' },
    ],
  },
  SIP: {
    type: 'SIP',
    table: 'scf_siparis',
    template: 'siparis',
    title: 'Sipariş',
    viewAmountsRight: 'gen.scf.scf2100.03',
    changePricesRights: ['gen.scf.scf2000.01', 'gen.scf.scf2000.11'],
    changeDiscountsRight: 'gen.scf.scf3000.01',
    // "Sirapiş" is how the system has always named the printed file.
    report: { code: 'scf2201b', title: 'Sipariş Fişi', quickTitle: 'Sirapiş Fişi', number: 'fisno' },
    printQuestionParameter: 'mob.yazdirma.siparis',
    maxLinesParameter: 'scf.siparis.maxkalem',
    numberParameter: 'scf.belgeno.siparis',
    specialCodeKinds: { A: 'VS', S: 'AS' },
    subKinds: [
      {
        turu: '1',
        name: 'Verilen',
        side: 'A',
        group: 'alacak',
        addRight: 'scf.scf2200.02.00',
        serialsOnLine: true,
      },
      {
        turu: '2',
        name: 'Alınan',
        side: 'S',
        group: 'borc',
        addRight: 'scf.scf2200.02.01',
      },
    ],
  },
  IRS: {
    type: 'IRS',
    table: 'scf_irsaliye',
    template: 'irsaliye',
    title: 'İrsaliye',
    viewAmountsRight: 'gen.scf.scf2100.02',
    changePricesRights: ['gen.scf.scf2000.02', 'gen.scf.scf2000.12'],
    changeDiscountsRight: 'gen.scf.scf3000.02',
    report: { code: 'scf2201a', title: 'İrsaliye Fişi', quickTitle: 'İrsaliye Fişi', number: 'fisno' },
    printQuestionParameter: 'mob.yazdirma.irsaliye',
    maxLinesParameter: 'scf.irsaliye.satis.maxkalem',
    numberParameter: 'scf.belgeno.irsaliye',
    specialCodeKinds: { A: 'AI', S: 'SI' },
    subKinds: IRS,
  },
  FAT: {
    type: 'FAT',
    table: 'scf_fatura',
    template: 'fatura',
    title: 'Fatura',
    viewAmountsRight: 'gen.scf.scf2100.01',
    changePricesRights: ['gen.scf.scf2000.03', 'gen.scf.scf2000.13'],
    changeDiscountsRight: 'gen.scf.scf3000.03',
    report: { code: 'scf2201c', title: 'Fatura Fişi', quickTitle: 'Fatura Fişi', number: 'belgeno2' },
    printQuestionParameter: 'mob.yazdirma.fatura',
    maxLinesParameter: 'scf.fatura.satis.maxkalem',
    numberParameter: 'scf.belgeno.fatura',
    specialCodeKinds: { A: 'AF', S: 'SF' },
    subKinds: FAT,
  },
  MAL: {
    type: 'MAL',
    table: 'scf_malzeme_fisi',
    template: 'malzeme_fisi',
    title: 'Malzeme Fişi',
    viewAmountsRight: 'gen.scf.scf2100.06',
    changePricesRights: ['gen.scf.scf2000.04', 'gen.scf.scf2000.04'],
    report: { code: 'scf2701a', title: 'Malzeme Fişi', quickTitle: 'Malzeme Fişi', number: 'fisno' },
    printQuestionParameter: 'mob.yazdirma.malzemefisi',
    numberParameter: 'scf.belgeno.malzemefisi',
    subKinds: MAL,
  },
  TLP: {
    type: 'TLP',
    table: 'scf_talep',
    template: 'talep',
    title: 'Talep',
    viewAmountsRight: 'gen.scf.scf2100.05',
    changePricesRights: ['gen.scf.scf2000.16', 'gen.scf.scf2000.16'],
    numberParameter: 'scf.belgeno.talep',
    subKinds: [],
  },
  TSL: {
    type: 'TSL',
    table: 'scf_teslimat_fisi',
    template: 'teslimat_fisi',
    title: 'Teslimat Fişi',
    report: { code: 'scf2521a', title: 'Teslimat', quickTitle: 'Teslimat', number: 'fisno' },
    printQuestionParameter: 'mob.yazdirma.teslimatfisi',
    subKinds: [
      { turu: '1', name: 'Verilen Sipariş', side: 'A', goods: 'in' },
      { turu: '2', name: 'Alınan Sipariş', side: 'S', goods: 'out' },
    ],
  },
};

/** Finds a kind of invoice, order … by its code. Undefined if there is none. */
export const findSubKind = (type: SifType, turu: unknown): DocumentSubKind | undefined =>
  documentKinds[type]?.subKinds.find(kind => kind.turu === String(turu ?? ''));

/**
 * Returns whether goods leave the company's warehouse with a document ("out", also for a transfer) or come in. For an
 * order or offer: which way they will go. Undefined for services, price differences, requests, delivery slips and
 * unknown kinds.
 */
export function goodsDirection(type: SifType, turu: unknown): 'in' | 'out' | undefined {
  const kind = findSubKind(type, turu);
  if (!kind || kind.service || kind.priceDifference) return undefined;
  if (kind.goods || !kind.group) return kind.goods;
  return kind.group === 'borc' ? 'out' : 'in';
}

/** Returns whether a document of this type changes the stock by itself. Orders, offers and requests don't. */
export const movesStock = (type: SifType): boolean => ['FAT', 'IRS', 'MAL'].includes(type);

/** Returns the codes of all kinds that match, such as `subKindCodes('FAT', { side: 'S' })` for sales invoices. */
export const subKindCodes = (type: SifType, filter: Partial<DocumentSubKind>): string[] =>
  documentKinds[type].subKinds
    .filter(kind =>
      Object.entries(filter).every(([name, value]) => kind[name as keyof DocumentSubKind] === value),
    )
    .map(kind => kind.turu);

/** Returns which service cards fit a document: "V" given, "A" received. */
export const serviceCardKind = (type: SifType, turu: unknown): 'V' | 'A' =>
  findSubKind(type, turu)?.side === 'A' ? 'A' : 'V';

/** Returns whether a document of this kind can contain services only. */
export const isServiceOnly = (type: SifType, turu: unknown): boolean => !!findSubKind(type, turu)?.service;

/** Fields that are hidden from users who may not see amounts. */
export const LINE_AMOUNT_FIELDS = [
  'birimfiyati',
  'yerelbirimfiyati',
  'anabirimfiyati',
  'tutari',
  'indirimtutari',
  'kdvtutari',
  'kdvtevkifattutari',
  'sontutaryerel',
  'sontutardovizli',
  'ovtutartutari',
  'ovtutartutari2',
  'ovkdvtutar',
  'ovtoplamtutari',
];

export const ACCEPTED = 'KABUL';
/** States of a request in its list, in `onaybilgi` and `siparisbilgi`, in which it can become an order. */
export const APPROVED_REQUEST = 'Onaylandı';
export const UNORDERED_REQUEST = 'Sipariş Yok';
