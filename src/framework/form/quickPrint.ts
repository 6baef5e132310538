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
 * Fetches the code of the company's own version of a standard report. Returns `standardReport` if it has none or the
 * server refuses, and undefined if the server didn't answer. The user has been told of either failure.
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

const NO_REPORT = 'Dosya alınamadı, lütfen tekrar deneyiniz.';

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
 * Fetches a record's report as a PDF and opens the device's print dialog, without asking the user for the report's
 * parameters. Returns true once that was opened, even if nothing gets printed there. False if there is no report to
 * print, he may not see it or the server doesn't answer, each of which he has been told, or if he doesn't want to wait.
 */
export async function printQuickly(
  app: Pick<AppServices, 'callServer' | 'askUser' | 'showMessage' | 'userSettings'>,
  { reportCode, title, reportParams, allowsAnyDesign, fetchOtherPdf }: QuickPrintOptions,
): Promise<boolean> {
  const refuse = (reason: string) => {
    app.showMessage(`${translate._(title)}: ${translate._(reason)}`);
    return false;
  };
  if (!maySeeReport(reportCode, app.userSettings().hasRight)) return refuse(REPORT_REFUSED);
  // The record is already stored, so the user needn't wait for a slow report.
  const showProgress = <T>(answer: Promise<T>) => waitWithProgress('Yazdırılıyor', answer);
  const report_code = await showProgress(fetchCompanyReportCode(app.callServer, reportCode));
  if (!report_code) return false;
  const request = { report_code, _fromMobile: true };
  const pages = await showProgress(app.callServer<Page[]>('rpr_dinamik_raporparametreleri_getir', request));
  // The user has been told of a failed call, but not of an answer without a report.
  if (pages?.state !== 'done') return false;
  const fields = resultOf(pages)?.[0]?.alanlar;
  if (!fields?.length) return refuse(NO_REPORT);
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
  const fetchPdf = async () => {
    const otherPdf = await fetchOtherPdf?.();
    if (otherPdf) return otherPdf;
    const args = { report_code, tasarim_key, param, format_type: 'pdf' };
    const outcome = await app.callServer('rpr_raporsonuc_getir', args);
    return outcome.state === 'done' ? (outcome.reply.result ?? '') : undefined;
  };
  const content = await showProgress(fetchPdf());
  if (content === undefined) return false;
  if (typeof content !== 'string' || !content) return refuse(NO_REPORT);
  await printouts.print({ content, kind: 'pdf', title: translate._(title) });
  return true;
}
