import { Platform } from 'react-native';
import { data } from '@/core/data';
import { currentTime } from '@/core/days';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { parameter } from '@/core/parameters';
import type { Salesperson } from '@/core/records/accounts';
import { hasRight } from '@/core/rights';
import { translate } from '@/core/translate';
import { type CallOutcome, resultOf, webservice } from '@/core/webservice';
import { NuvDynamicView } from '@/framework/form/FormScreen';
import type { FormModel } from '@/framework/form/formModel';
import { createDoneOutcome } from '@/framework/form/openedRecord';
import { fetchCompanyReportCode } from '@/framework/form/quickPrint';
import { field, type Page } from '@/framework/form/template';
import type { Form, FormAction, FormDefinition, FormPatch, FormTarget, Values } from '@/framework/form/types';
import { maySeeReport, REPORT_REFUSED } from '@/framework/records/amountRights';
import { preparePages } from './preparePages';
import { ReportBar } from './ReportBar';
import { reportCodeOf } from './reportRequest';
import { fieldsWithEffects, reportFieldStates, valuesAfterChange } from './reportRules';
import { reportActions } from './runReport';
import { createPatch, type SavedSet } from './savedSets';

/**
 * Returns the user's own salesperson for the one report in which he may see only his own sales. Undefined for other
 * reports, and if the user is no salesperson. Without an answer only `_key` is known.
 */
async function fetchOwnSalesperson(report: string): Promise<Partial<Salesperson> | undefined> {
  const key = data.ontanimli__key_scf_satiselemani;
  if (report !== 'scf6000b' || !hasKey(key)) return undefined;
  const outcome = await webservice.call<Salesperson>('scf_satiselemani_getir', { key });
  const { kodu, aciklama } = resultOf(outcome) || {};
  return { _key: keyText(key), kodu, aciklama };
}

/**
 * Fetches the form's pages for a report, or for the company's own version of it. They also hold the code of that
 * report, for all later calls, and the user's salesperson. Refused without a call if the user may not see the report;
 * no pages if the server doesn't know it.
 */
async function fetchPages({ screenParams }: FormTarget): Promise<CallOutcome<Page[]>> {
  const standardReport = String(screenParams.report_code ?? '');
  if (!maySeeReport(standardReport, hasRight)) {
    return { state: 'refused', reply: { code: 0 }, reasons: [translate._(REPORT_REFUSED)] };
  }
  const report = await fetchCompanyReportCode(webservice.call, standardReport);
  if (!report) return { state: 'unknown' };
  const [outcome, salesperson] = await Promise.all([
    webservice.call<Page[]>('rpr_dinamik_raporparametreleri_getir', {
      report_code: report,
      _fromMobile: true,
    }),
    fetchOwnSalesperson(report),
  ]);
  if (outcome.state !== 'done') return outcome;
  if (!outcome.reply.result?.length) return createDoneOutcome();
  const pages = preparePages(report, outcome.reply.result, {
    screenParams,
    branches: data.subeler,
    warehouses: data.depolar,
    fiscalPeriod: { from: data.donem_baslangic_tarihi, to: data.donem_bitis_tarihi },
    parameter,
    now: currentTime(),
  });
  for (const [name, value] of Object.entries({ $report: report, $person: salesperson }))
    pages[0]!.alanlar.push(field(`param.${name}`, '', 'text', { show: false, default: value }));
  return createDoneOutcome(pages);
}

/**
 * Returns the values that neither `screenParams` nor a saved set can change: the user's own salesperson. {} for most
 * reports.
 */
const fixedValues = ({ values: { $person } }: Form): Values =>
  $person ? { satiselemani1: $person, satiselemani2: $person } : {};

/**
 * Returns whether the form was opened with a value for this field. Saved sets then don't change it, because the report
 * is about that record.
 */
const isGivenByScreenParams = (form: FormModel, name: string): boolean => {
  const { targetresultkey = '' } = form.observableField(name).get().field;
  return (form.screenParams[name] ?? form.screenParams[targetresultkey]) !== undefined;
};

