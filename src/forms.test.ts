/**
 * What every declared form sends, against the demo company. Each form is opened and saved unchanged; further rows of
 * {form, mode, record, edits, body} stand beside the forms in files named *.cases.ts.
 */
import { globSync } from 'node:fs';
import { resolve } from 'node:path';
import { data } from '@/core/data';
import { parseStored, toJson } from '@/core/json';
import { keyOf as keyIn, sameKey } from '@/core/keys';
import type { DraftState } from '@/framework/drafts/draft';
import { createFormDraft, type FormDraft, restoreFormDraft } from '@/framework/form/formDraft';
import { OpenForm } from '@/framework/form/openForm';
import { createRequestBody } from '@/framework/form/requestBody';
import { type Page, valueName } from '@/framework/form/template';
import { createTestServices, type FormCase, saveInTest } from '@/framework/form/testing';
import type { FormDefinition, Values } from '@/framework/form/types';
import { registeredScreens } from '../demo-server/registeredScreens.ts';
import { REPLY_VARIANTS } from '../demo-server/replyVariants.ts';
import { createDemoCompany, recordForms } from '../demo-server/testing.ts';

const { callServer: server, fetchResult: read, setReplyVariants, resetData } = createDemoCompany();

const screens = registeredScreens(require);
const forms = new Map(recordForms(screens));
const LIRA = '9223365439785136625';
const listed = (def: FormDefinition): Values[] =>
  read(`${def.api}_listele`, { limit: 50, params: { __tumdonemler: true } }) ?? [];
const keyOf = (def: FormDefinition, row: Values) => (def.recordKey ? def.recordKey(row, {}) : row._key);
const stored = (def: FormDefinition, row: Values) => {
  const { _date, ...record } = read(`${def.api}_getir`, { key: keyOf(def, row) }) ?? {};
  return record;
};

const cases: FormCase[] = globSync('src/**/*.cases.ts').flatMap(file => require(resolve(file)).cases);

describe.each([
  ['a server as usual', []],
  ['a server that spells everything otherwise', REPLY_VARIANTS],
])('%s', (_, kinds) => {
  beforeAll(() => {
    resetData();
    setReplyVariants(...kinds);
  });
  afterAll(() => setReplyVariants());

  test.each([...forms.keys()])('%s: opened and saved unchanged, the record stays as it was', async name => {
    const def = forms.get(name)!;
    const data = listed(def)[0];
    const before = structuredClone(stored(def, data!));
    const { closed, open, app } = await saveInTest(def, { mod: 'Modify', data }, { server });
    expect(open.problem.get()).toBe('');
    if (open.form?.isReadOnly.get()) return expect(app.questionTitles).toHaveLength(1);
    expect(closed).toBeTruthy();
    expect(stored(def, data!)).toEqual(before);
  });

  test.each(cases.map(one => [one.form, one.does, one] as const))('%s: %s', async (name, _, one) => {
    const def = forms.get(name)!;
    const data = one.mode === 'New' ? {} : listed(def).find(one.record ?? (() => true));
    const props = { mod: one.mode, data, parameters: one.parameters };
    const { body, open } = await saveInTest(def, props, { server, defaults: { currency: LIRA } }, one.edits);
    if (one.expectedMessage) return expect(open.problem.get()).toContain(one.expectedMessage);
    expect(open.problem.get()).toBe('');
    expect({ ...body, ...one.body }).toEqual(body);
  });
});

test.each([...forms.keys()])(
  '%s: after the app was closed a new one sends what it would have sent',
  async name => {
    const opened = async () => {
      const open = new OpenForm(forms.get(name)!, { mod: 'New' }, createTestServices({ server }), () => {});
      await open.load();
      return open.form!;
    };
    const [closed, form] = [await opened(), await opened()];
    const names = Object.keys(createRequestBody(closed)).sort();
    await restoreFormDraft(form, parseStored<DraftState<FormDraft>>(toJson(createFormDraft(closed)))!);
    expect(Object.keys(createRequestBody(form)).sort()).toEqual(names);
  },
);

/**
 * Returns the server of a company that has set these form fields up otherwise. `names`: the fields, separated by
 * spaces. `by`: what their definitions get.
 */
const setUp =
  (names: string, by: Values): typeof server =>
  (method, args) => {
    const outcome: any = server(method, args);
    if (method !== 'sis_dinamik_ekran_getir') return outcome;
    const pages = structuredClone(outcome.reply.result as Page[]);
    for (const field of pages.flatMap(page => page.alanlar))
      if (names.split(' ').includes(valueName(field.fieldname))) Object.assign(field, by);
    return { ...outcome, reply: { ...outcome.reply, result: pages } };
  };

