import type { FormOpenProps } from './openedRecord';
import { OpenForm } from './openForm';
import { linkToMainCurrency } from './rates';
import { field, type Page, page } from './template';
import { askUserWith, createTestServices } from './testing';
import type { FieldRule, FormDefinition, Values } from './types';

const number = (name: string) => field(`fis.${name}`, name.toUpperCase(), 'numeric');
const pages: Page[] = [
  {
    ...page('Genel', [
      ...['tutar', 'dovizkuru', 'yerel'].map(number),
      ...['aciklama', 'tarih', 'vade', 'not', 'cogalt'].map(name => field(`fis.${name}`, name)),
      field('fis.kisiler', 'KİŞİLER', 'mcombo'),
    ]),
    // As the server has it for pages without lines.
    tagname: '',
  },
  {
    pagename: 'Kalemler',
    pagetype: 'Liste',
    tagname: 'm_kalemler',
    alanlar: [field('kalem.ad', 'AD'), number('miktar')],
  },
];
const line = (_key: number, ad: string, miktar = '1') => ({ _key, ad, miktar });
const stored: Values = {
  _key: 5,
  tutar: '100',
  dovizkuru: '10',
  yerel: '1000.000',
  aciklama: 'Eski',
  tarih: '2026-03-01',
  vade: '2026-04-01',
  not: '',
  kisiler: ['1', '2'],
  m_kalemler: [line(1, 'Çay'), line(2, 'Kahve'), line(3, 'Su')],
};
const due: FieldRule = { on: 'tarih', run: (_f, _io, { value }) => ({ set: { vade: `${value}+30` } }) };
const def: FormDefinition = {
  code: 'Fis1',
  title: 'Fiş',
  template: pages,
  api: 'fis',
  linkedFields: [linkToMainCurrency('tutar', 'yerel')],
  rules: [due],
  tabs: [{ linesField: 'm_kalemler' }],
};

/** Opens the slip, has the user and then a colleague at work on it, and saves. */
async function together(
  user: (open: OpenForm) => void,
  colleague: Values,
  answer: string | null = 'Benimki Kalsın',
  of = def,
) {
  let now = stored;
  const texts: string[] = [];
  const app = createTestServices({ replies: { fis_getir: () => now, fis_guncelle: {} } });
  const asking = { ...app, askUser: app.askUser };
  asking.askUser = askUserWith(async (title, text, choices) => {
    if (title !== 'Bu Arada Değişmiş') return app.askUser(title, text, choices);
    texts.push(text);
    return answer ?? undefined;
  });
  const props: FormOpenProps = { mod: 'Modify', data: { _key: 5 } };
  const open = new OpenForm(of, props, asking, () => {});
  await open.load();
  user(open);
  now = { ...stored, ...colleague };
  await open.save();
  const body: Values | undefined = app.calls.findLast(call => 'kart' in call.args)?.args.kart;
  return { body, after: { ...now, ...body } as Values, texts, open };
}
const amountTo = (tutar: string) => (open: OpenForm) => open.form!.setAsUser('tutar', tutar);
const lineTo =
  (at: number, values: Values): ((open: OpenForm) => void) =>
  ({ form }) => {
    const lines = form!.lineList('m_kalemler');
    lines.change(lines.list[at]!.id, { values, names: Object.keys(values) });
    form!.markAsChanged('m_kalemler');
  };

