import { data } from '@/core/data';
import { savedChanges } from '@/core/savedChanges';
import type { CallOutcome } from '@/core/webservice';
import { resultOf } from '@/core/webservice';
import { large } from '@/framework/question/confirmationRules';
import * as network from '@/platform/network';
import { keepClockRunning } from '../../../demo-server/testing.ts';
import type { FormModel } from './formModel';
import { createDoneOutcome, type FormOpenProps } from './openedRecord';
import { OpenForm } from './openForm';
import { isEmptyValue, field as own, page, toServerValue } from './template';
import { createTestServices, delayAnswers, saveInTest, type TestSetup } from './testing';
import type { FieldRule, Form, FormDefinition, Values } from './types';

keepClockRunning();

const BIG = 9223365439785136625n;
const field = (name: string, widgettype = 'text', more: Values = {}) => ({
  fieldname: `x.${name}`,
  widgettype,
  title: name.toUpperCase(),
  show: true,
  ...more,
});
const template = [
  {
    pagename: 'Genel',
    pagetype: 'Normal',
    alanlar: [
      field('kod', 'text', { mandatory: true }),
      field('ad'),
      field('tutar', 'numeric', { precision: 2 }),
      field('tarih', 'date'),
      field('tur', 'combo', { widgetinit: '[["A","Alış"],["S","Satış"]]' }),
      field('aktif', 'check'),
      field('_key_cari', 'lookup', { targetscreenid: 'scf1100', targetresultkey: 'carikartkodu' }),
      field('gizli', 'text', { show: false }),
    ],
  },
  {
    pagename: 'kalemler',
    pagetype: 'Liste',
    tagname: 'm_kalemler',
    alanlar: [field('miktar', 'numeric'), field('_key_birim', 'lookup', { targetresultkey: 'kod' })],
  },
];
const record = {
  _key: BIG,
  kod: 'K1',
  ad: null,
  tutar: '12.3456000000',
  tarih: '2099-12-31 00:00:00.00',
  tur: 'Z',
  aktif: true,
  _key_cari: { _key: BIG + 1n, carikartkodu: 'C1' },
  gizli: 'g',
  _cdate: '2026-01-01',
  m_kalemler: [
    { _key: 11, miktar: '1', _key_birim: { _key: 5, kod: 'AD' } },
    { _key: 12, miktar: '2', _key_birim: 0 },
    { _key: 13, miktar: '3', _key_birim: 0 },
  ],
};
const unchanged = {
  _key: BIG,
  kod: 'K1',
  ad: null,
  gizli: undefined,
  _cdate: undefined,
  tutar: '12.3456000000',
  tarih: '2099-12-31 00:00:00.00',
  tur: 'Z',
  aktif: true,
  _key_cari: BIG + 1n,
};

const def = (more: Partial<FormDefinition> = {}): FormDefinition => ({
  code: 'Xyz1',
  title: 'Deneme',
  template: ['xyz1', 'SHS'],
  api: 'xyz_kart',
  tabs: [{ linesField: 'm_kalemler', lineForm: 'Xyz1Kalemler', removedMessage: 'Kalem silindi.' }],
  ...more,
});
const server = (more: TestSetup['replies'] = {}): TestSetup => ({
  replies: {
    sis_dinamik_ekran_getir: template,
    xyz_kart_getir: record,
    xyz_kart_ekle: { _key: 99 },
    xyz_kart_guncelle: {},
    ...more,
  },
});
const stored: FormOpenProps = { mod: 'Modify', data: { _key: BIG } };

const rule = (
  on: string | string[],
  alsoRunsFor: FieldRule['alsoRunsFor'],
  run: FieldRule['run'],
): FieldRule => ({
  on,
  alsoRunsFor,
  run,
});
const copyKod = (by?: FieldRule['alsoRunsFor']) => [
  rule('kod', by, (_f, _io, c) => ({ set: { ad: `${c.value}:${c.by}` } })),
];

