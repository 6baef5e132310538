import { translate } from '@/core/translate';
import type { Row } from '@/framework/session/editingSession';
import { output } from '@/ui/files/output';
import type { Road } from '../documentRoad';

const E_INVOICES = ['0', '1', '4', '8', '9'];
const E_ARCHIVES = ['2', '3'];
const E_DISPATCHES = ['0', '1', '2', '3'];

/** The legal picture of an electronic document, when the document is one. */
function electronicView(doc: Row): [method: string, params: Row] | undefined {
  const invoice = String(doc.efaturasenaryosu ?? '');
  const type = E_INVOICES.includes(invoice) ? 'efatura' : E_ARCHIVES.includes(invoice) ? 'earsiv' : undefined;
  if (type) return ['efa_fatura_goruntule', { faturano: doc.belgeno2, type, format_type: 'pdf' }];
  if (!E_DISPATCHES.includes(String(doc.eirsaliyesenaryosu ?? ''))) return undefined;
  return ['efa_irsaliye_goruntule', { irsaliyeno: doc.belgeno2, type: 'eirsaliye', format_type: 'pdf' }];
}

/** Prints the document's PDF. False: there is nothing to print with. */
export async function printNow({ of, session, io }: Road, key: unknown): Promise<boolean> {
  const { report } = of.kind;
  const doc = session.document;
  if (!report || !doc) return false;
  const asked = { report_code: report.code, _fromMobile: true };
  const fields = await io.call('rpr_dinamik_raporparametreleri_getir', asked, 'rpr');
  if (fields.state !== 'done') return false;
  const param: Row = {};
  for (const { fieldname, default: first } of fields.reply.result?.[0]?.alanlar ?? [])
    param[String(fieldname).slice(String(fieldname).indexOf('.') + 1)] = first ?? 0;
  Object.assign(param, { _key: key, yazdir: true });
  if (String(param.tasarim_key ?? 0) === '0') {
    const text = `${translate._(report.quickTitle)}${translate._(' Raporu')}${translate._(' için aktif tasarım bulunmamaktadır!')}`;
    await io.ask('Rapor Tasarımı', text, ['Tamam'], 'Information');
    return false;
  }
  const view = electronicView(doc);
  let pdf = view && (await io.call(view[0], { params: view[1] }, 'efa'));
  if (pdf?.state !== 'done' || !pdf.reply.result) {
    const { tasarim_key } = param;
    pdf = await io.call(
      'rpr_raporsonuc_getir',
      { report_code: report.code, tasarim_key, param, format_type: 'pdf' },
      'rpr',
    );
  }
  if (pdf.state !== 'done' || !pdf.reply.result) return false;
  await output.print({
    content: String(pdf.reply.result),
    kind: 'pdf',
    title: translate._(report.quickTitle),
  });
  return true;
}
