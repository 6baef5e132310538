import { infoPanel } from '@/core/infoPanel';
import { navigation, waitUntilInFront } from '@/core/navigation';
import { Observable } from '@/core/observable';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import type { FormModel } from '@/framework/form/formModel';
import { findSaveBlocker, servicesForForm } from '@/framework/form/formSteps';
import type { Form } from '@/framework/form/types';
import { type Printout, printouts } from '@/ui/files/printouts';
import { finishLookups } from '@/ui/lookup/lookup';
import { choiceLabel } from './listEntries';
import {
  createRequest,
  fetchParameters,
  fieldDefinition,
  likelyFailureReason,
  missingParameterText,
  reportCodeOf,
} from './reportRequest';
import { fetchRecipient, reportTitle } from './titleAndRecipient';

/** A server may compute for minutes; the user can stop waiting at any time. */
const LIMIT_MS = 600_000;

const NO_REPORT = 'Rapor alınamadı. Parametreler duruyor, tekrar deneyebilirsiniz.';

const runningReports = new WeakMap<Form, Observable<object | undefined>>();
/**
 * Returns an observable that holds an object while a report is being fetched for this form, else undefined. Set it to
 * undefined to stop waiting: the report is then not shown.
 */
export function runningReport(form: Form): Observable<object | undefined> {
  const known = runningReports.get(form) ?? new Observable<object | undefined>(undefined);
  runningReports.set(form, known);
  return known;
}

interface FetchOptions {
  /** Also fetches the proposed address for a mail. */
  canBeMailed?: boolean;
  /** The report is saved and not shown. */
  isForFile?: boolean;
}

/**
 * Checks the form and fetches the report with its present parameters. Undefined after telling the user what is missing
 * or has failed, or if he has stopped waiting or closed the form. Waits until the form is in front again, unless
 * `isForFile`.
 */
async function fetchReport(
  form: FormModel,
  kind: Printout['kind'],
  { canBeMailed, isForFile }: FetchOptions = {},
): Promise<Printout | undefined> {
  const screenId = navigation.currentComponentId();
  await finishLookups();
  await form.waitForRules();
  const blocker = await findSaveBlocker(form, form.def, servicesForForm(appServices, form));
  if (blocker) {
    form.fieldToReveal.set(blocker.field);
    infoPanel.updatePanel(blocker.text ?? '', 'Warning');
    return undefined;
  }
  const reportCode = reportCodeOf(form);
  // Read now, because the user can change the fields while the report is being fetched.
  const title = reportTitle(form);
  const parameters = await fetchParameters(form);
  const request = parameters && createRequest(reportCode, parameters);
  const problem = request ? missingParameterText(reportCode, request) : NO_REPORT;
  if (!request || problem) {
    infoPanel.updatePanel(problem ?? '', 'Error');
    return undefined;
  }
  const running = runningReport(form);
  const run = {};
  running.set(run);
  const [outcome, to] = await Promise.all([
    webservice.call<string>(
      'rpr_raporsonuc_getir',
      {
        report_code: reportCode,
        tasarim_key: request.tasarim_key,
        param: request,
        format_type: kind === 'pdf' ? 'pdf' : 'nuv',
      },
      // The reasons are shown below, in one message.
      { ms: LIMIT_MS, callerShowsRefusal: true },
    ),
    canBeMailed ? fetchRecipient(form) : '',
  ]);
  if (running.get() !== run) return undefined;
  if (outcome.state !== 'done' || !outcome.reply.result) {
    running.set(undefined);
    const serverReasons = outcome.state === 'refused' ? outcome.reasons : [];
    const reason = outcome.state === 'unknown' ? undefined : likelyFailureReason(reportCode, request);
    const texts = [...serverReasons, ...(reason ? [reason] : [])];
    infoPanel.updatePanel(texts.length ? texts : NO_REPORT, 'Error');
    return undefined;
  }
  infoPanel.updatePanel(' Rapor getirildi.', 'Success');
  // The report must not cover another screen that the user has opened meanwhile.
  if (!isForFile && !(await waitUntilInFront(screenId))) return undefined;
  if (running.get() !== run) return undefined;
  running.set(undefined);
  return {
    content: String(outcome.reply.result),
    kind,
    title,
    mail: { reportCode, reportParameters: request, to },
  };
}

/** Returns 'text' if the chosen design is for character printers, as its name then says, else 'pdf'. */
function designKind(form: FormModel): Printout['kind'] {
  const name = choiceLabel(fieldDefinition(form, 'tasarim_key'), form.values.tasarim_key);
  return String(name).includes('Karakter') ? 'text' : 'pdf';
}

/** What the form's buttons do with its report. All fetch it anew, and tell the user if that fails. */
export const reportActions = {
  /** Shows the report on a screen of its own. */
  async openViewer(form: FormModel): Promise<void> {
    const report = await fetchReport(form, designKind(form), { canBeMailed: true });
    if (report) printouts.openViewer(report);
  },
  /** Saves the report as a PDF in the Download folder, and returns whether it is there. */
  async saveToDownloads(form: FormModel): Promise<boolean> {
    const report = await fetchReport(form, 'pdf', { isForFile: true });
    return !!report && printouts.saveToDownloads(report);
  },
  /** Opens the mail form with the report as a PDF. */
  async openMailForm(form: FormModel): Promise<void> {
    const report = await fetchReport(form, 'pdf', { canBeMailed: true });
    if (report) await printouts.openMailForm(report);
  },
  /**
   * Asks for a printer, and prints the report in the form that it needs. True only after a print on a Bluetooth
   * printer.
   */
  askPrinterAndPrint: (form: FormModel): Promise<boolean> =>
    printouts.askPrinterAndPrint(kind => fetchReport(form, kind), true),
};
