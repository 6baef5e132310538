import { documentKinds, findSubKind, type SifType } from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { hasKey } from '@/core/keys';
import type { RecordForm, RecordLock, Row } from '@/framework/list/types';
import {
  acceptedLock,
  accountedLock,
  accountSlipLocks,
  cancelledLock,
  dispatchedSlipLock,
  invoicedLinesLock,
  invoicedSlipLock,
  lockWhen,
  markedAsLockedLock,
  offerLocks,
  orderLocks,
  serviceFormLock,
} from './recordLocks';

/** Returns the rights to view and change the records of a list. */
const rightsOfList = (listCode: string) => ({ view: `${listCode}.01`, change: `${listCode}.03` });

/**
 * Returns how a type of document is opened from a list: screen, title, rights, locks and parameters. Opens nothing.
 * `listCode`: the code of its list, such as "scf.scf2220", after which the rights are named.
 */
const documentForm = (sifType: SifType, listCode: string, locks: RecordLock[] = []): RecordForm => ({
  screen: 'Scf2201',
  title: documentKinds[sifType].title,
  rights: rightsOfList(listCode),
  changeApprovedRight: `${listCode}.05`,
  changeLockedRight: `${listCode}.06`,
  locks,
  addRight: row => findSubKind(sifType, row.turu)?.addRight,
  parameters: row => ({ sifTur: row?.turu, sifType }),
});

/**
 * Returns how a kind of slip is opened from a list. `listCode`: as for `documentForm`. `kindParameter`: the screen
 * parameter that gets the slip's kind.
 */
const slipForm = (screen: string, title: string, listCode: string, kindParameter = 'fisTur'): RecordForm => ({
  screen,
  title,
  rights: rightsOfList(listCode),
  parameters: row => ({ [kindParameter]: row?.turu }),
});

/** Returns a form without parameters and locks. */
const simpleForm = (screen: string, title: string, listCode: string): RecordForm => ({
  screen,
  title,
  rights: rightsOfList(listCode),
});

/** Kinds of accounting vouchers, by their `turu`. */
export const voucherNames: Record<string, string> = {
  1: 'Mahsup Fişi',
  2: 'Tahsil Fişi',
  3: 'Tediye Fişi',
  4: 'Özel Fiş',
  5: 'Kapanış Fişi',
  6: 'Açılış Fişi',
  7: 'Kur Farkı Fişi',
  8: 'Düzeltme Fişi',
};

/** Kinds of account slips that can be added, by their `turu`. Their order is that of their rights. */
export const accountSlipNames: Record<string, string> = {
  NT: 'Nakit Tahsilat',
  NÖ: 'Nakit Ödeme',
  BD: 'Borç Dekontu',
  AD: 'Alacak Dekontu',
  VF: 'Virman Fişi',
  ÖF: 'Özel Fiş',
  AF: 'Açılış Fişi',
  KK: 'Kredi Kartı Fişi',
  KI: 'Kredi Kartı İade Fişi',
  SK: 'Şirket Kredi Kartı Fişi',
};
/** Returns the right to add an account slip of this kind; undefined for kinds that can't be added. */
export const addAccountSlipRight = (turu: string): string | undefined =>
  accountSlipNames[turu] && `scf.scf1300.02.0${Object.keys(accountSlipNames).indexOf(turu)}`;

/** Kinds of cheque slips that can be added, with the kind of their cheques or bonds. */
export const chequeSlipKinds: readonly { turu: string; title: string; kalemturu: string }[] = [
  { turu: 'CG', title: 'Çek Giriş', kalemturu: 'CEK_MST' },
  { turu: 'CC_CH', title: 'Çek Çıkış - Cari Hesaba', kalemturu: 'CEK_KND' },
  { turu: 'SG', title: 'Senet Giriş', kalemturu: 'SNT_MST' },
  { turu: 'SC_CH', title: 'Senet Çıkış - Cari Hesaba', kalemturu: 'SNT_KND' },
];
const findChequeSlipKind = (turu: unknown) => chequeSlipKinds.find(one => one.turu === turu);

/** Kinds of invoices that can be paid from a cash box, each with the right to add one. */
export const cashInvoiceRights = new Map(
  ['1', '4', '6', '7', '8', '2', '3', '5'].map((turu, at) => [turu, `scf.scf3100.02.03.0${at}`]),
);

/**
 * Forms of the records that lists of several areas open, with their rights and locks. The record's own list uses the
 * same entry, so the same rules hold everywhere.
 */
