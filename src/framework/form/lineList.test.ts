/*
 * Follows the lines of a tab from loading to saving, through a real form and line forms that run
 * against prepared server replies. `opened` loads a record with three lines, `edit` passes a line
 * through its own form, and `body` saves and returns the record as it was sent. All of them work
 * on the one list that the model holds, so the order of edits and removals in a test decides what
 * is sent. Further tests cover copies, drafts, linked amounts and a change of date.
 */
import { parseStored, toJson } from '@/core/json';
import { Observable } from '@/core/observable';
import type { DraftState } from '@/framework/drafts/draft';
import { updateLinesWithDate } from './dateChange';
import { createFormDraft, type FormDraft, finishRestoring, restoreFormDraft } from './formDraft';
import { editLine } from './formSteps';
import { OpenForm } from './openForm';
import { OpenLine } from './openLine';
import { debitAndCredit, isRateLocked, rateRule } from './rates';
import { createTestServices, lineScreen, type TestSetup } from './testing';
import type { FormDefinition, LineFormDefinition, LinesTab, Values } from './types';
import { isUnbalanced } from './vouchers';

/**
 * The prefix "x." stands for a table, so that names have to be shortened before they match the
 * values. For widgets other than lookups the spread of `false` adds nothing.
 */
const field = (name: string, widgettype = 'numeric') => ({
  fieldname: `x.${name}`,
  widgettype,
  title: name,
  show: true,
  ...(widgettype === 'lookup' && { targetresultkey: 'kod' }),
});
/**
 * `tagname` has to equal the `linesField` of a tab. The barcodes are a subpage because they are
 * lines within a line.
 */
const template = [
  { pagename: 'Genel', pagetype: 'Normal', alanlar: [field('tarih', 'date')] },
  {
    pagename: 'kalemler',
    pagetype: 'Liste',
    tagname: 'm_kalemler',
    alanlar: [
      field('cari', 'lookup'),
      field('_key_sis_doviz', 'combo'),
      ...['dovizkuru', 'borc', 'alacak', 'yerelborc', 'yerelalacak'].map(name => field(name)),
    ],
    subpages: [
      {
        pagename: 'barkodlar',
        pagetype: 'Liste',
        tagname: 'm_barkodlar',
        alanlar: [field('barkod', 'text')],
      },
    ],
  },
];
const TL = 1;
const USD = 2;
/**
 * Derives all keys from one number, so that a result tells which line it came from: `line(2)` has
 * the customer 102 "C2" and the barcode 1002 "B2". `more` comes last and wins.
 */
const line = (_key: number, more: Values = {}): Values => ({
  _key,
  cari: { _key: 100 + _key, kod: `C${_key}` },
  _key_sis_doviz: TL,
  dovizkuru: '1',
  borc: '10',
  alacak: '0',
  yerelborc: '10',
  yerelalacak: '0',
  m_barkodlar: [{ _key: 1000 + _key, barkod: `B${_key}` }],
  ...more,
});
const record = { _key: 5, tarih: '2026-03-01', m_kalemler: [line(1), line(2), line(3)] };

const lineDef: LineFormDefinition = {
  code: 'Xyz1Kalemler',
  keptForNextLine: ['_key_sis_doviz'],
  tabs: [{ linesField: 'm_barkodlar', lineForm: 'Xyz1Barkodlar' }],
  fieldStates: form => ({ dovizkuru: { locked: isRateLocked(form) } }),
  linkedFields: [debitAndCredit],
  rules: [rateRule('_key_sis_doviz', 'dovizkuru')],
};
const def = (tab: Partial<LinesTab> = {}, more: Partial<FormDefinition> = {}): FormDefinition => ({
  code: 'Xyz1',
  title: 'Fiş',
  template: ['xyz1', 'SHS'],
  api: 'xyz_fis',
  tabs: [{ linesField: 'm_kalemler', lineForm: 'Xyz1Kalemler', ...tab }],
  ...more,
});
const rates = { [USD]: '32.5' };

/**
 * `props` and `around` override the defaults whole: `rates` given in `around` replace those of the
 * form, while line forms opened by `edit` still use the outer `rates`.
 */
async function opened(form: FormDefinition, props: Values = {}, around: TestSetup = {}) {
  const app = createTestServices({
    replies: {
      sis_dinamik_ekran_getir: template,
      xyz_fis_getir: record,
      xyz_fis_guncelle: {},
      xyz_fis_ekle: {},
    },
    rates,
    ...around,
  });
  const open = new OpenForm(form, { mod: 'Modify', data: { _key: 5 }, ...props }, app, () => {});
  await open.load();
  const model = open.form!;
  return {
    model,
    // Reads the list anew at each call, as positions shift when lines are added or removed. The
    // ids themselves stay.
    ids: () => model.lineList('m_kalemler').list.map(one => one.id),
    edit: (id: number | undefined, edits: Values) =>
      editLine(
        { ...app, openScreen: (_, opening) => lineScreen(lineDef, edits, { rates })(opening as any) },
        model,
        'm_kalemler',
        id,
      ),
    // Takes the last call that carries a `kart`, skipping calls without one. Fails if nothing was
    // saved.
    async body() {
      await open.save();
      return app.calls.findLast(call => 'kart' in call.args)!.args.kart as Values;
    },
  };
}
/**
 * Keeps `null`, which stands for an unchanged line under `changedOrNull`.
 */