test.each<[string, Partial<FormDefinition>, Values, Values, Values]>([
  [
    'a stored record goes back as it was read',
    {},
    stored,
    {},
    { ...unchanged, m_kalemler: [], m_silinecek_kalemler: [] },
  ],
  ['an edit changes its field only', {}, stored, { tutar: null }, { ...unchanged, tutar: null }],
  ['a cleared lookup is 0', {}, stored, { _key_cari: null }, { _key_cari: 0 }],
  [
    'a new record starts with its choices',
    {},
    { mod: 'New' },
    { kod: 'N' },
    { kod: 'N', tur: 'A', _key_cari: 0, tarih: null, m_kalemler: [], gizli: undefined, _key: undefined },
  ],
  [
    'the opener fills a lookup',
    {},
    { mod: 'New', parameters: { carikartkodu: { _key: 7 } } },
    { kod: 'N' },
    { _key_cari: 7 },
  ],
  [
    'first values are sent though no field shows them',
    { initialValues: () => ({ turu: 'AF', $x: 1 }) },
    { mod: 'New' },
    { kod: 'N' },
    { turu: 'AF', $x: undefined },
  ],
  [
    'a copy is a whole new record',
    { emptiedInCopy: ['ad', 'tutar'] },
    { ...stored, isDataCopy: true },
    {},
    {
      _key: undefined,
      kod: 'K1',
      gizli: 'g',
      tutar: null,
      _cdate: undefined,
      m_silinecek_kalemler: [],
      m_kalemler: [
        { _key: 0, miktar: '1', _key_birim: 5 },
        { _key: 0, miktar: '2', _key_birim: 0 },
        { _key: 0, miktar: '3', _key_birim: 0 },
      ],
    },
  ],
  ['a hidden field stays', { fieldStates: () => ({ ad: { shown: false } }) }, stored, {}, { ad: undefined }],
  [
    'a field hidden later stays',
    { fieldStates: form => ({ ad: { shown: form.values.kod === 'K1' } }) },
    stored,
    { ad: 'x', kod: 'K2' },
    { ad: 'x' },
  ],
  [
    'a dropped field is taken out',
    { fieldStates: form => ({ ad: { shown: form.values.kod === 'K1' ? true : 'hiddenAndNotSent' } }) },
    stored,
    { ad: 'x', kod: 'K2' },
    { ad: undefined },
  ],
  ['a rule hears the user', { rules: copyKod() }, stored, { kod: 'K2' }, { ad: 'K2:user' }],
  ['a rule does not hear the stored record', { rules: copyKod('form') }, stored, {}, { ad: null }],
  ['unless it wants to', { rules: copyKod('load') }, stored, {}, { ad: 'K1:load' }],
  [
    'nor the first values of a new one',
    { rules: copyKod(), initialValues: () => ({ kod: 'F' }) },
    { mod: 'New' },
    {},
    { ad: '' },
  ],
  [
    'unless it wants to hear the form',
    { rules: copyKod('form'), initialValues: () => ({ kod: 'F' }) },
    { mod: 'New' },
    {},
    { ad: 'F:form' },
  ],
  [
    'what a rule sets speaks to rules that hear the form',
    {
      rules: [
        rule('kod', undefined, () => ({ set: { tutar: '5' } })),
        rule('tutar', undefined, () => ({ set: { ad: 'no' } })),
        rule('tutar', 'form', () => ({ set: { gizli: 'yes' } })),
      ],
    },
    stored,
    { kod: 'K2' },
    { tutar: '5', ad: null, gizli: 'yes' },
  ],
  [
    'two fields that compute each other come to rest',
    {
      rules: [
        rule(['kod', 'ad'], 'form', (form, _io, c) => ({
          set: c.field === 'kod' ? { ad: `${form.values.kod}!` } : { kod: `${form.values.ad}?` },
        })),
      ],
    },
    stored,
    { kod: 'K2' },
    { kod: 'K2', ad: 'K2!' },
  ],
  [
    'undefined takes a value out',
    { rules: [rule('kod', undefined, () => ({ set: { ad: undefined } }))] },
    stored,
    { kod: 'K2' },
    { ad: undefined },
  ],
])('%s', async (_, more, props, edits, expected) => {
  const { body, closed } = await saveInTest(def(more), props, server(), edits);
  expect(closed).toBeTruthy();
  const { m_kalemler = body?.m_kalemler } = expected;
  expect({ ...body, m_kalemler: body?.m_kalemler }).toEqual({ ...body, ...expected, m_kalemler });
});

test('a slow answer gives way to a newer one, and to what the user typed meanwhile', async () => {
  const waiting: ((rate: string) => void)[] = [];
  const app = createTestServices(server());
  const rates = [
    rule('kod', undefined, async () => ({
      set: { tutar: await new Promise<string>(r => waiting.push(r)), ad: 'set' },
    })),
  ];
  const open = new OpenForm(def({ rules: rates }), stored, app, () => {});
  await open.load();
  const form = open.form!;
  form.setAsUser('kod', 'A');
  form.setAsUser('kod', 'B');
  waiting[1]!('2');
  await Promise.resolve();
  waiting[0]!('1');
  await form.waitForRules();
  expect(form.values.tutar).toBe('2');
  form.setAsUser('kod', 'C');
  form.setWhileTyping('tutar', '7');
  waiting[2]!('3');
  await form.waitForRules();
  expect(form.values).toMatchObject({ tutar: '7', ad: 'set' });
});

test('what stood in a field counts as typed when it is typed again while another value comes', async () => {
  let answer = (_: string) => {};
  const slow = rule('kod', undefined, async () => ({
    set: { tutar: await new Promise<string>(r => (answer = r)) },
  }));
  const app = createTestServices(server());
  const heard = rule('tutar', undefined, (_f, _io, { value }) => ({ set: { ad: value } }));
  const open = new OpenForm(def({ rules: [slow, heard] }), stored, app, () => {});
  await open.load();
  const form = open.form!;
  form.setAsUser('kod', 'A');
  form.setWhileTyping('tutar', record.tutar);
  answer('7');
  await new Promise(setImmediate);
  form.leaveField('tutar');
  expect(form.values).toMatchObject({ tutar: record.tutar, ad: record.tutar });
});

