/**
 * The commercial documents, as data: no rule elsewhere repeats a kind in code. This file imports nothing,
 * so that the demo server reads the same table.
 */
export type SifType = 'TEK' | 'SIP' | 'IRS' | 'FAT' | 'MAL' | 'TLP' | 'TSL';

/** A: purchase, S: sales. */
export type Side = 'A' | 'S';

export interface SubKind {
  /** `turu` of a document and `sifTur` of its screen. */
  turu: string;
  name: string;
  side?: Side;
  /** Debit documents bring the company something to claim, credit documents something to pay. */
  group?: 'borc' | 'alacak';
  /** The right to add such a document. */
  add?: string;
  /** Over the counter: money changes hands with the goods. */
  retail?: boolean;
  /** Only services: no stock can be entered. */
  service?: boolean;
  /** Price difference: a line has neither unit, quantity nor unit price. */
  priceDifference?: boolean;
  /** Takes goods back that left (or came) with documents of these kinds. */
  returnOf?: string[];
  /** Its seller has no books: the buyer withholds his tax, which nobody else would pay. */
  withheld?: boolean;
  /** Goods leave the warehouse by it: the user's favourite entry mode of the barcode bar applies. */
  outgoing?: boolean;
  /** Serials and lots are entered on the line, not on the barcode bar. */
  serialsOnLine?: boolean;
  /** An invoice of this kind takes over dispatch notes of these kinds. What came back isn't billed: its own invoice credits it. */
  dispatchNotes?: string[];
}

export interface DocumentKind {
  type: SifType;
  /** Table of the header and prefix of its field names; the lines' prefix is this with "_kalemi". */
  tag: string;
  /** End of the screen template's name. */
  template: string;
  title: string;
  /** Right to see amounts. */
  amounts?: string;
  /** Right to change prices and footer items: debit side, credit side. */
  prices?: [debit: string, credit: string];
  /** Right to change discounts. */
  discounts?: string;
  report?: { code: string; title: string; quickTitle: string; number: 'fisno' | 'belgeno2' };
  /** Parameter that switches the report question off. */
  printing?: string;
  maxLines?: string;
  numberParameter?: string;
  /** `turkodu` of the special codes, by side. */
  codes?: Record<Side, string>;
  kinds: SubKind[];
}

const FAT: SubKind[] = [
  {
    turu: '1',
    name: 'Mal Alım',
    side: 'A',
    group: 'alacak',
    add: 'scf.scf2220.02.00.00',
    dispatchNotes: ['1', '12'],
  },
  {
    turu: '4',
    name: 'Alınan Hizmet',
    side: 'A',
    group: 'alacak',
    add: 'scf.scf2220.02.00.01',
    service: true,
  },
  {
    turu: '6',
    name: 'Alım İade',
    side: 'A',
    group: 'borc',
    add: 'scf.scf2220.02.00.02',
    returnOf: ['1', '4'],
    dispatchNotes: ['6'],
  },
  {
    turu: '9',
    name: 'Alınan Fiyat Farkı',
    side: 'A',
    group: 'alacak',
    add: 'scf.scf2220.02.00.03',
    priceDifference: true,
  },
  {
    turu: '15',
    name: 'Müstahsil Makbuzu',
    side: 'A',
    group: 'alacak',
    add: 'scf.scf2220.02.00.04',
    withheld: true,
    dispatchNotes: ['15'],
  },
  {
    turu: '2',
    name: 'Perakende Satış',
    side: 'S',
    retail: true,
    group: 'borc',
    add: 'scf.scf2220.02.01.00',
    outgoing: true,
    dispatchNotes: ['2', '5', '13'],
  },
  {
    turu: '3',
    name: 'Toptan Satış',
    side: 'S',
    group: 'borc',
    add: 'scf.scf2220.02.01.01',
    outgoing: true,
    dispatchNotes: ['3', '5'],
  },
  {
    turu: '5',
    name: 'Verilen Hizmet',
    side: 'S',
    group: 'borc',
    add: 'scf.scf2220.02.01.04',
    outgoing: true,
    service: true,
  },
  {
    turu: '7',
    name: 'Perakende Satış İade',
    side: 'S',
    retail: true,
    group: 'alacak',
    add: 'scf.scf2220.02.01.02',
    returnOf: ['2', '3', '5'],
    dispatchNotes: ['7'],
  },
  {
    turu: '8',
    name: 'Toptan Satış İade',
    side: 'S',
    group: 'alacak',
    add: 'scf.scf2220.02.01.03',
    returnOf: ['2', '3', '5'],
    dispatchNotes: ['8'],
  },
  {
    turu: '10',
    name: 'Verilen Fiyat Farkı',
    side: 'S',
    group: 'borc',
    add: 'scf.scf2220.02.01.05',
    outgoing: true,
    priceDifference: true,
  },
];