test.each<[string, (open: OpenForm) => void, Values, string | null, number, Values]>([
  ['another field', amountTo('200'), { not: 'Acele' }, null, 0, { yerel: '2000.000', not: 'Acele' }],
  ['the same to the same', amountTo('200'), { tutar: '200' }, null, 0, { tutar: '200' }],
  [
    'the rate of an amount: they are one, and mine stays whole',
    amountTo('200'),
    { dovizkuru: '20', yerel: '2000.000' },
    'Benimki Kalsın',
    1,
    { tutar: '200', dovizkuru: '10', yerel: '2000.000' },
  ],
  [
    'the rate of an amount, and theirs stays whole',
    amountTo('200'),
    { dovizkuru: '20', yerel: '2000.000' },
    'Sunucudaki Kalsın',
    1,
    { tutar: '100', dovizkuru: '20', yerel: '2000.000' },
  ],
  [
    'only a dot: that is a correction, too',
    amountTo('200'),
    { aciklama: 'Eskı' },
    null,
    0,
    { tutar: '200', aciklama: 'Eskı' },
  ],
  [
    'the people, too: whom each has added or taken out holds',
    ({ form }) => form!.setAsUser('kisiler', ['2', '3']),
    { kisiler: ['1', '2', '4'] },
    null,
    0,
    { kisiler: ['2', '4', '3'] },
  ],
  [
    'what followed from what I did',
    ({ form }) => form!.setAsUser('tarih', '2026-03-09'),
    { vade: '2026-05-01', not: 'Acele' },
    'Sunucudaki Kalsın',
    1,
    { tarih: '2026-03-01', vade: '2026-05-01', not: 'Acele' },
  ],
])('a colleague has changed %s', async (_, user, colleague, answer, asked, expected) => {
  const { after, body, texts } = await together(user, colleague, answer);
  expect(texts).toHaveLength(asked);
  expect(after).toMatchObject(expected);
  // Nothing is called saved where nothing of one's own is left to save.
  expect(!body).toBe(answer === 'Sunucudaki Kalsın');
});

test.each([
  ['Benimki Kalsın', '100', ['9', '1', '1'], [7, 8]],
  ['Sunucudaki Kalsın', '300', ['3', '3'], []],
])('lines that were worked out from an amount go with it: %s', async (answer, tutar, amounts, gone) => {
  const worked = { tutar: '300', m_kalemler: [line(7, 'Çay', '3'), line(8, 'Su', '3')] };
  const whole = {
    ...def,
    mergeTogether: ['tutar m_kalemler'],
    tabs: [{ linesField: 'm_kalemler', linesToSend: 'all' as const }],
  };
  const { after, texts } = await together(lineTo(0, { miktar: '9' }), worked, answer, whole);
  expect(texts).toHaveLength(1);
  expect(after.tutar).toBe(tutar);
  expect(after.m_kalemler.map((one: Values) => one.miktar)).toEqual(amounts);
  expect(after.m_silinecek_kalemler ?? []).toEqual(gone);
});

test('both values are shown as the form shows them, and whoever leaves the question sends nothing', async () => {
  const { body, texts, open } = await together(
    amountTo('200'),
    { tutar: '300', _date: '2026-03-05 14:05:00' },
    null,
    { ...def, fieldStates: () => ({ tutar: { title: 'Bedel' } }) },
  );
  expect(texts[0]).toMatch(/05\.03\.2026 14:05[\s\S]*Bedel\nSizde: 200\nSunucuda: 300/);
  expect(body).toBeUndefined();
  expect(open.form!.values.tutar).toBe('200');
});

test('copies that were ordered and not confirmed aren’t ordered again unless the user says so', async () => {
  const app = createTestServices({
    replies: { fis_getir: stored, fis_guncelle: { state: 'unknown' } },
    answers: { 'Uyarı!': 'Vazgeç' },
  });
  const open = new OpenForm(def, { mod: 'Modify', data: { _key: 5 } }, app, () => {});
  await open.load();
  open.form!.setAsUser('cogalt', 'E');
  await open.save();
  expect(open.problem.get()).toContain('kayıt yapılmış olabilir');
  await open.save();
  expect(app.calls.filter(call => call.method === 'fis_guncelle')).toHaveLength(1);
  expect(app.questionTitles).toContain('Uyarı!');
});

test('what a colleague has closed meanwhile isn’t changed any more, and what was typed stays', async () => {
  const closing: FormDefinition = {
    ...def,
    locks: [[form => form.record.not === 'M', 'Kapalı', 'Değiştirilemez!']],
  };
  const { body, open } = await together(amountTo('200'), { not: 'M' }, null, closing);
  expect([body, open.problem.get(), open.form!.values.tutar]).toEqual([undefined, 'Değiştirilemez!', '200']);
});