test('what a new record starts with has nothing more to say once the user has changed it', async () => {
  const waiting: (() => void)[] = [];
  const slow = rule(['kod', 'tutar'], 'form', async (_f, _io, { field: name, value }) => {
    await new Promise<void>(go => waiting.push(go));
    return { set: { ad: `${name} ${value}` } };
  });
  const initialValues = () => ({ kod: 'A', tutar: '1' });
  const open = new OpenForm(
    def({ initialValues, rules: [slow] }),
    { mod: 'New' },
    createTestServices(server()),
    () => {},
  );
  void open.load();
  while (!waiting.length) await new Promise(setImmediate);
  open.form!.setAsUser('kod', 'B');
  for (const go of waiting) go();
  await open.form!.waitForRules();
  expect([open.form!.values.ad, waiting.length]).toEqual(['kod B', 2]);
});

test('what is typed and not yet left has its say before the save', async () => {
  const app = createTestServices(server());
  const open = new OpenForm(def({ rules: copyKod() }), stored, app, () => {});
  await open.load();
  open.form!.setWhileTyping('kod', 'K9');
  expect(open.form!.values.ad).toBeNull();
  await open.save();
  expect(app.calls.at(-1)!.args.kart).toMatchObject({ kod: 'K9', ad: 'K9:user' });
});

test.each([
  ['another total is asked about as well', '99', 2],
  ['what he isn’t asked about needs no second yes', '12.3456000000', 1],
])('while the user agrees, a colleague stores a change: %s', async (_, tutar, times) => {
  const reads = [record, { ...record, gizli: 'başka', tutar }];
  const answers = { xyz_kart_getir: () => (reads.length > 1 ? reads.shift() : reads[0]) };
  const facts = { confirmationRules: [(form: Form) => String(form.values.tutar)] };
  const { app, closed } = await saveInTest(def(facts), stored, server(answers), { ad: 'yeni' });
  expect([!!closed, app.questionTitles]).toEqual([true, Array(times).fill('Kaydet')]);
});

const refused: CallOutcome = { state: 'refused', reply: { code: 202 }, reasons: ['Kod kullanılıyor.'] };
test.each<[string, CallOutcome, string, number]>([
  ['refused', refused, 'Kod kullanılıyor.', 1],
  // It shows no change, but that can still arrive.
  ['unanswered', { state: 'unknown' }, 'yapılmış olabilir', 1],
  ['not even sent', { state: 'unknown', unsent: true }, 'gönderilmedi', 0],
])(
  'a save that is %s keeps the form, its values and its lines, and says so',
  async (_, outcome, text, noted) => {
    const before = savedChanges.count();
    let reply: unknown = outcome;
    const { open, closed } = await saveInTest(def(), stored, server({ xyz_kart_guncelle: () => reply }), {
      ad: 'yeni',
    });
    expect(closed).toBeUndefined();
    expect(open.problem.get()).toContain(text);
    expect(savedChanges.count()).toBe(before + noted);
    expect(open.form!.values.ad).toBe('yeni');
    expect(open.form!.lines('m_kalemler')).toHaveLength(3);
    reply = {};
    await open.save();
    expect(savedChanges.count()).toBe(before + noted + 1);
  },
);

test.each<[string, { typed?: true; takes?: number; isDoubled?: true }, string[], string]>([
  ['drew: it is stored with the next one', {}, ['F-1', 'F-2'], 'Yeni numara: F-2'],
  ['drew, and the next one too', { takes: 2 }, ['F-1', 'F-2'], 'Kod kullanılıyor. Yeni numara: F-3'],
  ['typed', { typed: true }, ['F-1'], 'Kod kullanılıyor.'],
  // Where the network can send it twice, the first one may have taken the number.
  [
    'drew, or his own record has, and nobody can look',
    { isDoubled: true },
    ['F-1'],
    'Kod kullanılıyor. Yeni numara: F-2',
  ],
])('a colleague has used the number that the user %s', async (_, day, sent, said) => {
  const { typed, takes = 1, isDoubled = false } = day;
  const replaced = jest.replaceProperty(network, 'systemMayResend', isDoubled);
  const tried: string[] = [];
  const app = createTestServices({
    replies: {
      xyz_kart_ekle: ({ kart }: Values) => (tried.push(kart.fisno) <= takes ? refused : { _key: 1 }),
      sis_numara_getir: () => ({ kod: `F-${tried.length + 1}` }),
      sis_sistem_zamani_getir: { state: 'unknown' },
    },
  });
  const template = [page('Genel', [own('x.fisno', 'Fiş No', 'keyedit')])];
  const open = new OpenForm(def({ template, tabs: [] }), { mod: 'New' }, app, () => {});
  await open.load();
  if (typed) open.form!.setAsUser('fisno', 'F-1');
  else open.form!.setAsForm('x.fisno', 'F-1');
  await open.save();
  replaced.restore();
  expect([tried, open.problem.get() || app.messages.join()]).toEqual([sent, said]);
});

test.each<[string, FormDefinition['confirmationRules'], string]>([
  ['its code: “Kaydedildi: Hayır” read as not saved', [], 'K1 · Satış'],
  ['it, whatever the question adds', [() => '2 gün × 900,00'], 'K1 · Satış'],
  ['whom it is for, if the question has said so', [() => large('Nilay Ovakesen')], 'Nilay Ovakesen'],
])('a changed card is called saved by %s', async (_, confirmationRules, name) => {
  const reply = { state: 'done', reply: { code: '200', msg: 'Kayıt güncellendi.' } };
  const app = createTestServices(server({ xyz_kart_guncelle: reply }));
  const open = new OpenForm(def({ confirmationRules }), stored, app, () => {});
  await open.load();
  open.form!.setAsUser('tur', 'S');
  await open.save();
  expect(app.messages).toEqual([`Kaydedildi: ${name}`]);
});