const IRS: SubKind[] = [
  { turu: '1', name: 'Mal Alım', side: 'A', group: 'alacak', add: 'scf.scf2210.02.00.00' },
  { turu: '4', name: 'Konsinye Giriş', side: 'A', group: 'alacak', add: 'scf.scf2210.02.00.01' },
  {
    turu: '6',
    name: 'Mal Alım İade',
    side: 'A',
    group: 'borc',
    add: 'scf.scf2210.02.00.02',
    returnOf: ['1'],
  },
  {
    turu: '9',
    name: 'Konsinye Giriş İade',
    side: 'A',
    group: 'borc',
    add: 'scf.scf2210.02.00.03',
    returnOf: ['4'],
  },
  { turu: '12', name: 'Özel Giriş', side: 'A', group: 'alacak', add: 'scf.scf2210.02.00.04' },
  { turu: '15', name: 'Müstahsil', side: 'A', group: 'alacak', add: 'scf.scf2210.02.00.05' },
  {
    turu: '2',
    name: 'Perakende Satış',
    side: 'S',
    group: 'borc',
    add: 'scf.scf2210.02.01.00',
    outgoing: true,
  },
  { turu: '3', name: 'Toptan Satış', side: 'S', group: 'borc', add: 'scf.scf2210.02.01.01', outgoing: true },
  {
    turu: '5',
    name: 'Konsinye Çıkış',
    side: 'S',
    group: 'borc',
    add: 'scf.scf2210.02.01.02',
    outgoing: true,
  },
  {
    turu: '7',
    name: 'Perakende Satış İade',
    side: 'S',
    group: 'alacak',
    add: 'scf.scf2210.02.01.03',
    returnOf: ['2', '3'],
  },
  {
    turu: '8',
    name: 'Toptan Satış İade',
    side: 'S',
    group: 'alacak',
    add: 'scf.scf2210.02.01.04',
    returnOf: ['2', '3'],
  },
  {
    turu: '11',
    name: 'Konsinye Çıkış İade',
    side: 'S',
    group: 'alacak',
    add: 'scf.scf2210.02.01.05',
    returnOf: ['5'],
  },
  { turu: '13', name: 'Özel Çıkış', side: 'S', group: 'borc', add: 'scf.scf2210.02.01.06', outgoing: true },
];

const MAL: SubKind[] = [
  { turu: '1', name: 'Depo Fişi (Transfer)', add: 'scf.scf2700.02.00', outgoing: true },
  { turu: '2', name: 'Üretimden Giriş Fişi', add: 'scf.scf2700.02.01' },
  { turu: '3', name: 'Sarf Fişi', add: 'scf.scf2700.02.02', outgoing: true },
  { turu: '4', name: 'Fire Fişi', add: 'scf.scf2700.02.03', outgoing: true },
  { turu: '5', name: 'Devir Fişi', add: 'scf.scf2700.02.04' },
  { turu: '6', name: 'Sayım Fazlası Fişi', add: 'scf.scf2700.02.05' },
  { turu: '7', name: 'Sayım Eksiği Fişi', add: 'scf.scf2700.02.06', outgoing: true },
  { turu: '8', name: 'Sair Giriş', add: 'scf.scf2700.02.07' },
  { turu: '9', name: 'Sair Çıkış', add: 'scf.scf2700.02.08', outgoing: true },
  { turu: '10', name: 'Maliyet Farkı Giriş' },
  { turu: '11', name: 'Maliyet Farkı Çıkış' },
];

for (const kind of [...FAT, ...IRS]) kind.serialsOnLine = kind.group === 'alacak';