/**
 * Returns the changes that bring back the values with which the form was opened, and remove all filters, groupings and
 * sortings. A record that was chosen in an empty field stays.
 */
const resetToInitialValues = (form: FormModel): FormPatch => ({
  set: Object.fromEntries(
    Object.entries(form.values.$first as Values)
      .filter(([name, value]) => form.widgetTypeOf(name) !== 'lookup' || hasKey(keyOf(value)))
      .map(([name, value]) => [name, value ?? null]),
  ),
  lines: { filtreler: [], gruplama: [], siralama: [] },
});

const buttons: FormAction[] = [
  ...(Platform.OS === 'ios'
    ? []
    : [{ key: 'save', text: 'İndir', accessibilityLabel: 'PDF olarak indir', icon: 'download' as const }]),
  { key: 'mail', text: 'E-Posta', icon: 'mail' },
  { key: 'print', text: 'Yazdır', icon: 'print' },
];

/** The form for the parameters of any report. The server describes its fields. */
export const reportFormDefinition: FormDefinition = {
  code: 'Rpr2101',
  title: 'Rapor',
  template: fetchPages,
  saveText: 'Önizle',
  saveQuestion: false,
  leaveQuestion: 'never',
  buttons,
  components: { bar: ReportBar },
  initialValues: fixedValues,
  fieldStates: form => reportFieldStates(reportCodeOf(form), form.values),
  tabs: [
    {
      linesField: 'filtreler',
      lineForm: 'Rpr2101Filtreler',
      linesToSend: 'all',
      card: ['$filtreadi', '$filtreturu', '$serbest', '$ilkdeger', '$sondeger'],
    },
    { linesField: 'gruplama', lineForm: 'Rpr2101Gruplama', linesToSend: 'all', card: ['$fieldname'] },
    {
      linesField: 'siralama',
      lineForm: 'Rpr2101Siralama',
      linesToSend: 'all',
      card: ['$fieldname', '$sorttype'],
    },
  ],
  api: {
    // The report is fetched in the background while the form stays open. "Refused" without a reason keeps it open and
    // shows nothing.
    async add(_body, form) {
      void reportActions.openViewer(form as FormModel);
      return { state: 'refused', reply: { code: 200 }, reasons: [] };
    },
  },
  rules: [
    { on: 'open', run: form => ({ set: { $first: { ...form.values } } }) },
    {
      on: fieldsWithEffects,
      alsoRunsFor: 'form',
      run: (form, _app, { field: name, by }) => ({
        set: valuesAfterChange(reportCodeOf(form), name, form.values, {
          isByUser: by === 'user',
          parameter,
        }),
      }),
    },
    {
      on: 'press:apply',
      run(form, _app, { value }) {
        const model = form as FormModel;
        if (!value) return resetToInitialValues(model);
        const { set, lines } = createPatch(value as SavedSet, {
          widgetTypeOf: model.widgetTypeOf,
          linePage: model.linePage,
        });
        const changes = Object.entries({ ...set, ...fixedValues(form) }).filter(
          ([name]) => !isGivenByScreenParams(model, name),
        );
        return { set: Object.fromEntries(changes), lines };
      },
    },
    // Not awaited: the next report waits for the form's rules, and the user may have stopped waiting for this one.
    {
      on: 'press:save',
      run(form) {
        const model = form as FormModel;
        void reportActions.saveToDownloads(model).then(saved => saved && model.emit('press:close'));
      },
    },
    { on: 'press:mail', run: form => void reportActions.openMailForm(form as FormModel) },
    { on: 'press:print', run: form => void reportActions.askPrinterAndPrint(form as FormModel) },
    { on: 'press:close', run: () => ({ closeForm: true }) },
  ],
};

interface Props {
  componentId: string;
  title?: string;
  parameters?: Record<string, unknown>;
}

/** Asks for a report's parameters, then shows, saves, mails or prints the report. */
export const ReportForm = {
  draw: ({ parameters, ...props }: Props) => (
    <NuvDynamicView
      {...props}
      mod="New"
      data={undefined}
      def={reportFormDefinition}
      parameters={{ ...parameters, $title: props.title }}
    />
  ),
};