test('a new record whose answer got lost is sent again only when the user says so', async () => {
  let reply: unknown = { state: 'unknown' };
  const around = { ...server({ xyz_kart_ekle: () => reply }), answers: { 'Uyarı!': 'Vazgeç' } };
  const { open, app, closed } = await saveInTest(def(), { mod: 'New' }, around, { kod: 'N' });
  const sent = () => app.calls.filter(call => call.method === 'xyz_kart_ekle').length;
  await open.save();
  expect([sent(), closed]).toEqual([1, undefined]);
  around.answers['Uyarı!'] = 'Tekrar Gönder';
  reply = { _key: 1 };
  await open.save();
  expect(sent()).toBe(2);
});

const never = () => new Promise(() => {});
const turn = () => new Promise(resolve => setTimeout(resolve));

test.each([
  [
    'while the record is looked at once more: nothing goes out',
    'xyz_kart_getir',
    'hiçbir şey gönderilmedi',
    0,
  ],
  ['while it is on its way: nobody calls it stored or not', 'xyz_kart_guncelle', 'yapılmış olabilir', 1],
])('whoever has waited long enough for a save has the form back, %s', async (_, silent, text, sent) => {
  const around = server();
  const app = createTestServices(around);
  const open = new OpenForm(def(), stored, app, () => {});
  await open.load();
  open.form!.setAsUser('ad', 'yeni');
  const answer = around.replies![silent];
  let giveUp = (_: CallOutcome) => {};
  around.replies![silent] = () => new Promise(resolve => (giveUp = resolve));
  const save = open.save();
  await turn();
  open.cancellableCalls.cancelAll();
  await save;
  const written = () => app.calls.filter(call => call.method === 'xyz_kart_guncelle').length;
  expect([open.problem.get(), written()]).toEqual([expect.stringContaining(text), sent]);
  around.replies![silent] = answer;
  giveUp({ state: 'unknown' });
  await open.save();
  expect([written(), open.problem.get()]).toEqual([sent + 1, '']);
});

test('what is still on its way isn’t sent again: the next save waits for it, and finds it', async () => {
  const mine = { _key: 77, kod: 'N', _user: 1, _cdate: '2026-03-01 10:00:00' };
  let arrive = () => {};
  let stored: object[] = [];
  const around = server({
    xyz_kart_ekle: () =>
      new Promise(resolve => {
        arrive = () => {
          stored = [mine];
          resolve({ _key: 77 });
        };
      }),
    xyz_kart_listele: () => stored,
    xyz_kart_getir: mine,
    sis_sistem_zamani_getir: '2026-03-01 10:00:00',
  });
  const app = createTestServices(around);
  const close = jest.fn();
  const open = new OpenForm(def(), { mod: 'New' }, app, close);
  await open.load();
  open.form!.setAsUser('kod', 'N');
  const save = open.save();
  const sent = () => app.calls.filter(call => call.method === 'xyz_kart_ekle').length;
  while (!sent()) await turn();
  open.cancellableCalls.cancelAll();
  await save;
  const again = open.save();
  await new Promise(resolve => setTimeout(resolve, 50));
  arrive();
  await again;
  expect([sent(), close.mock.calls.length]).toEqual([1, 1]);
});

test.each([
  ['is stored', true, 'Yanıt gelmemişti, ama kayıt yapılmış:', 0],
  ['never arrived', false, 'Yanıt gelmeyen kaydınız sunucuda yok.', 1],
])(
  'money of one customer whose answer was lost is looked for at the next one: it %s',
  async (_, isStored, said, back) => {
    const user = jest.replaceProperty(data, 'kullaniciKey', 7);
    const clock = jest.spyOn(Date, 'now');
    const began = Date.now();
    let sent: Values | undefined;
    const around = server({
      sis_sistem_zamani_getir: () => (later ? '2026-03-01 11:00:00' : '2026-03-01 10:00:00'),
      xyz_kart_ekle: ({ kart }: Values) => {
        sent = { ...kart, _key: 7099, _user: 7, _cdate: '2026-03-01 10:00:00' };
        return { state: 'unknown' };
      },
      // Somebody's older one shows that the list can be searched by time.
      xyz_kart_listele: ({ limit }: Values) =>
        limit === 1 ? [{ _key: 1, _cdate: '2026-01-01 08:00:00' }] : isStored && sent && later ? [sent] : [],
      xyz_kart_getir: () => sent,
    });
    let later = false;
    const visits: unknown[] = [];
    const visit = async (customer: number) => {
      const app = createTestServices(around);
      const told: string[] = [];
      const { askUser } = app;
      app.askUser = (title, text, ...more) => {
        told.push(text);
        return askUser(title, text, ...more);
      };
      const props: FormOpenProps = {
        mod: 'New',
        parameters: { cari: customer },
        onRecoveredRecord: (key: unknown) => visits.push(key),
      };
      const open = new OpenForm(def(), props, app, () => {});
      await open.load();
      return { open, told: told.join('\n') };
    };
    const first = await visit(1);
    first.open.form!.setAsUser('kod', 'Peşin');
    await first.open.save();
    first.open.onScreenClosed('');
    later = true;
    clock.mockReturnValue(began + 3_600_000);

    const second = await visit(2);
    expect(second.told).toContain(said);
    expect(second.open.form!.values.kod).toBeFalsy();
    second.open.onScreenClosed('');
    expect((await visit(3)).told).toBe('');
    const again = await visit(1);
    expect([again.open.form!.values.kod === 'Peşin', visits]).toEqual([back === 1, []]);
    clock.mockRestore();
    user.restore();
  },
);