export const documentKinds: Record<SifType, DocumentKind> = {
  TEK: {
    type: 'TEK',
    tag: 'scf_teklif',
    template: 'teklif',
    title: 'Teklif',
    amounts: 'gen.scf.scf2100.04',
    prices: ['gen.scf.scf2000.05', 'gen.scf.scf2000.15'],
    discounts: 'gen.scf.scf3000.04',
    report: { code: 'scf2201d', title: 'Teklif Fişi', quickTitle: 'Teklif Fişi', number: 'fisno' },
    printing: 'mob.yazdirma.teklif',
    numberParameter: 'scf.belgeno.teklif',
    codes: { S: 'VT', A: 'AT' },
    kinds: [
      {
        turu: '1',
        name: 'Verilen',
        side: 'S',
        group: 'borc',
        add: 'scf.scf2500.02.00',
        outgoing: true,
        serialsOnLine: true,
      },
      { turu: '2', name: 'Alınan', side: 'A', group: 'alacak', add: 'scf.scf2500.02.01' },
    ],
  },
  SIP: {
    type: 'SIP',
    tag: 'scf_siparis',
    template: 'siparis',
    title: 'Sipariş',
    amounts: 'gen.scf.scf2100.03',
    prices: ['gen.scf.scf2000.01', 'gen.scf.scf2000.11'],
    discounts: 'gen.scf.scf3000.01',
    // "Sirapiş" is how the system has always named the printed file.
    report: { code: 'scf2201b', title: 'Sipariş Fişi', quickTitle: 'Sirapiş Fişi', number: 'fisno' },
    printing: 'mob.yazdirma.siparis',
    maxLines: 'scf.siparis.maxkalem',
    numberParameter: 'scf.belgeno.siparis',
    codes: { A: 'VS', S: 'AS' },
    kinds: [
      {
        turu: '1',
        name: 'Verilen',
        side: 'A',
        group: 'alacak',
        add: 'scf.scf2200.02.00',
        serialsOnLine: true,
      },
      { turu: '2', name: 'Alınan', side: 'S', group: 'borc', add: 'scf.scf2200.02.01', outgoing: true },
    ],
  },
  IRS: {
    type: 'IRS',
    tag: 'scf_irsaliye',
    template: 'irsaliye',
    title: 'İrsaliye',
    amounts: 'gen.scf.scf2100.02',
    prices: ['gen.scf.scf2000.02', 'gen.scf.scf2000.12'],
    discounts: 'gen.scf.scf3000.02',
    report: { code: 'scf2201a', title: 'İrsaliye Fişi', quickTitle: 'İrsaliye Fişi', number: 'fisno' },
    printing: 'mob.yazdirma.irsaliye',
    maxLines: 'scf.irsaliye.satis.maxkalem',
    numberParameter: 'scf.belgeno.irsaliye',
    codes: { A: 'AI', S: 'SI' },
    kinds: IRS,
  },
  FAT: {
    type: 'FAT',
    tag: 'scf_fatura',
    template: 'fatura',
    title: 'Fatura',
    amounts: 'gen.scf.scf2100.01',
    prices: ['gen.scf.scf2000.03', 'gen.scf.scf2000.13'],
    discounts: 'gen.scf.scf3000.03',
    report: { code: 'scf2201c', title: 'Fatura Fişi', quickTitle: 'Fatura Fişi', number: 'belgeno2' },
    printing: 'mob.yazdirma.fatura',
    maxLines: 'scf.fatura.satis.maxkalem',
    numberParameter: 'scf.belgeno.fatura',
    codes: { A: 'AF', S: 'SF' },
    kinds: FAT,
  },
  MAL: {
    type: 'MAL',
    tag: 'scf_malzeme_fisi',
    template: 'malzeme_fisi',
    title: 'Malzeme Fişi',
    amounts: 'gen.scf.scf2100.06',
    prices: ['gen.scf.scf2000.04', 'gen.scf.scf2000.04'],
    report: { code: 'scf2701a', title: 'Malzeme Fişi', quickTitle: 'Malzeme Fişi', number: 'fisno' },
    printing: 'mob.yazdirma.malzemefisi',
    numberParameter: 'scf.belgeno.malzemefisi',
    kinds: MAL,
  },
  TLP: {
    type: 'TLP',
    tag: 'scf_talep',
    template: 'talep',
    title: 'Talep',
    amounts: 'gen.scf.scf2100.05',
    prices: ['gen.scf.scf2000.16', 'gen.scf.scf2000.16'],
    numberParameter: 'scf.belgeno.talep',
    kinds: [],
  },
  TSL: {
    type: 'TSL',
    tag: 'scf_teslimat_fisi',
    template: 'teslimat_fisi',
    title: 'Teslimat Fişi',
    report: { code: 'scf2521a', title: 'Teslimat', quickTitle: 'Teslimat', number: 'fisno' },
    printing: 'mob.yazdirma.teslimatfisi',
    kinds: [
      { turu: '1', name: 'Verilen Sipariş', side: 'A' },
      { turu: '2', name: 'Alınan Sipariş', side: 'S' },
    ],
  },
};

export const subKind = (type: SifType, turu: unknown): SubKind | undefined =>
  documentKinds[type]?.kinds.find(kind => kind.turu === String(turu ?? ''));

/** The codes of a type's sub-kinds that fit, in the table's order: `turuList('FAT', { side: 'S' })`. */
export const turuList = (type: SifType, like: Partial<SubKind>): string[] =>
  documentKinds[type].kinds
    .filter(kind => Object.entries(like).every(([name, value]) => kind[name as keyof SubKind] === value))
    .map(kind => kind.turu);

/** `hizmetkartturu` of the service cards that fit a document: V given, A received. */
export const serviceCardKind = (type: SifType, turu: unknown): 'V' | 'A' =>
  subKind(type, turu)?.side === 'A' ? 'A' : 'V';

export const isServiceOnly = (type: SifType, turu: unknown): boolean => !!subKind(type, turu)?.service;

/** Amount fields, empty or hidden for whoever may not see amounts. */
export const lineAmounts = [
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

export const acceptedApproval = 'KABUL';
/** States of a request in its list, `onaybilgi` and `siparisbilgi`: it may become an order. */
export const approvedRequest = 'Onaylandı';
export const unorderedRequest = 'Sipariş Yok';