const small = (sent: (Values | null)[]) => sent.map(one => one && { _key: one._key, borc: one.borc });

test('lines: what was changed, added and removed is sent, and nothing else', async () => {
  const { model, ids, edit, body } = await opened(def());
  const [first, second, third] = ids();
  await edit(second, { borc: '25' });
  // The line has this amount already, so nothing differs and it stays unchanged.
  await edit(third, { borc: '10' });
  await edit(undefined, { borc: '7' });
  model.lineList('m_kalemler').remove(first!);
  // The id of the new line isn't among those read above, so it is read again.
  model.lineList('m_kalemler').remove(ids().at(-1)!);
  await edit(undefined, { borc: '8', cari: { _key: 9, kod: 'C9' } });
  const sent = await body();
  expect(small(sent.m_kalemler)).toEqual([
    { _key: 2, borc: '25' },
    { _key: 0, borc: '8' },
  ]);
  // The lookup goes out as its key alone, and the local amount is 25 × 1. The barcodes are empty
  // because none of them was changed.
  expect(sent.m_kalemler[0]).toMatchObject({ cari: 102, yerelborc: '25.000', m_barkodlar: [] });
  expect(sent.m_kalemler[1].cari).toBe(9);
  // The line with '7' was removed too, but the server never had it, so no key is noted for it.
  expect(sent.m_silinecek_kalemler).toEqual([1]);
  expect(model.lines('m_kalemler').map(one => one.cari.kod)).toEqual(['C2', 'C3', 'C9']);
});

test.each<[string, Partial<LinesTab>, unknown]>([
  ['changedOrNull', { linesToSend: 'changedOrNull' }, [null, { _key: 2, borc: '25' }, null]],
  [
    'all',
    { linesToSend: 'all' },
    [
      { _key: 1, borc: '10' },
      { _key: 2, borc: '25' },
      { _key: 3, borc: '10' },
    ],
  ],
  ['skipped', { linesToSend: 'all', isNotSent: one => one.borc === '10' }, [{ _key: 2, borc: '25' }]],
])('lines sent with %s', async (_, tab, expected) => {
  const { ids, edit, body } = await opened(def(tab));
  await edit(ids()[1], { borc: '25' });
  expect(small((await body()).m_kalemler)).toEqual(expected);
});

// Lines of a copy count as new whatever key they were read with. They go out with key 0, and a
// removed one leaves no key behind.
test('a copy sends every line as a new one, added ones too, and removes nothing', async () => {
  const { model, ids, edit, body } = await opened(def(), { isDataCopy: true });
  model.lineList('m_kalemler').remove(ids()[0]!);
  await edit(undefined, { borc: '8' });
  const sent = await body();
  expect(small(sent.m_kalemler)).toEqual([
    { _key: 0, borc: '10' },
    { _key: 0, borc: '10' },
    { _key: 0, borc: '8' },
  ]);
  expect(sent.m_kalemler[0].m_barkodlar).toEqual([{ _key: 0, barkod: 'B2' }]);
  expect(sent.m_silinecek_kalemler).toEqual([]);
});

test.each<[string, Values, Partial<LinesTab>]>([
  ['copied', { isDataCopy: true }, {}],
  ['preset', { mod: 'New' }, { initialLines: () => [line(0, { m_barkodlar: [{ barkod: 'B2' }] })] }],
])('a %s line that is opened and accepted still sends its own lines', async (_, props, tab) => {
  const { ids, edit, body } = await opened(def(tab), props);
  // The copy has three lines and the preset only one. Both indexes lead to a line with the barcode
  // "B2".
  await edit(ids()[props.isDataCopy ? 1 : 0], { borc: '25' });
  const sent = (await body()).m_kalemler.find((one: Values) => one.borc === '25');
  expect(sent.m_barkodlar).toEqual([{ _key: 0, barkod: 'B2' }]);
});

// The rule removes by id, not by key: ids start at 1 in each list, so 1 is the barcode with key
// 1001.
test('a line form works on a copy, with the lines of the line: left without accepting, nothing has changed', async () => {
  const { model, ids, body } = await opened(def());
  const [first] = ids();
  const inLine = (accept: boolean) => async (_: string, opening: any) => {
    const screen = lineScreen(
      {
        ...lineDef,
        rules: [{ on: 'open', run: form => void (form as any).lineList('m_barkodlar').remove(1) }],
      },
      {},
    );
    const done = await screen(opening);
    return accept ? done : undefined;
  };
  // A deep copy, as a comparison with the same objects would pass even if they had been changed.
  const before = structuredClone(model.lines('m_kalemler'));
  await editLine({ ...createTestServices(), openScreen: inLine(false) }, model, 'm_kalemler', first);
  expect(model.lines('m_kalemler')).toEqual(before);
  await editLine({ ...createTestServices(), openScreen: inLine(true) }, model, 'm_kalemler', first);
  // No value of the line itself differs. It is sent because a line within it was removed.
  const [sent] = (await body()).m_kalemler;
  expect(sent).toMatchObject({ _key: 1, m_barkodlar: [], m_silinecek_barkodlar: [1001] });
});