test('what only its own opener can look for is looked for there: elsewhere it isn’t called missing, and so isn’t made twice', async () => {
  const clock = jest.spyOn(Date, 'now');
  const began = Date.now();
  const made: unknown[] = [];
  let isDark = true;
  const api = {
    add: async (_: unknown, { screenParams }: { screenParams: Values }) => {
      made.push(screenParams.fis);
      return { state: 'unknown' } as const;
    },
    findSent: async ({ screenParams }: { screenParams: Values }) =>
      isDark ? undefined : { matches: made.filter(fis => fis === screenParams.fis).map(_key => ({ _key })) },
  };
  const visit = async (fis: number) => {
    const app = createTestServices(server());
    const open = new OpenForm(def({ api }), { mod: 'New', parameters: { fis } }, app, () => {});
    await open.load();
    return { open, io: app };
  };
  const { open } = await visit(1);
  open.form!.setAsUser('kod', 'Peşin');
  await open.save();
  open.onScreenClosed('');
  isDark = false;
  clock.mockReturnValue(began + 3_600_000);

  const second = await visit(2);
  expect(second.io.questionTexts).toEqual([]);
  second.open.onScreenClosed('');
  expect((await visit(1)).io.questionTexts.join()).toContain('Yanıt gelmemişti, ama kayıt yapılmış:');
  clock.mockRestore();
});

test('who goes to the menu while what he has left is looked for finds it when he opens the form again', async () => {
  let hasAnswer = true;
  const around = server({
    xyz_kart_ekle: () => ({ state: 'unknown' }),
    sis_sistem_zamani_getir: () => (hasAnswer ? { state: 'unknown' } : never()),
  });
  const begin = (cari: number) => {
    const app = createTestServices(around);
    const open = new OpenForm(def(), { mod: 'New', parameters: { cari } }, app, () => {});
    return { io: app, open, loaded: open.load() };
  };
  const first = begin(1);
  await first.loaded;
  first.open.form!.setAsUser('kod', 'Peşin');
  await first.open.save();
  first.open.onScreenClosed('');

  hasAnswer = false;
  const next = begin(2);
  while (!next.io.calls.some(({ method }) => method === 'sis_sistem_zamani_getir'))
    await new Promise(setImmediate);
  next.open.onScreenClosed('');

  hasAnswer = true;
  const again = begin(1);
  await again.loaded;
  expect(again.open.form!.values.kod).toBe('Peşin');
});

test('a form that doesn’t come can be asked for again, and comes once', async () => {
  const around = server({ sis_dinamik_ekran_getir: never });
  const open = new OpenForm(def(), stored, createTestServices(around), () => {});
  const stages: string[] = [];
  open.stage.watch(() => stages.push(open.stage.get().at));
  void open.load();
  await turn();
  around.replies!.sis_dinamik_ekran_getir = template;
  open.retry();
  await turn();
  expect(stages.filter(at => at === 'ready')).toEqual(['ready']);
});

test.each([
  ['is read', 'xyz_kart_getir'],
  ['is brought back', 'xyz_bak'],
])('who leaves a form while it %s isn’t asked about it elsewhere, and finds it again', async (_, slow) => {
  const looks = rule('open', undefined, (_f, { callServer }) => callServer('xyz_bak').then(() => undefined));
  const visit = (app = createTestServices(server({ xyz_bak: {} }))) => {
    const open = new OpenForm(def({ rules: [looks] }), stored, app, () => {});
    return { io: app, open, loaded: open.load() };
  };
  const first = visit();
  await first.loaded;
  first.open.form!.setAsUser('ad', 'yarım');
  await (first.open as any).draft.waitUntilWritten();
  first.open.onScreenClosed('');

  const { app, letAnswer } = delayAnswers(createTestServices(server({ xyz_bak: {} })), slow);
  const second = visit(app as typeof first.io);
  await new Promise(done => setTimeout(done, 50));
  const asked = [...second.io.questionTitles];
  await second.open.leave();
  second.open.onScreenClosed('');
  await letAnswer(slow);
  await second.loaded;
  expect(second.io.questionTitles).toEqual(asked);

  const third = visit();
  await third.loaded;
  expect(third.open.form!.values.ad).toBe('yarım');
  await third.open.leave();
});

test.each([
  [1.1e-13, '0.00000000000011'],
  [9223365439785136625n, '9223365439785136625'],
])('%p is sent without an exponent', (value, sent) => expect(toServerValue('numeric', value)).toBe(sent));

test('a date that the server writes for none is still to be filled in', () =>
  expect(['0000-00-00', null, '2026-03-01 00:00:00'].map(day => isEmptyValue('date', day))).toEqual([
    true,
    true,
    false,
  ]));

