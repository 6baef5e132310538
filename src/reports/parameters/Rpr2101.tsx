import { Platform } from 'react-native';
import { data } from '@/core/data';
import { currentTime } from '@/core/days';
import { hasKey, keyOf, keyText } from '@/core/keys';
import { parameter } from '@/core/parameters';
import { translate } from '@/core/translate';
import { type CallOutcome, resultOf, webservice } from '@/core/webservice';
import { zxcommon } from '@/core/zxcommon';
import { NuvDynamicView } from '@/framework/form/FormScreen';
import type { FormModel } from '@/framework/form/formModel';
import { createDoneOutcome } from '@/framework/form/openForm';
import { fetchCompanyReportCode } from '@/framework/form/quickPrint';
import { field, type Page } from '@/framework/form/template';
import type { Form, FormAction, FormDefinition, FormPatch, FormTarget, Values } from '@/framework/form/types';
import { maySeeReport, REPORT_REFUSED } from '@/framework/records/amountRights';
import { prepared } from './prepare';
import { reportOf } from './request';
import { causes, looksOf, valuesAfter } from './rules';
import { reportRoads } from './run';
import { ReportBar } from './SavedSets';
import { applied, type SavedSet } from './sets';

/** Whoever sells sees his own sales in this report. */
async function ownSalesPerson(report: string): Promise<Values | undefined> {
  const key = data.ontanimli__key_scf_satiselemani;
  if (report !== 'scf6000b' || !hasKey(key)) return undefined;
  const outcome = await webservice.call('scf_satiselemani_getir', { key });
  const { kodu, aciklama } = resultOf(outcome) || {};
  return { _key: keyText(key), kodu, aciklama };
}

/**
 * The server's pages for the report, or for the company's own one in its place. Every later call, rule and saved set
 * goes by the code that is settled here; without an answer there is none, and the form says so.
 */
async function readPages({ screenParams }: FormTarget): Promise<CallOutcome<Page[]>> {
  const asked = String(screenParams.report_code ?? '');
  if (!maySeeReport(asked, zxcommon.getAuth)) {
    return { state: 'refused', reply: { code: 0 }, reasons: [translate._(REPORT_REFUSED)] };
  }
  const report = await fetchCompanyReportCode(webservice.call, asked);
  if (!report) return { state: 'unknown' };
  const [outcome, person] = await Promise.all([
    webservice.call<Page[]>('rpr_dinamik_raporparametreleri_getir', {
      report_code: report,
      _fromMobile: true,
    }),
    ownSalesPerson(report),
  ]);
  if (outcome.state !== 'done') return outcome;
  if (!outcome.reply.result?.length) return createDoneOutcome();
  const pages = prepared(report, outcome.reply.result, {
    opener: screenParams,
    branches: data.subeler,
    warehouses: data.depolar,
    period: { from: data.donem_baslangic_tarihi, to: data.donem_bitis_tarihi },
    par: parameter,
    now: currentTime(),
  });
  for (const [name, value] of Object.entries({ $report: report, $person: person }))
    pages[0]!.alanlar.push(field(`param.${name}`, '', 'text', { show: false, default: value }));
  return createDoneOutcome(pages);
}

/** What no opener and no saved set changes. */
const fixed = ({ values: { $person } }: Form): Values =>
  $person ? { satiselemani1: $person, satiselemani2: $person } : {};

/** The opener has filled it in: the report is about that record, whatever was saved with another one. */
const isGiven = (form: FormModel, name: string): boolean => {
  const { targetresultkey = '' } = form.observableField(name).get().field;
  return (form.screenParams[name] ?? form.screenParams[targetresultkey]) !== undefined;
};

/** As the form was opened. A record that was chosen since stays: whoever resets the rest still wants its report. */
const asFirst = (form: FormModel): FormPatch => ({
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
    : [{ key: 'save', text: 'İndir', accessibilityLabel: 'PDF olarak indir', icon: 'download' }]),
  { key: 'mail', text: 'E-Posta', icon: 'mail' },
  { key: 'print', text: 'Yazdır', icon: 'print' },
];

export const reportForm: FormDefinition = {
  code: 'Rpr2101',
  title: 'Rapor',
  template: readPages,
  saveText: 'Önizle',
  saveQuestion: false,
  leaveQuestion: 'never',
  buttons,
  components: { bar: ReportBar },
  initialValues: fixed,
  fieldStates: form => looksOf(reportOf(form), form.values),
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
    // The run goes on by itself, beside a form that stays as it is: nothing was saved, and nothing refused.
    async add(_body, form) {
      void reportRoads.preview(form as FormModel);
      return { state: 'refused', reply: { code: 200 }, reasons: [] };
    },
  },
  rules: [
    { on: 'open', run: form => ({ set: { $first: { ...form.values } } }) },
    {
      on: causes,
      alsoRunsFor: 'form',
      run: (form, _io, { field: name, by }) => ({
        set: valuesAfter(reportOf(form), name, form.values, { user: by === 'user', par: parameter }),
      }),
    },
    {
      on: 'press:apply',
      run(form, _io, { value }) {
        const model = form as FormModel;
        if (!value) return asFirst(model);
        const { set, lines } = applied(value as SavedSet, {
          widget: model.widgetTypeOf,
          pageOf: model.linePage,
        });
        const own = Object.entries({ ...set, ...fixed(form) }).filter(([name]) => !isGiven(model, name));
        return { set: Object.fromEntries(own), lines };
      },
    },
    // Not awaited: the form waits for its rules before the next run, and the user may have given this one up.
    {
      on: 'press:save',
      run(form) {
        const model = form as FormModel;
        void reportRoads.save(model).then(saved => saved && model.emit('press:close'));
      },
    },
    { on: 'press:mail', run: form => void reportRoads.mail(form as FormModel) },
    { on: 'press:print', run: form => void reportRoads.print(form as FormModel) },
    { on: 'press:close', run: () => ({ closeForm: true }) },
  ],
};

interface Props {
  componentId: string;
  title?: string;
  parameters?: Record<string, unknown>;
}

/** Asks for a report's parameters, runs it, and hands the result on. */
export const Rpr2101 = {
  draw: ({ parameters, ...props }: Props) => (
    <NuvDynamicView
      {...props}
      mod="New"
      data={undefined}
      def={reportForm}
      parameters={{ ...parameters, $title: props.title }}
    />
  ),
};
