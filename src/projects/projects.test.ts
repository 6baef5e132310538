import { data } from '@/core/data';
import { field, type Page, page } from '@/framework/form/template';
import {
  lineScreen,
  openWithSlowRates,
  type Steps,
  saveInTest,
  type TestSetup,
} from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { ProjectDistributionForm, ProjectDistributionLineForm } from './projectDistributionForm';
import { ProjectSlipForm } from './projectSlipForm';

const [HARBOUR, INLAND] = [11, 12];
const depots = [5, 6, 7].map(_key => ({ _key, depoadi: `Depo ${_key}` }));

beforeEach(() => {
  data.subeler = [
    { _key: HARBOUR, subeadi: 'Liman', depolar: depots.slice(0, 2) },
    { _key: INLAND, subeadi: 'Ova', depolar: depots.slice(2) },
  ] as never;
  data.depolar = depots as never;
  data.ontanimli__key_sis_depo = 6 as never;
});

const named = (table: string, kind: string, ...names: string[]) =>
  names.map(name => field(`${table}.${name}`, name, kind));

describe('a project slip', () => {
  const LIRA = 1;
  const EURO = 2;
  const stored = {
    _key: 900,
    fisno: 'PF1',
    _key_prj_proje: { _key: 3, kodu: 'P3' },
    _key_sis_sube: { _key: HARBOUR },
    _key_sis_depo: { _key: 5 },
    _key_sis_doviz: { _key: EURO },
    dovizkuru: '38.5',
    belgeturu: 4,
    _key_belge: { _key: 77, fisno: 'FT77' },
  };
  const around: TestSetup = {
    rates: { [EURO]: '51.2' },
    defaults: { currency: LIRA },
    replies: {
      prj_proje_fisi_getir: stored,
      prj_proje_fisi_guncelle: 'ok',
      prj_proje_fisi_ekle: 'ok',
      sis_dinamik_ekran_getir: [
        page('Genel', [
          ...named('prj_proje_fisi', 'text', 'fisno'),
          ...named('prj_proje_fisi', 'lookup', '_key_prj_proje', '_key_belge'),
          ...named(
            'prj_proje_fisi',
            'combo',
            '_key_sis_sube',
            '_key_sis_depo',
            '_key_sis_doviz',
            'belgeturu',
          ),
          ...named('prj_proje_fisi', 'numeric', 'dovizkuru', 'tutar'),
        ]),
      ],
    },
  };
  const save = (edits: Values, mod = 'Modify') =>
    saveInTest(ProjectSlipForm.def, { mod, data: mod === 'New' ? undefined : { _key: 900 } }, around, edits);

  test.each<[string, string, Values, Values]>([
    ['keeps the rate that it was booked with', 'Modify', { fisno: 'PF2' }, { dovizkuru: '38.5' }],
    ['takes the rate of another currency', 'Modify', { _key_sis_doviz: LIRA }, { dovizkuru: '1' }],
    // A warehouse whose key is the number of a kind of document says nothing about the document.
    ['keeps its document when it moves', 'Modify', { _key_sis_depo: 6 }, { _key_belge: 77 }],
    ['lets go of its document with the kind', 'Modify', { belgeturu: 2 }, { _key_belge: 0 }],
    ['moves to a warehouse of its new branch', 'Modify', { _key_sis_sube: INLAND }, { _key_sis_depo: 7 }],
    [
      'begins in the usual warehouse of the first branch',
      'New',
      { _key_prj_proje: { _key: 3 } },
      { _key_sis_sube: HARBOUR, _key_sis_depo: 6 },
    ],
  ])('%s', async (_, mod, edits, expected) => {
    const { body } = await save(edits, mod);
    expect(body).toMatchObject(expected);
  });

  test.each<[string, Steps, string]>([
    ['the day’s', [['rate', '51.2']], '51.2'],
    [
      'typed while that is on its way',
      [
        ['dovizkuru', '50'],
        ['rate', '51.2'],
      ],
      '50',
    ],
    [
      'another day’s',
      [
        ['rate', '51.2'],
        ['tarih', '2026-02-02'],
        ['rate', '49'],
      ],
      '49',
    ],
    [
      'back to lira before it comes',
      [
        ['_key_sis_doviz', LIRA],
        ['rate', '51.2'],
      ],
      '1',
    ],
  ])('has a rate: %s', async (_, steps, dovizkuru) => {
    const { act, save } = await openWithSlowRates(ProjectSlipForm.def, { mod: 'New' }, around);
    await act(['_key_prj_proje', { _key: 3 }], ['_key_sis_doviz', EURO], ...steps);
    expect(await save()).toMatchObject({ dovizkuru });
  });

  test('the save question shows its amount in its own currency', async () => {
    data.dovizKurList = [{ _key: EURO, adi: 'EUR' }] as never;
    const { open } = await save({
      aciklama: 'Vinç',
      tutar: '1250.5',
      _key_prj_proje: { _key: 3, kodu: 'P3' },
    });
    expect(await recordConfirmationTexts(open)).toContain('tutar: 1 250,5 €');
  });

  test.each<[string, mod: string, Values, string[]]>([
    ['a copied slip names the document that it is still linked to', 'Copy', {}, ['_key_belge: FT77']],
    ['but not one that the user has picked', 'Copy', { _key_belge: { _key: 78, fisno: 'FT78' } }, []],
    ['a stored slip keeps its document without a word', 'Modify', {}, []],
  ])('%s', async (_, mod, edits, expected) => {
    // With an amount, the question doesn't list what was typed.
    const { app } = await save({ tutar: '5', ...edits }, mod);
    const texts = app.questionTexts.flatMap(text => text.split('\n'));
    expect(texts.filter(text => text.includes('_key_belge'))).toEqual(expected);
  });

  test('warns if its linked document is in another currency', async () => {
    Object.assign(data, { anadovizadi: 'TL', dovizKurList: [{ _key: EURO, adi: 'EUR' }] });
    const invoice = { _key: 78, fisno: 'FT78', dovizturu: 'EUR' };
    const edits = { _key_prj_proje: { _key: 3 }, belgeturu: 4, tutar: '2710.49', _key_belge: invoice };
    const saveWith = async (more: Values, ...presses: string[]) => {
      const answers = {
        get Kaydet() {
          return presses.shift() ?? 'Tamam';
        },
      };
      const setup = { ...around, answers };
      const { body, open } = await saveInTest(ProjectSlipForm.def, { mod: 'New' }, setup, {
        ...edits,
        ...more,
      });
      const texts = await recordConfirmationTexts(open);
      return { body, warnings: texts.filter(text => text.startsWith('Bağlı belge')) };
    };
    expect((await saveWith({})).warnings).toEqual(['Bağlı belge EUR, tutar TL [EUR Yap]']);
    const { body, warnings } = await saveWith({}, 'EUR Yap');
    expect(body).toMatchObject({ tutar: '2710.49', _key_sis_doviz: EURO, dovizkuru: '51.2' });
    expect(warnings).toEqual([]);
    // A task has no currency.
    expect((await saveWith({ _key_belge: { _key: 79 } })).warnings).toEqual([]);
  });

  describe('whoever may not see invoices’ amounts', () => {
    const open = (props: Values = {}, record: Values = {}) =>
      openWithSlowRates(
        ProjectSlipForm.def,
        { mod: 'Modify', data: { _key: 900 }, ...props },
        {
          ...around,
          rights: [],
          replies: { ...around.replies, prj_proje_fisi_getir: { ...stored, tutar: '651.5', ...record } },
        },
      );
    const amountIn = ({ shownFields, values }: Awaited<ReturnType<typeof open>>['form']) =>
      shownFields.some(({ fieldname }) => fieldname === 'prj_proje_fisi.tutar') ? values.tutar : 'hidden';

    test.each<[string, Values, Values, unknown]>([
      ['doesn’t read what a slip repeats of one', {}, {}, 'hidden'],
      ['reads a slip without a document', {}, { belgeturu: 0, _key_belge: 0 }, '651.5'],
      ['enters the amount of a copy himself', { isDataCopy: true }, {}, null],
    ])('%s', async (_, props, record, amount) => {
      const { form } = await open(props, record);
      expect(amountIn(form)).toBe(amount);
    });

    test('changes the rest of such a slip', async () => {
      const { act, save, app } = await open();
      await act(['fisno', 'PF2']);
      expect(await save()).toMatchObject({ fisno: 'PF2' });
      expect(app.questionTexts.join()).not.toContain('651');
    });

    test.each<[string, unknown]>([
      ['belgeturu', 0],
      ['_key_belge', { _key: 78, fisno: 'FT78' }],
    ])('enters the amount anew after a change of %s', async (name, value) => {
      const { act, form, save, app } = await open();
      await act([name, value]);
      expect(amountIn(form)).toBeNull();
      expect(app.messages).toEqual(['Tutar boşaltıldı, yeniden girin.']);
      await act(['tutar', '700'], ['_key_belge', { _key: 79, fisno: 'FT79' }]);
      expect(amountIn(form)).toBe('700');
      expect(await save()).toMatchObject({ tutar: '700', _key_belge: 79 });
    });

    test('keeps a colleague’s new amount when he changes the day, and with it the rate', async () => {
      const amounts = ['651.5', '800'];
      const { body, app } = await saveInTest(
        ProjectSlipForm.def,
        { mod: 'Modify', data: { _key: 900 } },
        {
          rights: [],
          rates: { [`${EURO} 2026-02-01`]: '38.5', [`${EURO} 2026-02-02`]: '39' },
          replies: {
            ...around.replies,
            prj_proje_fisi_getir: () => ({ ...stored, tarih: '2026-02-01', tutar: amounts.shift() ?? '800' }),
            sis_dinamik_ekran_getir: [
              ...(around.replies!.sis_dinamik_ekran_getir as Page[]),
              page('Gün', named('prj_proje_fisi', 'date', 'tarih')),
            ],
          },
        },
        { tarih: '2026-02-02' },
      );
      expect(body).toMatchObject({ tarih: '2026-02-02', dovizkuru: '39' });
      expect(body).not.toHaveProperty('tutar');
      expect(app.questionTexts.join()).not.toMatch(/651|800/);
    });
  });

  test('belongs to a project', async () => {
    const { body, open } = await save({ _key_prj_proje: null });
    expect(body).toBeUndefined();
    expect(open.problem.get()).toBe('Proje bilgisi girilmelidir!');
  });
});

