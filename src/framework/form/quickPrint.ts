import { hasKey } from '@/core/keys';
import { translate } from '@/core/translate';
import { resultOf, type ServerCall } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import { maySeeReport, REPORT_REFUSED } from '@/framework/records/amountRights';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { printouts } from '@/ui/files/printouts';
import { choicesOf, type Page, valueName } from './template';
import type { Values } from './types';

/**
 * Fetches the code of the company's own version of a standard report. Returns the standard code if it has none, and
 * undefined if the server didn't answer.
 */
export async function fetchCompanyReportCode(
  call: ServerCall,
  standardReport: string,
): Promise<string | undefined> {
  const outcome = await call<{ raporkodu: string }[]>('rpr_ozelrapor_listele', {
    filters: [{ field: 'bagliraporkodu', operator: '=', value: standardReport }],
    sorts: '',
    params: {},
    limit: 0,
    offset: 0,
  });
  return outcome.state === 'unknown' ? undefined : resultOf(outcome)?.[0]?.raporkodu || standardReport;
}

interface QuickPrintOptions {
  reportCode: string;
  title: string;
  /** The record's key, and other parameters of the report. */
  reportParams: Values;
  /** Uses the first design if none is set as default. */
  allowsAnyDesign?: boolean;
  /** Returns a PDF to print in place of the report, or nothing if there is none. */
  fetchOtherPdf?: () => Promise<unknown>;
}

/**
 * Fetches a record's report as a PDF and opens the device's print dialog, without asking for parameters. Returns true
 * once that was opened, even if nothing gets printed there. False if there is no report to print: the user has been
 * told why.
 */
export async function printQuickly(
  app: Pick<AppServices, 'callServer' | 'askUser' | 'showMessage' | 'userSettings'>,
  { reportCode, title, reportParams, allowsAnyDesign, fetchOtherPdf }: QuickPrintOptions,
): Promise<boolean> {
  if (!maySeeReport(reportCode, app.userSettings().hasRight)) {
    app.showMessage(`${translate._(title)}: ${translate._(REPORT_REFUSED)}`);
    return false;
  }
  // The record is already stored, so the user needn't wait for a slow report.
  const showProgress = <T>(answer: Promise<T>) => waitWithProgress('Yazdırılıyor', answer);
  const report_code = await showProgress(fetchCompanyReportCode(app.callServer, reportCode));
  if (!report_code) return false;
  const request = { report_code, _fromMobile: true };
  const pages = await showProgress(app.callServer<Page[]>('rpr_dinamik_raporparametreleri_getir', request));
  const fields = resultOf(pages)?.[0]?.alanlar;
  if (!fields?.length) return false;
  const param: Values = Object.fromEntries(
    fields.map(({ fieldname, default: first }) => [valueName(fieldname), first ?? 0]),
  );
  if (allowsAnyDesign && !hasKey(param.tasarim_key)) {
    const designs = fields.find(({ fieldname }) => valueName(fieldname) === 'tasarim_key') ?? fields[0]!;
    param.tasarim_key = choicesOf(designs)[0]?.[0];
  }
  if (!hasKey(param.tasarim_key)) {
    const none = allowsAnyDesign
      ? [' için tasarım bulunmamaktadır!']
      : [' Raporu', ' için aktif tasarım bulunmamaktadır!'];
    const text = [title, ...none].map(part => translate._(part)).join('');
    void app.askUser('Rapor Tasarımı', text, ['Tamam'], 'Information');
    return false;
  }
  Object.assign(param, reportParams, { yazdir: true });
  const { tasarim_key } = param;
  const fetchPdf = async () =>
    (await fetchOtherPdf?.()) ||
    resultOf(
      await app.callServer('rpr_raporsonuc_getir', { report_code, tasarim_key, param, format_type: 'pdf' }),
    );
  const content = await showProgress(fetchPdf());
  if (typeof content !== 'string' || !content) return false;
  await printouts.print({ content, kind: 'pdf', title: translate._(title) });
  return true;
}
