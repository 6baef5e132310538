import { hasKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { resultOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { maySeeReport, REPORT_REFUSED } from '@/framework/records/amountRights';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { printouts } from '@/ui/files/printouts';
import { choicesOf, type Page, valueName } from './template';
import type { Values } from './types';

/** The company's own report in place of a standard one, where it has one. Undefined: nobody has answered. */
export async function ownReport(call: ServerCall, report: string): Promise<string | undefined> {
  const own = await call<{ raporkodu: string }[]>('rpr_ozelrapor_listele', {
    filters: [{ field: 'bagliraporkodu', operator: '=', value: report }],
    sorts: '',
    params: {},
    limit: 0,
    offset: 0,
  });
  return own.state === 'unknown' ? undefined : resultOf(own)?.[0]?.raporkodu || report;
}

interface Printout {
  report: string;
  title: string;
  /** The record's key, and what else the report needs to know of it. */
  record: Values;
  /** Where the report has no usual design its first one will do. */
  anyDesign?: boolean;
  /** What is printed in place of the report, where there is such a thing. */
  instead?: () => Promise<unknown>;
}

/** Prints a record's report without asking for its parameters. False: nothing was printed, and the user knows why. */
export async function printQuickly(
  io: Pick<AppServices, 'callServer' | 'askUser' | 'showMessage' | 'userSettings'>,
  { report, title, record, anyDesign, instead }: Printout,
): Promise<boolean> {
  if (!maySeeReport(report, io.userSettings().hasRight)) {
    io.showMessage(`${translate._(title)}: ${translate._(REPORT_REFUSED)}`);
    return false;
  }
  // By now the record is stored: a slow report keeps nobody from going on.
  const wait = <T>(answer: Promise<T>) => waitWithProgress('Yazdırılıyor', answer);
  const report_code = await wait(ownReport(io.callServer, report));
  if (!report_code) return false;
  const asked = { report_code, _fromMobile: true };
  const pages = await wait(io.callServer<Page[]>('rpr_dinamik_raporparametreleri_getir', asked));
  const fields = resultOf(pages)?.[0]?.alanlar;
  if (!fields?.length) return false;
  const param: Values = Object.fromEntries(
    fields.map(({ fieldname, default: first }) => [valueName(fieldname), first ?? 0]),
  );
  if (anyDesign && !hasKey(param.tasarim_key)) {
    const designs = fields.find(({ fieldname }) => valueName(fieldname) === 'tasarim_key') ?? fields[0]!;
    param.tasarim_key = choicesOf(designs)[0]?.[0];
  }
  if (!hasKey(param.tasarim_key)) {
    const none = anyDesign
      ? [' için tasarım bulunmamaktadır!']
      : [' Raporu', ' için aktif tasarım bulunmamaktadır!'];
    const text = [title, ...none].map(part => translate._(part)).join('');
    void io.askUser('Rapor Tasarımı', text, ['Tamam'], 'Information');
    return false;
  }
  Object.assign(param, record, { yazdir: true });
  const { tasarim_key } = param;
  const make = async () =>
    (await instead?.()) ||
    resultOf(
      await io.callServer('rpr_raporsonuc_getir', { report_code, tasarim_key, param, format_type: 'pdf' }),
    );
  const content = await wait(make());
  if (typeof content !== 'string' || !content) return false;
  await printouts.print({ content, kind: 'pdf', title: translate._(title) });
  return true;
}