test('an amount stays in its currency if a colleague changes both amount and currency meanwhile', async () => {
  const stored = {
    _key: 900,
    _key_prj_proje: { _key: 3 },
    tutar: '1000',
    _key_sis_doviz: 2,
    dovizkuru: '40',
  };
  let now: Values = stored;
  const { act, save, app } = await openWithSlowRates(
    ProjectSlipForm.def,
    { mod: 'Modify', data: { _key: 900 } },
    {
      replies: {
        prj_proje_fisi_getir: () => now,
        prj_proje_fisi_guncelle: 'ok',
        sis_dinamik_ekran_getir: [
          page('Genel', [
            ...named('prj_proje_fisi', 'lookup', '_key_prj_proje'),
            ...named('prj_proje_fisi', 'combo', '_key_sis_doviz'),
            ...named('prj_proje_fisi', 'numeric', 'tutar', 'dovizkuru'),
          ]),
        ],
      },
      answers: { 'Bu Arada Değişmiş': 'Benimki Kalsın' },
    },
  );
  await act(['tutar', '1200']);
  now = { ...stored, tutar: '40000', _key_sis_doviz: 1, dovizkuru: '1' };
  expect(await save()).toMatchObject({ tutar: '1200', _key_sis_doviz: 2, dovizkuru: '40' });
  expect(app.questionTitles.filter(title => title === 'Bu Arada Değişmiş')).toHaveLength(1);
});

