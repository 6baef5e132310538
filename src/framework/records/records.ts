import { documentKinds, findSubKind, type SifType } from '@/core/documentKinds';
import { isYes } from '@/core/flags';
import { hasKey } from '@/core/keys';
import type { RecordForm, RecordLock, Row } from '../list/types';
import {
  accepted,
  accounted,
  accountSlipLocks,
  cancelled,
  closed,
  delivered,
  invoiced,
  invoicedSlip,
  linkedToService,
  lockedSlip,
  offerLocks,
  orderLocks,
} from './locks';

const rights = (list: string) => ({ view: `${list}.01`, change: `${list}.03` });

const document = (sifType: SifType, list: string, locks: RecordLock[] = []): RecordForm => ({
  screen: 'Scf2201',
  title: documentKinds[sifType].title,
  rights: rights(list),
  changeApprovedRight: `${list}.05`,
  changeLockedRight: `${list}.06`,
  locks,
  addRight: row => findSubKind(sifType, row.turu)?.addRight,
  parameters: row => ({ sifTur: row?.turu, sifType }),
});

/** `parameter`: how the form calls the kind of slip. */
const slip = (screen: string, title: string, list: string, parameter = 'fisTur'): RecordForm => ({
  screen,
  title,
  rights: rights(list),
  parameters: row => ({ [parameter]: row?.turu }),
});

const plain = (screen: string, title: string, list: string): RecordForm => ({
  screen,
  title,
  rights: rights(list),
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

/** Slips of customers that can be entered, by their `turu`, in the order of their rights. */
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
/** Right to add a slip of this kind. */
export const accountSlipRight = (turu: string): string | undefined =>
  accountSlipNames[turu] && `scf.scf1300.02.0${Object.keys(accountSlipNames).indexOf(turu)}`;

/** What can be entered here: the payroll's code, its name, and the kind of its cheques or bonds. */
export const payrolls: readonly { turu: string; title: string; kalemturu: string }[] = [
  { turu: 'CG', title: 'Çek Giriş', kalemturu: 'CEK_MST' },
  { turu: 'CC_CH', title: 'Çek Çıkış - Cari Hesaba', kalemturu: 'CEK_KND' },
  { turu: 'SG', title: 'Senet Giriş', kalemturu: 'SNT_MST' },
  { turu: 'SC_CH', title: 'Senet Çıkış - Cari Hesaba', kalemturu: 'SNT_KND' },
];
const payrollOf = (turu: unknown) => payrolls.find(one => one.turu === turu);

/** Invoices that are paid out of the cash box, or into it: their kinds, each with its own right to add one. */
export const cashInvoices = new Map(
  ['1', '4', '6', '7', '8', '2', '3', '5'].map((turu, at) => [turu, `scf.scf3100.02.03.0${at}`]),
);

/**
 * The kinds of records that lists of several areas open: each with its form, its rights, and why it may be closed to
 * changes. The own list of a kind names it as its `record`, so every road to it obeys the same rules.
 */
export const records = {
  invoice: {
    ...document('FAT', 'scf.scf2220', [cancelled, accounted]),
    parameters: row => ({
      sifTur: row?.turu,
      sifType: 'FAT',
      isKasaFisi: row?.kasa === 'K' || hasKey(row?._key_scf_kasafisi),
    }),
  },
  dispatchNote: document('IRS', 'scf.scf2210', [cancelled, accounted, invoiced, linkedToService]),
  order: document('SIP', 'scf.scf2200', orderLocks),
  offer: document('TEK', 'scf.scf2500', offerLocks),
  request: document('TLP', 'scf.scf2250'),
  delivery: document('TSL', 'scf.scf2520', [delivered, invoicedSlip]),
  materialSlip: document('MAL', 'scf.scf2700', [accounted, linkedToService]),
  accountSlip: {
    ...slip('Scf1301', 'Cari Hesap Fişi', 'scf.scf1300'),
    kindTitle: ({ fisTur }) => accountSlipNames[String(fisTur)],
    addRight: row => accountSlipRight(row.turu),
    changeLockedRight: 'scf.scf1300.05',
    locks: accountSlipLocks,
  },
  cashSlip: {
    ...slip('Scf3101', 'Kasa Fişi', 'scf.scf3100', 'fisTuru'),
    locks: [closed(row => isYes(row.kilitli))],
  },
  exchange: { ...plain('Scf3201', 'Döviz İşlemi', 'scf.scf3200'), addRight: () => 'scf.scf3200.02' },
  bankSlip: {
    ...slip('Bcs1101', 'Banka Fişi Bilgileri', 'bcs.bcs1100'),
    changeLockedRight: 'bcs.bcs1100.05',
    locks: [lockedSlip],
  },
  cheque: plain('Bcs2001', 'Çek-Senet', 'bcs.bcs2000'),
  /** Cheques and bonds that came in or went out together. They are passed on by now: nothing of it can be changed. */
  payroll: {
    ...plain('Bcs2101', 'Çek-Senet Bordrosu', 'bcs.bcs2100'),
    locks: [closed(() => true)],
    parameters: row => ({ turu: row?.turu, kalemturu: payrollOf(row?.turu)?.kalemturu ?? '' }),
  },
  voucher: {
    ...plain('Muh1201', 'Muhasebe Fişi Bilgileri', 'muh.muh1200'),
    parameters: row => ({ fisTur: voucherNames[row?.turu], fisTurNoSend: row?.turu }),
    kindTitle: ({ fisTur }) => fisTur as string | undefined,
  },
  projectSlip: plain('Prj3001', 'Proje İşlem Fişi', 'prj.prj3000'),
  workOrder: plain('Ure3101', 'İş Emri', 'ure.ure3100'),
  task: plain('Gts1001', 'Görev Tanımı', 'gts.gts1000'),
  meetingNote: plain('Gts2001', 'Görüşme Notları', 'gts.gts2000'),
  opportunity: plain('Miy1101', 'Fırsat', 'miy.miy1100'),
  serviceForm: plain('Shy1001', 'Servis Formu', 'shy.shy1000'),
} satisfies Record<string, RecordForm>;

/** What an open document says by itself of who may change it. How much of an order has left only lists work out. */
export const openDocuments: Record<SifType, RecordForm> = {
  FAT: records.invoice,
  IRS: records.dispatchNote,
  SIP: { ...records.order, locks: [accepted] },
  TEK: records.offer,
  TLP: records.request,
  TSL: records.delivery,
  MAL: records.materialSlip,
};

export const payrollTitle = (turu: unknown): string => payrollOf(turu)?.title ?? records.payroll.title;

/** The record that a row only points to: its key stands in the first of these fields that is set. */
export const behind = (record: RecordForm, ...keys: string[]): RecordForm => ({
  ...record,
  recordOfRow: (row: Row) => ({ ...row, _key: keys.map(name => row[name]).find(hasKey) ?? row._key }),
});