test('who closes all screens while a save is on its way finds what he has typed if no answer comes', async () => {
  data.session_id = 'x';
  const { app, letAnswer } = delayAnswers(
    createTestServices(server({ xyz_kart_guncelle: { state: 'unknown' } })),
    'xyz_kart_guncelle',
  );
  const open = new OpenForm(def(), stored, app, () => {});
  await open.load();
  open.form!.setAsUser('ad', 'yarım');
  const saved = open.save();
  await new Promise(resolve => setTimeout(resolve, 50));
  open.onScreenClosed('');
  await letAnswer('xyz_kart_guncelle');
  await saved;
  const again = new OpenForm(def(), stored, createTestServices(server()), () => {});
  await again.load();
  data.session_id = '';
  expect(again.form!.values.ad).toBe('yarım');
  await again.leave();
});

test('who meets a record that no form can show isn’t left waiting, and finds what was typed when it can', async () => {
  let isOdd = false;
  const convertRecord = (record: Values) => {
    if (isOdd) throw new TypeError('t.map is not a function');
    return record;
  };
  const visit = async () => {
    const open = new OpenForm(def({ convertRecord }), stored, createTestServices(server()), () => {});
    await open.load();
    return open;
  };
  const first = await visit();
  first.form!.setAsUser('ad', 'yarım');
  await (first as any).draft.waitUntilWritten();
  first.onScreenClosed('');
  isOdd = true;
  const second = await visit();
  expect(second.stage.get()).toEqual({ at: 'failed', reasons: ['Sunucunun yanıtı anlaşılamadı.'] });
  isOdd = false;
  await second.load();
  expect(second.form!.values.ad).toBe('yarım');
  await second.leave();
});

test('a change whose answer got lost is sent again where the server can’t be asked for the record', async () => {
  let reply: unknown = { state: 'unknown' };
  const api = { add: 'abc_ekle', change: 'abc_guncelle' };
  const row: FormOpenProps = { mod: 'Modify', data: { _key: BIG, kod: 'K1' } };
  const around = server({ abc_guncelle: () => reply });
  const { open, app } = await saveInTest(def({ api }), row, around, { kod: 'K9' });
  expect(open.problem.get()).toContain('kayıt yapılmış olabilir');
  reply = {};
  await open.save();
  expect(app.calls.filter(call => call.method === 'abc_guncelle')).toHaveLength(2);
});

test('one save at a time, however long the server takes', async () => {
  let answer: (result: unknown) => void = () => {};
  const app = createTestServices(
    server({
      xyz_kart_guncelle: () =>
        new Promise(resolve => {
          answer = resolve;
        }),
    }),
  );
  const open = new OpenForm(def(), stored, app, () => {});
  await open.load();
  const first = open.save();
  await open.save();
  await new Promise(resolve => setTimeout(resolve));
  await Promise.all([open.save(), open.leave()]);
  answer({});
  await first;
  expect(app.calls.filter(call => call.method === 'xyz_kart_guncelle')).toHaveLength(1);
});

test.each<[string, Partial<FormDefinition>, Values, TestSetup, string[], number]>([
  ['missing fields', {}, { kod: '', _key_cari: null }, {}, ['KOD alanlarını doldurunuz!'], 0],
  [
    'a field that became mandatory',
    { fieldStates: () => ({ _key_cari: { required: true }, tutar: { required: true } }) },
    { kod: '', _key_cari: null, tutar: 0 },
    {},
    ['KOD,_KEY_CARI alanlarını doldurunuz!'],
    0,
  ],
  [
    'a hidden field is not demanded',
    { fieldStates: form => ({ kod: { shown: form.values.ad !== 'x' } }) },
    { kod: '', ad: 'x' },
    {},
    [],
    1,
  ],
  [
    'a check of its own',
    { saveChecks: [form => (form.lines('m_kalemler').length > 2 ? 'Çok kalem' : undefined)] },
    {},
    {},
    ['Çok kalem'],
    0,
  ],
  ['the question answered with no', {}, {}, { answers: { Kaydet: 'Vazgeç' } }, [], 0],
  ['the question left by the back key', {}, {}, { answers: { Kaydet: null } }, [], 0],
])('%s', async (_, more, edits, around, said, sent) => {
  const { app } = await saveInTest(def(more), stored, { ...server(), ...around }, edits);
  expect(app.messages).toEqual(said);
  expect(app.calls.filter(call => 'kart' in call.args)).toHaveLength(sent);
});

