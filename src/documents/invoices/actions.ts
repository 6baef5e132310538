/*
 * Deletes, cancels and prints an invoice row through the `io` it is given, which supplies dialogs,
 * server calls, the session and screen opening. Deleting and cancelling check the row, ask their
 * questions, send a single request and hand the outcome to `finish`, which reloads the list after
 * success. Printing shows a PDF from the server or opens the report screen, and changes nothing in
 * the list.
 */
import { changes } from '@/core/changes';
import { translate } from '@/core/translate';
import type { World } from '@/framework/form/outside';
import type { Ctx, Row } from '@/framework/list/types';
import { output } from '@/ui/files/output';

export type Io = Pick<World, 'ask' | 'say' | 'open' | 'call' | 'session'> & {
  /** A text that the user enters; undefined: left. */
  askText(title: string): Promise<string | undefined>;
};

type Yes = 'Sil' | 'Evet';
/**
 * Resolves to the label of the pressed button, so callers compare it with `yes`. They take a falsy
 * answer as a question that was left.
 */
const question = async (io: Io, title: string, text: string, yes: Yes, no: string) =>
  io.ask(title, text, [yes, no], 'Warning');

/** Deletes an invoice, with or without its dispatch notes. Left questions delete nothing. */
export async function deleteInvoice(row: Row, c: Pick<Ctx, 'reload'>, io: Io): Promise<void> {
  const number = row.belgeno2 ?? '';
  // Such a row can't be deleted from here: the user gets a message with one button, and no request
  // is sent.
  if (row.kasa === 'K') {
    // The placeholder may come with or without bold tags. The first replacement removes the tags
    // along with it; the second handles a bare `%s`.
    const text = translate._('scf02178').replace('<b>%s</b>', number).replace('%s', number);
    await io.ask('Kasa İşlemlerinden Siliniz!', text, ['Tamam'], 'Error');
    return;
  }
  const notes = `${number} ${translate._('scf02782')}`;
  const withNotes = await question(io, 'Bağlı İrsaliyeler Silinecek!', notes, 'Sil', 'Vazgeç');
  // 'Vazgeç' is a truthy answer, so it goes on to the second question with the dispatch notes
  // kept. Leaving the dialog ends here.
  if (!withNotes) return;
  const invoice = `${number} ${translate._('scf02781')}`;
  // Here anything but 'Sil' stops. Answering 'Vazgeç' and then 'Sil' therefore sends
  // `deleteIrsaliyeler: false`.
  if ((await question(io, 'Fatura Silinecek!', invoice, 'Sil', 'Vazgeç')) !== 'Sil') return;
  const params = { deleteIrsaliyeler: withNotes === 'Sil' };
  finish(await io.call('scf_fatura_sil', { key: row._key, params }, 'scf'), c, io);
}

/** Cancels an invoice, with or without its dispatch notes, and with a reason where the company wants one. */
export async function cancelInvoice(row: Row, c: Pick<Ctx, 'reload'>, io: Io): Promise<void> {
  // These checks precede the questions, so a row that is already cancelled, or marked 'M', costs
  // the user one error message and no answers.
  if (row.iptal === 'X') return io.say('scf02174', 'Error');
  if (row.muhasebelesme === 'M') return io.say('scf02173', 'Error');
  const text = translate._('scf02175', { r: [row.fisno ?? ''], d: ['<u>', '</u>', '<b>', '</b>'] });
  if ((await question(io, 'Fatura İptal Edilecek!', text, 'Evet', 'Hayır')) !== 'Evet') return;
  const notes = await question(io, 'İrsaliye İptal Edilecek!', translate._('scf02355'), 'Evet', 'Hayır');
  // 'Hayır' passes this test and yields `irsaliyeiptal: false`; a question that was left cancels
  // nothing, although the first one was confirmed.
  if (!notes) return;
  // Holds the key and the fields to change, not the whole row. `iptalnedeni` is added below just
  // where the parameter is 'E', so otherwise the server receives no such field.
  const kart: Row = { _key: row._key, iptal: 'X', irsaliyeiptal: notes === 'Evet' };
  if (io.session().par('scf.irsfat.iptalnedeni') === 'E') {
    const reason = await io.askText('İptal Nedeni');
    if (reason === undefined) return;
    kart.iptalnedeni = reason;
  }
  finish(await io.call('scf_fatura_guncelle', { kart }, 'scf'), c, io);
}

function finish(outcome: Awaited<ReturnType<Io['call']>>, c: Pick<Ctx, 'reload'>, io: Io) {
  // An outcome in another state leaves the list as it is, without a message from here.
  if (outcome.state !== 'done') return;
  if (outcome.reply.msg) io.say(outcome.reply.msg, 'Success');
  changes.note();
  c.reload();
}

/**
 * `text` is compared with the start of the row's scenario, `parameter` must be 'E' for the PDF to
 * be used, and `type` goes to the server. A scenario "E Arşiv Fatura" picks the second entry and
 * sends 'earsiv'.
 */
const E_DOCUMENTS = [
  { text: 'E Fatura', parameter: 'scf.fatura.efaturaxsltyazdirma', type: 'efatura' },
  { text: 'E Arşiv', parameter: 'scf.fatura.earsivxsltyazdirma', type: 'earsiv' },
  { text: 'E Müstahsil', parameter: 'scf.fatura.emustahsilxsltyazdirma', type: 'emustahsil' },
];
const E_KINDS = ['1', '2', '3', '5', '6', '10', '15'];

/** The legal picture of an electronic invoice where the company prints that, else the invoice's report. */
export async function printInvoice(row: Row, io: Io): Promise<void> {
  // A missing scenario becomes '-', which matches no entry above and also suppresses the warning
  // before the report.
  const scenario = String(row.efaturasenaryosu_txt ?? '-');
  const electronic = E_DOCUMENTS.find(({ text }) => scenario.startsWith(text));
  if (electronic && E_KINDS.includes(String(row.turu)) && io.session().par(electronic.parameter) === 'E') {
    const params = { faturano: row.belgeno2, type: electronic.type, format_type: 'pdf' };
    const outcome = await io.call('efa_fatura_goruntule', { params }, 'efa');
    // Becomes false for a failed call and falsy for an empty result, so both end in the same error
    // message and neither falls back to the report.
    const pdf = outcome.state === 'done' && outcome.reply.result;
    if (!pdf) return io.say('E-Fatura/E-Arşiv/E-Müstahsil Faturası Bulunamadı!', 'Error');
    io.say(' Rapor getirildi.', 'Success');
    const number = String(row.belgeno2 ?? '');
    output.show({
      content: String(pdf),
      kind: 'pdf',
      title: 'E-Fatura Görüntüleme',
      mail: {
        to: row.__carieposta,
        report: 'scf2220',
        param: '',
        name: number,
        subject: translate._('scf02387').replace('%s', number),
      },
    });
    return;
  }
  // Reached with a real scenario when its text, the invoice's kind or the company's parameter
  // rules the PDF out. The user is warned, and the report opens all the same.
  if (scenario !== '-') io.say('scf02427', 'Warning');
  await io.open('Rpr2101', {
    screenName: 'rpr2101',
    mod: 'New',
    pageType: 'Normal',
    title: 'Fatura',
    parameters: {
      report_code: 'scf2201c',
      mailToParams: { getirWsKey: row._key_scf_carikart, getirWsName: 'scf_carikart_getir' },
      belgeno2: { _key: row._key, belgeno2: row.belgeno2 },
    },
  });
}