describe('a distribution template', () => {
  const line = (_key: number, oran: string) => ({ _key, oran, _key_prj_proje: { _key: 3, kodu: 'P3' } });
  const around = (more: TestSetup = {}): TestSetup => ({
    ...more,
    replies: {
      prj_proje_dagitim_getir: {
        _key: 800,
        kodu: 'D1',
        // A warehouse with the key of a branch ticks no branch.
        _key_sis_sube_list: [{ _key: INLAND }],
        _key_sis_depo_list: [{ _key: HARBOUR }],
        m_kalemler: [line(1, '60'), line(2, '40')],
      },
      prj_proje_dagitim_guncelle: 'ok',
      prj_proje_dagitim_ekle: 'ok',
      sis_dinamik_ekran_getir: [
        page('Genel', [
          ...named('prj_proje_dagitim', 'text', 'kodu'),
          ...named('prj_proje_dagitim', 'mcombo', '_key_sis_sube_list', '_key_sis_depo_list'),
        ]),
        {
          ...page('Kalemler', [
            ...named('prj_proje_dagitim_kalemi', 'lookup', '_key_prj_proje'),
            ...named('prj_proje_dagitim_kalemi', 'numeric', 'oran'),
          ]),
          pagetype: 'Liste',
          tagname: 'm_kalemler',
        },
      ],
    },
  });
  const open = (edits: Values, more?: TestSetup, props: Values = {}) =>
    saveInTest(
      ProjectDistributionForm.def,
      { mod: 'Modify', data: { _key: 800 }, ...props },
      around(more),
      edits,
    );

  test('sends the ticked branches and warehouses, and the key for "all" once at most', async () => {
    const all = ['0', '11', '12'];
    expect((await open({ kodu: 'D2' })).body).toMatchObject({
      _key_sis_sube_list: [`${INLAND}`],
      _key_sis_depo_list: [`${HARBOUR}`],
    });
    expect((await open({ _key_sis_sube_list: all, _key_sis_depo_list: all })).body).toMatchObject({
      _key_sis_sube_list: ['11', '12'],
      _key_sis_depo_list: all,
    });
  });

  test('asks if its shares aren’t 100 % together, and stays open after a no', async () => {
    const lost = { ...around({ answers: { Kaydet: null } }) };
    (lost.replies!.prj_proje_dagitim_getir as Values).m_kalemler[1].oran = '30';
    const { body, app, closed } = await saveInTest(
      ProjectDistributionForm.def,
      { mod: 'Modify', data: { _key: 800 } },
      lost,
      {
        kodu: 'D2',
      },
    );
    expect(app.questionTexts.join()).toMatch(/Oranların toplamı %[\d,]+, %100 değil/);
    expect([body, closed]).toEqual([undefined, undefined]);
  });

  test.each<[Values, boolean]>([
    [{ oran: '0.00', _key_prj_proje: { _key: 3 } }, false],
    [{ oran: '25' }, false],
    [{ oran: '25', _key_prj_proje: { _key: 3 } }, true],
  ])('a line with %j is taken: %s', async (edits, taken) => {
    const { open: template } = await open({}, {}, { mod: 'New' });
    expect(template.problem.get()).toBe('Oran girilmelidir!');
    const opening = {
      parentForm: template.form!,
      linesField: 'm_kalemler',
      mod: 'New',
      title: 'Kalem',
    } as const;
    expect(Boolean(await lineScreen(ProjectDistributionLineForm.line, edits)(opening))).toBe(taken);
  });
});