type Work = (form: FormModel) => void;
const typing: Work = form => form.setWhileTyping('ad', 'x');
const asItWas: Work = form => {
  typing(form);
  form.setWhileTyping('ad', '');
};
test.each<[string, Values, Work, TestSetup['answers'], boolean, number]>([
  ['Tamam', stored, typing, {}, true, 1],
  ['Vazgeç', stored, typing, { 'Değişiklik Kaydedilmedi': 'Vazgeç' }, false, 1],
  ['the back key on the question itself', stored, typing, { 'Değişiklik Kaydedilmedi': null }, false, 1],
  ['a line', stored, form => form.markAsChanged(), {}, true, 1],
  ['what a button filled in', stored, form => form.emit('press:doldur'), {}, true, 1],
  ['nothing done', stored, () => {}, {}, true, 0],
  ['nothing done in a new record that has first values', { mod: 'New' }, () => {}, {}, true, 0],
  ['a number that the form drew', { mod: 'New' }, form => form.setAsForm('kod', '7'), {}, true, 0],
  ['typed, and as it was again', stored, asItWas, {}, true, 0],
])('leaving: %s', async (_, props, work, answers, leaves, questions) => {
  const app = createTestServices({ ...server(), answers });
  const close = jest.fn();
  const rules = [
    rule('press:doldur', undefined, () => ({ set: { ad: 'dolu' } })),
    rule('open', undefined, () => ({ set: { tutar: '1' } })),
  ];
  const open = new OpenForm(def({ rules, initialValues: () => ({ ad: 'ilk' }) }), props, app, close);
  await open.load();
  work(open.form!);
  await open.leave();
  expect(close).toHaveBeenCalledTimes(leaves ? 1 : 0);
  expect(app.questionTitles).toHaveLength(questions);
  if (leaves) return;
  // The question that was left leaves nothing behind: the next save saves.
  await open.save();
  expect(app.calls.at(-1)!.method).toBe('xyz_kart_guncelle');
});

test.each([
  // Somebody may have deleted it.
  ['refused: its list reads the rows again', refused, 1],
  ['unanswered', { state: 'unknown' }, 0],
  ['empty', null, 0],
])('without its record (%s) a form offers another try and nothing to save', async (_, reply, noted) => {
  const before = savedChanges.count();
  let answer: unknown = reply;
  const app = createTestServices(server({ xyz_kart_getir: () => answer }));
  const open = new OpenForm(def(), stored, app, () => {});
  await open.load();
  expect([open.stage.get().at, savedChanges.count()]).toEqual(['failed', before + noted]);
  await open.save();
  expect(app.calls.some(call => 'kart' in call.args)).toBe(false);
  answer = record;
  await open.load();
  expect(open.form!.values.kod).toBe('K1');
});

test('typing in one field tells this field and nobody else', async () => {
  const open = new OpenForm(def(), stored, createTestServices(server()), () => {});
  await open.load();
  const form = open.form!;
  const told: string[] = [];
  for (const name of form.shownPages.get()[0]!.fields)
    form.observableField(name).watch(() => told.push(name));
  form.shownPages.watch(() => told.push('pages'));
  form.setWhileTyping('x.ad', 'a');
  form.setWhileTyping('x.ad', 'ab');
  form.leaveField('x.ad');
  expect(told).toEqual(['x.ad', 'x.ad']);
});

test('a typed code that is no record yet holds the save up, so that it is not lost', async () => {
  const app = createTestServices(server());
  const open = new OpenForm(def(), stored, app, () => {});
  await open.load();
  open.form!.setInvalidReason('x._key_cari', 'Kod yok');
  await open.save();
  expect(open.problem.get()).toContain('_KEY_CARI: ');
  expect(app.questionTitles).toEqual([]);
  open.form!.setInvalidReason('x._key_cari');
  await open.save();
  expect(app.calls.at(-1)!.method).toBe('xyz_kart_guncelle');
});

test('rules don’t hear of what a field can’t take, also when "Kaydet" is pressed', async () => {
  const hear = jest.fn();
  const open = new OpenForm(
    def({ rules: [rule('ad', undefined, hear)] }),
    stored,
    createTestServices(server()),
    () => {},
  );
  await open.load();
  open.form!.setWhileTyping('x.ad', '0.84525');
  open.form!.setInvalidReason('x.ad', 'En fazla 4 ondalık');
  await open.save();
  expect(hear).not.toHaveBeenCalled();
  open.form!.setInvalidReason('x.ad');
  await open.save();
  expect(hear).toHaveBeenCalled();
});

test('what a field can’t take is refused also after the app was killed, as long as it stands there', async () => {
  const open = async () => {
    const one = new OpenForm(def(), stored, createTestServices(server()), () => {});
    await one.load();
    return one;
  };
  const { form } = await open();
  form!.setWhileTyping('x.ad', '2000');
  form!.setInvalidReason('x.ad', 'En fazla 480,00');
  const next = await open();
  next.form!.restoreDraft(form!.draftValues, {});
  await next.save();
  expect(next.problem.get()).toContain('En fazla 480,00');
  next.form!.setWhileTyping('x.ad', '480');
  await next.save();
  expect(next.problem.get()).toBe('');
});

test('a button whose rule waits works once, and the form says that it waits', async () => {
  let answer: (result: unknown) => void = () => {};
  const app = createTestServices(server({ sorgu: () => new Promise(resolve => (answer = resolve)) }));
  const ask = rule('press:sorgu', undefined, async (_, app) => ({
    set: { ad: resultOf(await app.callServer('sorgu')) },
  }));
  const open = new OpenForm(def({ rules: [ask] }), stored, app, () => {});
  await open.load();
  const form = open.form!;
  for (let i = 0; i < 3; i++) form.emit('press:sorgu');
  expect(form.pendingCallCount.get()).toBe(1);
  answer('A');
  await form.waitForRules();
  expect(form.pendingCallCount.get()).toBe(0);
  expect(form.values.ad).toBe('A');
  expect(app.calls.filter(call => call.method === 'sorgu')).toHaveLength(1);
  form.emit('press:sorgu');
  expect(form.pendingCallCount.get()).toBe(1);
});

