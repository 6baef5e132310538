import { isSet } from '@/core/flags';
import { type Io, inPeriod, outside } from '@/framework/io';
import type { Action, Ctx, Row } from '@/framework/list/types';
import { reportOn } from '@/framework/records/entries';
import { type Picture, showPicture } from '@/framework/records/picture';

type Company = Pick<Io, 'session'>;

const INVOICE = 'scf2201c';

const begins = (row: Row, field: string, word: string) => String(row[field] ?? '').startsWith(word);

const INVOICES = [
  ['E Fatura', 'scf.fatura.efaturaxsltyazdirma', 'efatura'],
  ['E Arşiv', 'scf.fatura.earsivxsltyazdirma', 'earsiv'],
  ['E Müstahsil', 'scf.fatura.emustahsilxsltyazdirma', 'emustahsil'],
] as const;
const INVOICE_KINDS = ['1', '2', '3', '5', '6', '10', '15'];
const NOTE_KINDS = ['2', '3', '5', '6', '13'];

/** What the company prints in place of the invoice's report, if anything. */
function pictureOfInvoice(row: Row, { session }: Company): Picture | undefined {
  const found = INVOICES.find(([word]) => begins(row, 'efaturasenaryosu_txt', word));
  if (!found || !INVOICE_KINDS.includes(String(row.turu)) || !isSet(session().par(found[1])))
    return undefined;
  const params = { faturano: row.belgeno2, type: found[2], format_type: 'pdf' };
  return {
    method: 'efa_fatura_goruntule',
    params,
    number: row.belgeno2,
    name: 'E-Fatura',
    subject: 'scf02387',
    report: 'scf2220',
  };
}

function pictureOfNote(row: Row, { session }: Company): Picture | undefined {
  if (!isSet(session().par('scf.irsaliye.eirsaliyexsltyazdirma'))) return undefined;
  if (!begins(row, 'eirsaliyesenaryosu_txt', 'E İrsaliye') || !NOTE_KINDS.includes(String(row.turu)))
    return undefined;
  const params = { irsaliyeno: row.belgeno2, type: 'eirsaliye', format_type: 'pdf' };
  return {
    method: 'efa_irsaliye_goruntule',
    params,
    number: row.belgeno2,
    name: 'E-İrsaliye',
    subject: 'scf03461',
    report: 'scf2210',
  };
}

async function printInvoice(row: Row, c: Ctx, key: string): Promise<void> {
  const io = inPeriod(outside, c.period);
  const picture = pictureOfInvoice(row, io);
  if (picture) {
    if (!(await showPicture(picture, row, io)))
      io.say('E-Fatura/E-Arşiv/E-Müstahsil Faturası Bulunamadı!', 'Error');
    return;
  }
  if ((row.efaturasenaryosu_txt ?? '-') !== '-') io.say('scf02427', 'Warning');
  reportOn(INVOICE, 'Fatura', true, { field: 'belgeno2', key }).run(row, c);
}

/** `key`: where the row keeps the invoice's key. */
export const invoiceEntry = (key = '_key'): Action => ({
  key: 'fatura',
  text: 'Fatura',
  right: 'scf.scf2220.01',
  report: INVOICE,
  run: (row, c) => printInvoice(row, c, key),
});

/** Where the picture can't be had, the report is still better than nothing. */
export async function printNote(row: Row, c: Ctx): Promise<void> {
  const io = inPeriod(outside, c.period);
  const picture = pictureOfNote(row, io);
  if (picture && (await showPicture(picture, row, io))) return;
  if (picture || (row.eirsaliyesenaryosu_txt ?? '-') !== '-') io.say('scf03105', 'Error');
  reportOn('scf2201a', 'İrsaliye', true).run(row, c);
}