export const recordForms = {
  invoice: {
    ...documentForm('FAT', 'scf.scf2220', [cancelledLock, accountedLock]),
    parameters: row => ({
      sifTur: row?.turu,
      sifType: 'FAT',
      isKasaFisi: row?.kasa === 'K' || hasKey(row?._key_scf_kasafisi),
    }),
  },
  dispatchNote: documentForm('IRS', 'scf.scf2210', [
    cancelledLock,
    accountedLock,
    invoicedLinesLock,
    serviceFormLock,
  ]),
  order: documentForm('SIP', 'scf.scf2200', orderLocks),
  offer: documentForm('TEK', 'scf.scf2500', offerLocks),
  request: documentForm('TLP', 'scf.scf2250'),
  delivery: documentForm('TSL', 'scf.scf2520', [dispatchedSlipLock, invoicedSlipLock]),
  materialSlip: documentForm('MAL', 'scf.scf2700', [accountedLock, serviceFormLock]),
  accountSlip: {
    ...slipForm('Scf1301', 'Cari Hesap Fişi', 'scf.scf1300'),
    kindTitle: ({ fisTur }) => accountSlipNames[String(fisTur)],
    addRight: row => addAccountSlipRight(row.turu),
    changeLockedRight: 'scf.scf1300.05',
    locks: accountSlipLocks,
  },
  cashSlip: {
    ...slipForm('Scf3101', 'Kasa Fişi', 'scf.scf3100', 'fisTuru'),
    locks: [lockWhen(row => isYes(row.kilitli))],
  },
  exchange: { ...simpleForm('Scf3201', 'Döviz İşlemi', 'scf.scf3200'), addRight: () => 'scf.scf3200.02' },
  bankSlip: {
    ...slipForm('Bcs1101', 'Banka Fişi Bilgileri', 'bcs.bcs1100'),
    changeLockedRight: 'bcs.bcs1100.05',
    locks: [markedAsLockedLock],
  },
  cheque: simpleForm('Bcs2001', 'Çek-Senet', 'bcs.bcs2000'),
  /** Cheques and bonds that came in or went out together. They have been passed on, so the slip can never be changed. */
  chequeSlip: {
    ...simpleForm('Bcs2101', 'Çek-Senet Bordrosu', 'bcs.bcs2100'),
    locks: [lockWhen(() => true)],
    parameters: row => ({ turu: row?.turu, kalemturu: findChequeSlipKind(row?.turu)?.kalemturu ?? '' }),
  },
  voucher: {
    ...simpleForm('Muh1201', 'Muhasebe Fişi Bilgileri', 'muh.muh1200'),
    parameters: row => ({ fisTur: voucherNames[row?.turu], fisTurNoSend: row?.turu }),
    kindTitle: ({ fisTur }) => fisTur as string | undefined,
  },
  projectSlip: simpleForm('Prj3001', 'Proje İşlem Fişi', 'prj.prj3000'),
  workOrder: simpleForm('Ure3101', 'İş Emri', 'ure.ure3100'),
  task: simpleForm('Gts1001', 'Görev Tanımı', 'gts.gts1000'),
  meetingNote: simpleForm('Gts2001', 'Görüşme Notları', 'gts.gts2000'),
  opportunity: simpleForm('Miy1101', 'Fırsat', 'miy.miy1100'),
  serviceForm: simpleForm('Shy1001', 'Servis Formu', 'shy.shy1000'),
} satisfies Record<string, RecordForm>;

/** Forms with the locks that an open document can check itself. Only lists know how much of an order was shipped. */
export const openDocumentForms: Record<SifType, RecordForm> = {
  FAT: recordForms.invoice,
  IRS: recordForms.dispatchNote,
  SIP: { ...recordForms.order, locks: [acceptedLock] },
  TEK: recordForms.offer,
  TLP: recordForms.request,
  TSL: recordForms.delivery,
  MAL: recordForms.materialSlip,
};

/** Returns the title of a kind of cheque slip; a general one for unknown kinds. */
export const chequeSlipTitle = (turu: unknown): string =>
  findChequeSlipKind(turu)?.title ?? recordForms.chequeSlip.title;

/**
 * Returns the form for a record that a list's row only points to. Its key is in the first of `keyFields` that is set.
 */
export const linkedRecordForm = (record: RecordForm, ...keyFields: string[]): RecordForm => ({
  ...record,
  recordOfRow: (row: Row) => ({ ...row, _key: keyFields.map(name => row[name]).find(hasKey) ?? row._key }),
});