test('a form with pages and calls of its own has the same checks, and one save', async () => {
  const mail = def({
    template: [page('E-posta', [own('alici', 'Alıcı', 'text', { mandatory: true }), own('konu', 'Konu')])],
    api: { add: ({ alici }, _, send) => send('posta_gonder', { kime: alici }) },
    saveQuestion: false,
  });
  const around = { replies: { posta_gonder: {} } };
  const { open, closed, app } = await saveInTest(mail, { mod: 'New' }, around, { konu: 'x' });
  expect([open.problem.get(), closed]).toEqual(['Alıcı alanlarını doldurunuz!', undefined]);
  open.form!.setAsUser('alici', 'a@b.c');
  await open.save();
  expect(app.questionTitles).toEqual([]);
  expect(app.calls).toEqual([{ method: 'posta_gonder', args: { kime: 'a@b.c' } }]);
});

test('what one field lacks is said until that field is filled, whatever else is missing', async () => {
  const must = { mandatory: true };
  const mail = def({
    template: [page('E-posta', [own('alici', 'Alıcı', 'text', must), own('konu', 'Konu', 'text', must)])],
    saveChecks: [
      form => (form.values.alici ? undefined : { text: 'Kime?', field: 'alici' }),
      'requiredFields',
    ],
  });
  const { open } = await saveInTest(mail, { mod: 'New' }, {}, {});
  expect(open.problem.get()).toBe('Kime?');
  open.form!.setAsUser('konu', 'x');
  expect(open.problem.get()).toBe('Kime?');
  open.form!.setAsUser('konu', '');
  open.form!.setAsUser('alici', 'a@b.c');
  expect(open.problem.get()).toBe('');
});

test('an opened row can be the record, and the opener may be the one who takes what was entered', async () => {
  const split = def({
    template: () => [page('Ödeme', [own('tutar', 'Tutar', 'numeric')])],
    api: { add: async () => createDoneOutcome() },
  });
  const { closed } = await saveInTest(split, { mod: 'Modify', data: { tutar: '5' } }, {}, { tutar: '7' });
  expect(closed?.body).toMatchObject({ tutar: '7' });
});

test('who may change a record that is looked at can go on to that, and meets its locks there', async () => {
  const locked = def({ locks: [[form => form.record.kod === 'K1', 'Kilitli!', 'Değiştirilemez.']] });
  const view: FormOpenProps = { mod: 'View', data: { _key: BIG } };
  const opened = async (given: FormDefinition, props: FormOpenProps) => {
    const app = createTestServices(server());
    const open = new OpenForm(given, props, app, () => {});
    await open.load();
    return { open, io: app };
  };
  expect((await opened(def(), view)).open.canSwitchToEdit.get()).toBe(false);
  const { open } = await opened(def(), { ...view, isAuthChange: true });
  expect([open.canSwitchToEdit.get(), open.form!.isReadOnly.get()]).toEqual([true, true]);
  await open.switchToEdit();
  expect([open.canSwitchToEdit.get(), open.form!.isReadOnly.get()]).toEqual([false, false]);
  const other = await opened(locked, { ...view, isAuthChange: true });
  await other.open.switchToEdit();
  expect([other.open.form!.isReadOnly.get(), other.io.questionTitles]).toEqual([true, ['Kilitli!']]);
});

test('what was typed into a record that is locked by now stays on the device until it opens again', async () => {
  let state = '';
  const given = def({ locks: [[form => form.record.gizli === 'kapalı', 'Kilitli!', 'Değiştirilemez.']] });
  const visit = async () => {
    const app = createTestServices(server({ xyz_kart_getir: () => ({ ...record, gizli: state }) }));
    const open = new OpenForm(given, stored, app, () => {});
    await open.load();
    return { open, io: app };
  };
  const first = await visit();
  first.open.form!.setAsUser('ad', 'yarım');
  await (first.open as any).draft.waitUntilWritten();
  (first.open as any).draft.release();

  state = 'kapalı';
  for (const _ of ['is left', 'is left again']) {
    const { open, io } = await visit();
    expect(io.questionTexts[0]).toContain('yarım');
    expect(io.questionTexts[1]).toMatch(/^Değiştirilemez\.\nGirdikleriniz cihazda duruyor/);
    expect([open.form!.isReadOnly.get(), open.form!.values.ad]).toEqual([true, null]);
    await new Promise(done => setTimeout(done, 100));
    await open.leave();
    open.onScreenClosed('');
  }

  state = '';
  const { open } = await visit();
  expect(open.form!.values.ad).toBe('yarım');
  await open.leave();
});

test('a check that breaks is told of, and keeps nobody from saving again', async () => {
  let isBroken = true;
  const check = () => {
    if (isBroken) throw new TypeError('kırık');
    return undefined;
  };
  const { open, closed } = await saveInTest(def({ saveChecks: [check] }), stored, server());
  expect([closed, open.saving.get(), open.problem.get()]).toEqual([
    undefined,
    false,
    expect.stringContaining('kırık'),
  ]);
  isBroken = false;
  await open.save();
  expect(open.problem.get()).toBe('');
});