test.each<[form: string, wanted: string, edits: Values]>([
  ['Muh1001', 'verginumarasi kdvyuzde birim', { hesapcinsi: '1' }],
  ['Ote1101', 'faturaunvani verginumarasi karalistenedeni', { faturaadresikullan: 'H', karaliste: 'H' }],
  ['Ote3101', 'bulan teslimeden teslimtarihi', { durum: 'K' }],
  ['Ote3201', 'cozumtarihi cozumsaati cozenpersonel', { durum: 'B' }],
  ['Per1001', 'maas', { maas: '', asgariucretli: 'E' }],
  ['Per1001', 'istenayrilmatarihi _key_per_istenayrilmanedenleri', { durum: 'A' }],
  ['Per1101', 'cocukdurumu agibaslangictarihi', { yakinlikderecesi: 'E' }],
])(
  '%s: %s may be mandatory, and nobody is asked for them where they say nothing',
  async (name, wanted, edits) => {
    const { def } = screens.get(name)!();
    const around = { server: setUp(wanted, { mandatory: true }) };
    const { open, closed } = await saveInTest(def, { mod: 'Modify', data: listed(def)[0] }, around, edits);
    expect(open.problem.get()).toBe('');
    expect(closed).toBeTruthy();
  },
);

test.each([...forms.keys()])(
  '%s: has the same fields where the company calls its pages otherwise',
  async name => {
    const fieldsOf = async (by: typeof server) => {
      const open = new OpenForm(
        forms.get(name)!,
        { mod: 'New' },
        createTestServices({ server: by }),
        () => {},
      );
      await open.load();
      return open.form!.shownFields.map(({ fieldname }) => fieldname);
    };
    const renamed: typeof server = (method, args) => {
      const outcome: any = server(method, args);
      if (method !== 'sis_dinamik_ekran_getir') return outcome;
      const result = outcome.reply.result.map((page: Page) => ({ ...page, pagename: `${page.pagename} 1` }));
      return { ...outcome, reply: { ...outcome.reply, result } };
    };
    expect(await fieldsOf(renamed)).toEqual(await fieldsOf(server));
  },
);

test.each<[form: string, names: string, values: Values]>([
  ['Ote1001', 'ucretlicocuksayisi bebeksayisi ucretsizgun', { ucretlicocuksayisi: '2', bebeksayisi: '1' }],
  ['Prj2001', '_key_sis_sube_list _key_sis_depo_list', {}],
])('%s: what the company doesn’t show (%s) stays as it is stored', async (name, names, values) => {
  const { def } = screens.get(name)!();
  const [data] = listed(def);
  await saveInTest(def, { mod: 'Modify', data }, { server }, values);
  const before = stored(def, data!);
  expect(names.split(' ').some(one => [before[one]].flat().some(Number))).toBe(true);
  await saveInTest(def, { mod: 'Modify', data }, { server: setUp(names, { show: false }) });
  expect(stored(def, data!)).toEqual(before);
});

test.each(['Muh1201', 'Prj3001', 'Scf2751', 'Scf3101'])(
  '%s: in last year’s books a new slip is of their last day',
  async name => {
    const year = jest.replaceProperty(data, 'donem_bitis_tarihi', '2025-12-31');
    const open = new OpenForm(
      screens.get(name)!().def,
      { mod: 'New' },
      createTestServices({ server }),
      () => {},
    );
    await open.load();
    year.restore();
    expect(open.form!.values.tarih).toBe('2025-12-31');
  },
);

test.each(['Bcs1101', 'Muh1201', 'Scf1301', 'Scf2751', 'Scf3101'])(
  '%s: a copy is made today, and not on the day of its source',
  async name => {
    const { def } = screens.get(name)!();
    // An opening slip isn't copied here: it would keep the first day of the year as its date.
    const data = listed(def).find(({ turu }) => turu !== 'AF');
    const open = new OpenForm(def, { mod: 'Copy', data }, createTestServices({ server }), () => {});
    await open.load();
    const { values } = open.form!;
    expect([values.tarih, values.tarih === data!.tarih]).toEqual(['2026-03-01', false]);
    expect(values.saat === undefined || values.saat !== stored(def, data!).saat).toBe(true);
  },
);

test.each(['Bcs1101', 'Scf3101', 'Scf3201'])('%s: a copy has the rates of its own day', async name => {
  const { def } = screens.get(name)!();
  const dollarsIn = (f: Values): Values[] =>
    [f, ...(f.m_kalemler ?? [])].filter(one => sameKey(keyIn(one._key_sis_doviz), 1835));
  const data = listed(def).find(row => dollarsIn(stored(def, row)).length);
  const app = createTestServices({ server, rates: { 1835: '50' }, defaults: { currency: LIRA } });
  const open = new OpenForm(def, { mod: 'Copy', data }, app, () => {});
  await open.load();
  const { values, linesFields } = open.form!;
  const m_kalemler = linesFields.length ? open.form!.lines('m_kalemler') : [];
  expect(dollarsIn({ ...values, m_kalemler }).map(({ dovizkuru }) => Number(dovizkuru))).toEqual([50]);
});
