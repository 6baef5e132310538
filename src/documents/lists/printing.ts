import { translate } from '@/core/translate';
import { inPeriod, type World, world } from '@/framework/form/outside';
import type { Ctx, Row } from '@/framework/list/types';
import { reportOn } from '@/framework/records/entries';
import { output } from '@/ui/files/output';

type Company = Pick<World, 'session'>;

/** The legal picture of an electronic document. */
interface Picture {
  method: string;
  params: Row;
  name: string;
  subject: string;
  /** Chooses among the mail templates. */
  report: string;
}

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
  if (!found || !INVOICE_KINDS.includes(String(row.turu)) || session().par(found[1]) !== 'E')
    return undefined;
  const params = { faturano: row.belgeno2, type: found[2], format_type: 'pdf' };
  return { method: 'efa_fatura_goruntule', params, name: 'E-Fatura', subject: 'scf02387', report: 'scf2220' };
}

function pictureOfNote(row: Row, { session }: Company): Picture | undefined {
  if (session().par('scf.irsaliye.eirsaliyexsltyazdirma') !== 'E') return undefined;
  if (!begins(row, 'eirsaliyesenaryosu_txt', 'E İrsaliye') || !NOTE_KINDS.includes(String(row.turu)))
    return undefined;
  const params = { irsaliyeno: row.belgeno2, type: 'eirsaliye', format_type: 'pdf' };
  return {
    method: 'efa_irsaliye_goruntule',
    params,
    name: 'E-İrsaliye',
    subject: 'scf03461',
    report: 'scf2210',
  };
}

/** Rows of lines don't bring the account's address. */
async function addressOf(row: Row, io: World): Promise<string> {
  if (row.__carieposta !== undefined) return row.__carieposta;
  const card = await io.call('scf_carikart_getir', { key: row._key_scf_carikart }, 'scf');
  return (card.state === 'done' && card.reply.result?.eposta) || '';
}

/** False: there is no picture to be had. */
async function show(
  { method, params, name, subject, report }: Picture,
  row: Row,
  io: World,
): Promise<boolean> {
  io.say(`${translate._(name)} ${translate._('Yükleniyor')} ...`, 'Info');
  const outcome = await io.call(method, { params }, 'efa');
  const pdf = outcome.state === 'done' && outcome.reply.result;
  if (!pdf) return false;
  io.say(' Rapor getirildi.', 'Success');
  output.show({
    content: String(pdf),
    kind: 'pdf',
    title: `${name} Görüntüleme`,
    mail: {
      to: await addressOf(row, io),
      subject: translate._(subject, { r: [row.belgeno2] }),
      name: row.belgeno2,
      report,
      param: '',
    },
  });
  return true;
}

/** `key`: where the row keeps the invoice's key. */
export async function printInvoice(row: Row, c: Ctx, key = '_key'): Promise<void> {
  const io = inPeriod(world, c.period);
  const picture = pictureOfInvoice(row, io);
  if (picture) {
    if (!(await show(picture, row, io))) io.say('E-Fatura/E-Arşiv/E-Müstahsil Faturası Bulunamadı!', 'Error');
    return;
  }
  if ((row.efaturasenaryosu_txt ?? '-') !== '-') io.say('scf02427', 'Warning');
  reportOn('scf2201c', 'Fatura', true, { field: 'belgeno2', key }).run(row, c);
}

/** Where the picture can't be had, the report is still better than nothing. */
export async function printNote(row: Row, c: Ctx): Promise<void> {
  const io = inPeriod(world, c.period);
  const picture = pictureOfNote(row, io);
  if (picture && (await show(picture, row, io))) return;
  if (picture || (row.eirsaliyesenaryosu_txt ?? '-') !== '-') io.say('scf03105', 'Error');
  reportOn('scf2201a', 'İrsaliye', true).run(row, c);
}
