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
import { labelIn } from './entries';
import { recipientOf, titleOf } from './mail';
import { fieldIn, likelyReason, readParameters, refusalOf, reportOf, requestOf } from './request';

/** A server may compute for minutes; the user can stop waiting at any time. */
const LIMIT_MS = 600_000;

const NO_REPORT = 'Rapor alınamadı. Parametreler duruyor, tekrar deneyebilirsiniz.';

const runs = new WeakMap<Form, Observable<object | undefined>>();
/** Holds something while a report is on its way to this form. Emptied, nobody waits for it any more. */
export function runOf(form: Form): Observable<object | undefined> {
  const known = runs.get(form) ?? new Observable<object | undefined>(undefined);
  runs.set(form, known);
  return known;
}

interface MakeOptions {
  /** It may be mailed, and to whom is found out meanwhile. */
  mails?: boolean;
  /** The report is saved as a file and not opened. */
  isSaved?: boolean;
}

/** Undefined: refused, not answered, or not wanted any more. All but the last has been said. */
async function make(
  form: FormModel,
  kind: Printout['kind'],
  { mails, isSaved }: MakeOptions = {},
): Promise<Printout | undefined> {
  const here = navigation.currentComponentId();
  await finishLookups();
  await form.waitForRules();
  const stop = await findSaveBlocker(form, form.def, servicesForForm(appServices, form));
  if (stop) {
    form.fieldToReveal.set(stop.field);
    infoPanel.updatePanel(stop.text ?? '', 'Warning');
    return undefined;
  }
  const reportCode = reportOf(form);
  // The fields can be typed on while the report is on its way.
  const title = titleOf(form);
  const parameters = await readParameters(form);
  const map = parameters && requestOf(reportCode, parameters);
  const refusal = map ? refusalOf(reportCode, map) : NO_REPORT;
  if (!map || refusal) {
    infoPanel.updatePanel(refusal ?? '', 'Error');
    return undefined;
  }
  const waiting = runOf(form);
  const run = {};
  waiting.set(run);
  const [outcome, to] = await Promise.all([
    webservice.call<string>(
      'rpr_raporsonuc_getir',
      {
        report_code: reportCode,
        tasarim_key: map.tasarim_key,
        param: map,
        format_type: kind === 'pdf' ? 'pdf' : 'nuv',
      },
      // Why there is no report is said below, in one sentence.
      { ms: LIMIT_MS, callerShowsRefusal: true },
    ),
    mails ? recipientOf(form) : '',
  ]);
  if (waiting.get() !== run) return undefined;
  if (outcome.state !== 'done' || !outcome.reply.result) {
    waiting.set(undefined);
    const said = outcome.state === 'refused' ? outcome.reasons : [];
    const reason = outcome.state === 'unknown' ? undefined : likelyReason(reportCode, map);
    const texts = [...said, ...(reason ? [reason] : [])];
    infoPanel.updatePanel(texts.length ? texts : NO_REPORT, 'Error');
    return undefined;
  }
  infoPanel.updatePanel(' Rapor getirildi.', 'Success');
  // It must not come up over what the user has gone on to.
  if (!isSaved && !(await waitUntilInFront(here))) return undefined;
  if (waiting.get() !== run) return undefined;
  waiting.set(undefined);
  return {
    content: String(outcome.reply.result),
    kind,
    title,
    mail: { reportCode, reportParameters: map, to },
  };
}

/** The name of a design tells whether it is made for character printers. */
function designKind(form: FormModel): Printout['kind'] {
  const name = labelIn(fieldIn(form, 'tasarim_key'), form.values.tasarim_key);
  return String(name).includes('Karakter') ? 'text' : 'pdf';
}

export const reportRoads = {
  async preview(form: FormModel): Promise<void> {
    const made = await make(form, designKind(form), { mails: true });
    if (made) printouts.openViewer(made);
  },
  /** True when the file is there. */
  async save(form: FormModel): Promise<boolean> {
    const made = await make(form, 'pdf', { isSaved: true });
    return !!made && printouts.saveToDownloads(made);
  },
  async mail(form: FormModel): Promise<void> {
    const made = await make(form, 'pdf', { mails: true });
    if (made) await printouts.openMailForm(made);
  },
  print: (form: FormModel): Promise<boolean> => printouts.askPrinterAndPrint(kind => make(form, kind), true),
};