test.each([
  ['new', undefined, { _key: 0, borc: '25' }],
  ['stored', 1, { _key: 2, borc: '25' }],
])(
  'a %s line that was open when the app was closed is open again, as far as it was typed',
  async (_, at, sent) => {
    // Lets pending promises run, so that the second screen is there before it is used.
    const tick = () => new Promise(setImmediate);
    const { model, ids } = await opened(def());
    const screens: OpenLine[] = [];
    const app = createTestServices();
    app.openScreen = (_, opening: any) =>
      new Promise(answer =>
        screens.push(new OpenLine(lineDef, opening, createTestServices({ rates }), answer)),
      );
    // Not awaited, as it ends only when the screen answers, and this one never does. Index -1
    // gives `undefined`, which opens a new line.
    void editLine(app, model, 'm_kalemler', ids()[at ?? -1]);
    screens[0]!.form.setWhileTyping('borc', '25');
    // Passes through text as on a device, so that nothing survives that JSON can't hold.
    const left = parseStored<DraftState<FormDraft>>(toJson(createFormDraft(model)))!;

    const again = await opened(def());
    await restoreFormDraft(again.model, left);
    const page = new Observable<string | undefined>(undefined);
    // Waits until the reopened line is closed, so awaiting it here would never end.
    const over = finishRestoring(app, again.model, left, page);
    await tick();
    await screens[1]!.saveAndClose();
    await over;
    expect(page.get()).toBe('kalemler');
    expect((await again.body()).m_kalemler).toEqual([expect.objectContaining(sent)]);
  },
);

// Only the currency is kept for the next line. The rate comes from the rule, and the local amount
// is 2 × 32.5 = 65.
test('the next new line starts with what the last one left', async () => {
  const { model, edit } = await opened(def());
  await edit(undefined, { _key_sis_doviz: USD });
  await edit(undefined, { borc: '2' });
  expect(model.lines('m_kalemler').at(-1)).toMatchObject({
    _key_sis_doviz: USD,
    dovizkuru: '32.5',
    yerelborc: '65.000',
  });
});

/**
 * What an emptied side looks like. Computed amounts have three decimals, and typed ones stay as
 * typed.
 */
const empty = { borc: '0.00', alacak: '0.00', yerelborc: '0.00', yerelalacak: '0.00' };
// The line starts with a debit of 10, which a typed credit empties. At 32.5, a credit of 100 gives
// 3250 and 3250 typed in the main currency gives 100 back; at 33 it gives 3300. Currency 3 has no
// entry in `rates`.
test.each<[string, Values, Values]>([
  [
    'a credit in dollars',
    { _key_sis_doviz: USD, alacak: '100' },
    { ...empty, alacak: '100', yerelalacak: '3250.000' },
  ],
  [
    'typed in the main currency',
    { _key_sis_doviz: USD, yerelalacak: '3250' },
    { ...empty, alacak: '100.000', yerelalacak: '3250' },
  ],
  [
    'another rate',
    { _key_sis_doviz: USD, alacak: '100', dovizkuru: '33' },
    { ...empty, alacak: '100', yerelalacak: '3300.000' },
  ],
  [
    'a debit in place of the credit',
    { _key_sis_doviz: USD, alacak: '100', borc: '2' },
    { ...empty, borc: '2', yerelborc: '65.000' },
  ],
  ['cleared', { alacak: '100', yerelalacak: null }, empty],
  [
    'a currency without a rate keeps the typed amount, and computes nothing',
    { alacak: '100', _key_sis_doviz: 3 },
    { ...empty, alacak: '100', yerelalacak: null, dovizkuru: null },
  ],
])('two sides: %s', async (_, edits, expected) => {
  const { model, ids, edit } = await opened(def());
  await edit(ids()[0], edits);
  expect(model.lines('m_kalemler')[0]).toMatchObject(expected);
});

test('another date offers new rates and due days, each line keeps what it has otherwise', async () => {
  const { model, ids, edit } = await opened(
    def({}, { rules: [updateLinesWithDate('m_kalemler', { dueDateField: 'vade' })] }),
    {},
    { answers: { 'Vade Değişikliği!': 'Vazgeç' }, rates: { [USD]: '40', [TL]: '1' } },
  );
  // The line form still computes with 32.5, so the local amount is 65 until the date changes.
  await edit(ids()[0], { _key_sis_doviz: USD, borc: '2' });
  expect(isUnbalanced(model, 'm_kalemler')).toBe(true);
  model.setAsUser('tarih', '2026-04-01');
  await model.waitForRules();
  // The form's own rates apply now: 2 × 40 = 80, and 10 × 1 for the others. The question about due
  // days was declined, so `vade` stays unset.
  expect(model.lines('m_kalemler').map(one => one.yerelborc)).toEqual(['80.000', '10.000', '10.000']);
  expect(model.lines('m_kalemler')[0]!.vade).toBeUndefined();
});