const there = stored.m_kalemler;
const more = {
  add: (ad: string) => (o: OpenForm) => o.form!.lineList('m_kalemler').add({ values: { ad }, names: ['ad'] }),
};
test.each<[string, (open: OpenForm) => void, Values[], string, number, string[], unknown[]]>([
  [
    'added one',
    more.add('Süt'),
    [...there, line(4, 'Ayran')],
    '',
    0,
    ['Çay', 'Kahve', 'Su', 'Ayran', 'Süt'],
    [],
  ],
  ['removed one', lineTo(0, { miktar: '2' }), there.slice(0, 2), '', 0, ['Çay', 'Kahve'], []],
  [
    'changed another field of mine',
    lineTo(0, { miktar: '2' }),
    [line(1, 'Yeşil çay'), ...there.slice(1)],
    '',
    0,
    ['Yeşil çay', 'Kahve', 'Su'],
    [],
  ],
  [
    'changed the same one',
    lineTo(0, { ad: 'Ihlamur' }),
    [line(1, 'Yeşil çay'), ...there.slice(1)],
    'Sunucudaki Kalsın',
    1,
    ['Yeşil çay', 'Kahve', 'Su'],
    [],
  ],
  [
    'removed the one that I changed, and I want it',
    lineTo(0, { ad: 'Ihlamur' }),
    there.slice(1),
    'Benimki Kalsın',
    1,
    ['Kahve', 'Su', 'Ihlamur'],
    [],
  ],
  [
    'changed the one that I removed, and wants it',
    ({ form }) => form!.lineList('m_kalemler').remove(form!.lineList('m_kalemler').list[0]!.id),
    [line(1, 'Yeşil çay'), ...there.slice(1)],
    'Sunucudaki Kalsın',
    1,
    ['Yeşil çay', 'Kahve', 'Su'],
    [],
  ],
  [
    'changed nothing of what I removed',
    ({ form }) => form!.lineList('m_kalemler').remove(form!.lineList('m_kalemler').list[0]!.id),
    there,
    '',
    0,
    ['Kahve', 'Su'],
    [1],
  ],
])('lines: a colleague has %s', async (_, user, m_kalemler, answer, asked, names, removed) => {
  const { texts, open, after } = await together(user, { m_kalemler }, answer);
  expect(texts).toHaveLength(asked);
  expect(open.form!.lines('m_kalemler').map(one => one.ad)).toEqual(names);
  expect(after.m_silinecek_kalemler ?? []).toEqual(removed);
});

test.each<[string, Partial<FormDefinition>, string]>([
  [
    'before it goes out',
    {
      prepareBody: () => {
        throw new Error('Hesap yok');
      },
    },
    'Hesap yok',
  ],
  [
    'on its way',
    {
      api: {
        add: () => {
          throw new Error('Hesap yok');
        },
      },
    },
    'yapılmış olabilir',
  ],
])('a fault of our own %s is said, and the form stays', async (_, more, text) => {
  const open = new OpenForm({ ...def, ...more }, { mod: 'New' }, createTestServices(), () => {});
  const error = jest.spyOn(console, 'error').mockReturnValue();
  await open.load();
  await open.save();
  expect([open.problem.get(), open.saving.get()]).toEqual([expect.stringContaining(text), false]);
  error.mockRestore();
});

test('a fault after the save leaves no doubt that it is stored', async () => {
  const afterSave = async () => {
    throw new Error('Yazıcı yok');
  };
  const app = createTestServices({ replies: { fis_ekle: { _key: 9 } } });
  const close = jest.fn();
  const open = new OpenForm({ ...def, afterSave }, { mod: 'New' }, app, close);
  await open.load();
  const error = jest.spyOn(console, 'error').mockReturnValue();
  await open.save();
  error.mockRestore();
  expect(close).toHaveBeenCalledTimes(1);
  expect(app.messages.at(-1)).toMatch(/kaydedildi.*Yazıcı yok/i);
});
