import { changes } from '@/core/changes';
import { data } from '@/core/data';
import { followClock } from '@/core/days';
import { keyText, sameKey } from '@/core/keys';
import { editLine } from '@/framework/form/formSteps';
import { OpenForm } from '@/framework/form/open';
import { lineScreen, type Surroundings, saveInTest, testIo } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { movements } from '../movements/kinds';
import { Ure3111Dynamic } from '../movements/Ure3110';
import { Ure3111 } from '../movements/Ure3111';
import { stateActions } from '../states';
import { company } from '../testing';
import { keyFor } from './movement';
import { KINDS, LINES, UNIT } from './order';
import { Ure3101, Ure3101IsEmriKalemleri } from './Ure3101';

const KEY = '9223365439785136999';
const units = [[KEY, 'Adet', '1'], ['12', 'Koli', '12'], KEY];
const line = (_key: number, kalemturu: string, more: Values = {}): Values => ({
  _key,
  _user: 4,
  _level1: 1,
  kalemturu,
  aciklama: '',
  m_seriler: [],
  _key_scf_stokkart: { _key: `${_key}0`, stokkartkodu: `S${_key}`, ozelalanf: 'A1*A2' },
  _key_scf_stokkart_birimleri_gercek: units,
  _key_sis_depo: { _key: 0 },
  miktar_gercek: '5',
  anamiktar_gercek: '5',
  miktar_plan: '',
  ozelalan1_gercek: '3',
  ozelalan2_gercek: '',
  ...more,
});
const field = (fieldname: string, widgettype = 'text', more = {}) => ({
  fieldname,
  widgettype,
  title: fieldname,
  show: true,
  ...more,
});
const names = ['ozelalan2_gercek', 'miktar_gercek', '_key_scf_stokkart_birimleri_gercek'];
const template = [
  {
    pagename: 'Genel',
    pagetype: 'Normal',
    modelname: 'ure_is_emri',
    alanlar: [field('ure_is_emri.aciklama'), field('ure_is_emri.bitistarihi_plan', 'date')],
  },
  {
    pagename: 'Kalemler',
    pagetype: 'Liste',
    tagname: 'm_kalemler',
    alanlar: names.map(name => field(`k.${name}`, name.startsWith('_key') ? 'combo' : 'text')),
  },
];
const order = {
  _key: KEY,
  aciklama: 'Koli',
  m_kalemler: [line(1, '1'), line(2, '2')],
  m_operatorhareketleri: [],
};
const around = (more: Surroundings['replies'] = {}): Surroundings => ({
  replies: {
    sis_dinamik_ekran_getir: template,
    ure_is_emri_getir: order,
    ure_is_emri_guncelle: {},
    ...more,
  },
});
const props = { mod: 'Modify', data: { _key: KEY, durum: '2' }, parameters: { operatorKodu: '102' } };

test('all of a line goes back: keys as keys, empty texts as they are, no bookkeeping', async () => {
  const { body } = await saveInTest(Ure3101.def, props, around());
  expect(body!.m_operatorhareketleri).toBeUndefined();
  expect(body!.m_kalemler[0]).toEqual({
    _key: 1,
    kalemturu: '1',
    aciklama: '',
    _key_scf_stokkart: '10',
    _key_scf_stokkart_birimleri_gercek: KEY,
    _key_sis_depo: null,
    miktar_gercek: '5',
    anamiktar_gercek: '5',
    miktar_plan: 0,
    ozelalan1_gercek: '3',
    ozelalan2_gercek: '',
  });
});

test('opened and saved unchanged, the record stays as it was', async () => {
  const { send, result, work } = company();
  const data = work('IE-001');
  const stored = () => {
    const { _date, ...record } = result('ure_is_emri_getir', { key: data._key });
    return record;
  };
  const before = stored();
  const { closed } = await saveInTest(Ure3101.def, { mod: 'Modify', data }, { server: send });
  expect(closed).toBeTruthy();
  expect(stored()).toEqual(before);
});

test('what others have recorded meanwhile is not undone', async () => {
  let reads = 0;
  const later = {
    ...order,
    m_kalemler: [line(1, '1', { miktar_gercek: '8', anamiktar_gercek: '8' }), line(2, '2')],
  };
  const replies = { ure_is_emri_getir: () => (reads++ ? later : order) };
  const { body } = await saveInTest(Ure3101.def, props, around(replies));
  expect(body!.m_kalemler.map((one: Values) => one.miktar_gercek)).toEqual(['8', '5']);
});

test('two record on one work order while it stands changed on the screen: both count, and nobody is asked', async () => {
  const { send, result, work } = company();
  const { _key } = work('IE-002');
  const made = () => {
    const lines: Values[] = result('ure_is_emri_getir', { key: _key }).m_kalemler;
    return Number(lines.find(one => one.kalemturu === '1')!.miktar_gercek);
  };
  let serial = 0;
  const record = (miktar: string) => {
    const kart = { _key_ure_is_emri: _key, turu: '1', miktar, hareketkodu: `OHT${++serial}` };
    expect(send('ure_is_emri_operator_hareket_ekle', { kart }).state).toBe('done');
    changes.note();
  };
  const before = made();
  const io = testIo({ server: send, screens: { Ure3111: () => record('2') } });
  const open = new OpenForm(Ure3101.def, { mod: 'Modify', data: work('IE-002') }, io, () => {});
  await open.load();
  const { form } = open;
  form!.choose('baslangicsaati_gercek', '07:15');
  form!.fire(`press:${keyFor(movements.find(one => one.turu === 1)!)}`);
  await form!.settle();
  expect(form!.lines('m_operatorhareketleri').at(-1)).toMatchObject({ hareketkodu: 'OHT1' });
  record('3');
  await open.save();
  expect([open.problem.get(), made() - before, io.asked]).toEqual(['', 5, ['Kaydet']]);
});

test.each(['Benimki Kalsın', 'Sunucudaki Kalsın'])(
  'boxes typed over the pieces that an operator records: one question in both units, and "%s" keeps them apart',
  async whose => {
    const { send, result, work } = company();
    const { _key } = work('IE-002');
    const honey = (): Values =>
      result('ure_is_emri_getir', { key: _key }).m_kalemler.find(
        (one: Values) => one._key_scf_stokkart.stokkartkodu === 'GDA-028',
      );
    const [at, before] = [UNIT + KINDS[1], honey()];
    const [[piece], [box]] = before[at];
    const edits = { miktar_gercek: '3', [at]: box };
    const io = testIo({
      server: send,
      answers: { 'Bu Arada Değişmiş': whose },
      screens: { Ure3101IsEmriKalemleri: lineScreen(Ure3101IsEmriKalemleri.line, edits, { server: send }) },
    });
    const ask = jest.spyOn(io, 'ask');
    const open = new OpenForm(Ure3101.def, { mod: 'Modify', data: work('IE-002') }, io, () => {});
    await open.load();
    const line = open.form!.tabLines(LINES).list.find(one => sameKey(one.values._key, before._key))!;
    await editLine(io, open.form!, LINES, line.id);
    const sarf = { turu: '4', _key_scf_stokkart_sarf: before._key_scf_stokkart._key };
    const kart = { _key_ure_is_emri: _key, miktar: '5', hareketkodu: 'OHK', ...sarf };
    expect(send('ure_is_emri_operator_hareket_ekle', { kart }).state).toBe('done');
    await open.save();
    const pieces = Number(before.miktar_gercek) + 5;
    expect(ask.mock.calls.flatMap(([title, text]) => (title === 'Bu Arada Değişmiş' ? [text] : []))).toEqual([
      expect.stringMatching(/Koli[\s\S]*Adet/),
    ]);
    const { miktar_gercek, anamiktar_gercek, [at]: unit } = honey();
    expect([miktar_gercek, anamiktar_gercek, keyText(unit.at(-1))].map(Number)).toEqual(
      (whose === 'Benimki Kalsın' ? [3, 36, keyText(box)] : [pieces, pieces, keyText(piece)]).map(Number),
    );
  },
);

test('a dimension changes the quantity, a unit the main one; leaving the line changes nothing', async () => {
  const edit = async (edits: Values | undefined) => {
    const io = testIo({
      ...around(),
      screens: { Ure3101IsEmriKalemleri: edits && lineScreen(Ure3101IsEmriKalemleri.line, edits) },
    });
    const open = new OpenForm(Ure3101.def, props as any, io, () => {});
    await open.load();
    await editLine(io, open.form!, 'm_kalemler', open.form!.tabLines('m_kalemler').list[0]!.id);
    const { miktar_gercek, anamiktar_gercek, ozelalan2_gercek } = open.form!.lines('m_kalemler')[0]!;
    return [ozelalan2_gercek, miktar_gercek, anamiktar_gercek];
  };
  expect(await edit({ ozelalan2_gercek: '4' })).toEqual(['4', '12', '12']);
  expect(await edit({ ozelalan2_gercek: '4', _key_scf_stokkart_birimleri_gercek: '12' })).toEqual([
    '4',
    '12',
    '144',
  ]);
  expect(await edit(undefined)).toEqual(['', '5', '5']);
});

test.each(['Mamül Üretimi', 'Fire Çıkışı', 'Sarf Girişi'])(
  'a recorded movement says that it was %s, of which material and in which unit',
  async $tur => {
    const { send, result, work } = company();
    const { _key: key } = work('IE-002');
    const { line, turu, column } = movements.find(one => one.text === $tur)!;
    const materials: Values[] = result('ure_is_emri_getir', { key }).m_kalemler;
    const stock = materials.find(one => one.kalemturu === line)!._key_scf_stokkart;
    const kart = { _key_ure_is_emri: key, turu: String(turu), miktar: '2', hareketkodu: 'OH9' };
    const sent = { kart: { ...kart, ...(column && { [column]: stock._key }) } };
    expect(send('ure_is_emri_operator_hareket_ekle', sent).state).toBe('done');

    const words = { $tur, $malzeme: stock.aciklama, $miktar: '2,00 Adet' };
    const [{ _key }] = result('ure_is_emri_operator_hareket_listele', { limit: 1 });
    const move = result('ure_is_emri_operator_hareket_getir', { key: _key });
    const io = testIo({ server: send });
    expect(await Ure3111Dynamic.def.fit!(move, io)).toMatchObject(words);
    const order = await Ure3101.def.fit!(result('ure_is_emri_getir', { key }), io);
    expect(order.m_operatorhareketleri.at(-1)).toMatchObject(words);
  },
);

test('a movement that was stored unheard stands as it was, whatever was typed since: no second one is made', async () => {
  const { send, result, work } = company();
  data.datalogin = { ...data.datalogin, user_name: 'demo' };
  const add = 'ure_is_emri_operator_hareket_ekle';
  // Its answer is lost, and for a moment the server can't be asked.
  const dark = [add, 'sis_sistem_zamani_getir'];
  const io = testIo({
    server(method, args) {
      const outcome = send(method, args);
      if (!dark.includes(method)) return outcome;
      dark.splice(dark.indexOf(method), 1);
      return { state: 'unknown' };
    },
  });
  const ask = jest.spyOn(io, 'ask');
  const closed = jest.fn();
  const parameters = {
    urunTur: '1',
    hareketTuru: 1,
    _key: work('IE-002')._key,
    operatorKodu: '101',
    mKalem: [],
  };
  const open = new OpenForm(Ure3111.def, { mod: 'New', parameters }, io, closed);
  await open.load();
  for (const made of ['12', '15']) {
    expect(closed).not.toHaveBeenCalled();
    open.form!.choose('miktar', made);
    await open.save();
  }
  expect(closed).toHaveBeenCalled();
  expect(ask.mock.calls.map(([, text]) => text)).toEqual([expect.stringMatching(/içinde değil\.\n12 /)]);
  const [{ miktar }] = result('ure_is_emri_operator_hareket_listele', { limit: 1 });
  expect([Number(miktar), io.calls.filter(({ method }) => method === add).length]).toEqual([12, 1]);
});

test('an order that was taken up again unheard is shown as it is: its bookings are undone, and it has to be completed anew', async () => {
  const { send, work } = company();
  const move = 'ure_is_emri_durum_degistir';
  const io = testIo({
    server(method, args) {
      const outcome = send(method, args);
      return method === move ? { state: 'unknown' } : outcome;
    },
  });
  const row = work('IE-007');
  const open = new OpenForm(Ure3101.def, { mod: 'Modify', data: row }, io, jest.fn());
  await open.load();
  const offered = () => stateActions.filter(({ when }) => when!(open.form!)).map(({ text }) => text);
  expect(offered()).toEqual(['Devam Ediyor']);
  open.form!.fire('press:changedurum_2');
  await open.form!.settle();
  await new Promise(setImmediate);
  expect(offered()).toEqual(['Tamamlandı', 'İptal Et']);
});

describe('what an operator records', () => {
  const mKalem = [
    {
      stokKey: '10',
      kalemturu: '1',
      planlananMiktar: '10',
      gerceklesenMiktar: '4',
      netagirlik: '2.5',
      dara: 'E',
    },
    { stokKey: '20', kalemturu: '2', planlananMiktar: '8', gerceklesenMiktar: '1' },
    { stokKey: '30', kalemturu: '3', planlananMiktar: '8', gerceklesenMiktar: '1' },
  ];
  const before = { _key: '77', miktar: '12', hareketkodu: 'OH1' };
  const save = (
    urunTur: string,
    edits: Values,
    parameters: Values = {},
    more: Values = {},
    replies: Surroundings['replies'] = {},
  ) =>
    saveInTest(
      Ure3111.def,
      {
        mod: 'New',
        parameters: { urunTur, hareketTuru: 9, _key: KEY, operatorKodu: '102', mKalem, ...more },
      },
      {
        parameters,
        replies: {
          sis_dinamik_ekran_getir: [],
          ure_operator_listele: [{ _key: '5', operatorkodu: '102', adi: 'Ümit' }],
          ure_is_emri_operator_hareket_listele: [before],
          ure_is_emri_operator_hareket_ekle: {},
          ...replies,
        },
      },
      edits,
    );

  test.each([
    ['1', {}, { _key_scf_stokkart_sarf: 0, _key_scf_stokkart_fire: 0, miktar: 0 }],
    ['2', { miktar: '3.5' }, { _key_scf_stokkart_sarf: '20', _key_scf_stokkart_fire: 0, miktar: '3.5' }],
    ['3', {}, { _key_scf_stokkart_sarf: 0, _key_scf_stokkart_fire: '30' }],
    ['1', { miktar_terazi: '12.9', _key_scf_stokkart_dara: '10' }, { miktar: '10.4', miktar_terazi: '12.9' }],
    ['1', { miktar_terazi: '2.85', _key_scf_stokkart_dara: '10' }, { miktar: '0.35' }],
  ])('kind %s with %j', async (kind, edits, expected) => {
    const { body } = await save(kind, edits);
    expect(body).toMatchObject({ _key_ure_is_emri: KEY, _key_ure_operator: '5', turu: '9', ...expected });
  });

  describe('of work that was done from then to then', () => {
    const [yesterday, day] = ['2026-02-28', '2026-03-01'];
    afterEach(() => followClock(new Date().toISOString()));
    const at = (moment: string) => ({ tarih: moment.slice(0, 10), saat: `${moment.slice(11)}:7` });
    /** When it began. `before`: when the step before was recorded; `own`: when its operator has recorded something. */
    const begun = async (now: string, before: string[], own: string[], edits: Values = {}) => {
      followClock(`${now}:20`);
      const recorded = ({ filters }: Values) =>
        (filters[0].field === '_key_ure_operator' ? own : before).map(at);
      const replies = { ure_is_emri_operator_hareket_listele: recorded };
      const { body } = await save('1', edits, {}, { isEmriKey: '3' }, replies);
      return `${body!.baslangictarihi} ${body!.baslangicsaati.slice(0, 5)}`;
    };

    test.each([
      ['when the step before was recorded', `${day} 10:05`, [`${day} 08:40`], [], `${day} 08:40`],
      ['now, if that was yesterday', `${day} 10:05`, [`${yesterday} 11:20`], [], `${day} 10:05`],
      ['now, if that was last night', `${day} 08:30`, [`${yesterday} 23:40`], [], `${day} 08:30`],
      ['when his own last work ended', `${day} 10:05`, [`${day} 08:40`], [`${day} 09:30`], `${day} 09:30`],
      ['now, if he has just come', `${day} 08:05`, [], [`${yesterday} 17:00`], `${day} 08:05`],
      [
        'before midnight',
        `${day} 00:30`,
        [`${yesterday} 22:50`],
        [`${yesterday} 22:20`],
        `${yesterday} 22:50`,
      ],
      ['his own before midnight', `${day} 06:04`, [], [`${yesterday} 23:50`], `${yesterday} 23:50`],
      [
        'now, if he went home this morning',
        `${day} 22:10`,
        [`${day} 05:40`],
        [`${day} 06:03`],
        `${day} 22:10`,
      ],
    ])('a movement begins %s', async (_, now, before, own, is) =>
      expect(await begun(now, before, own)).toBe(is),
    );

    test.each([
      ['an hour before midnight is the evening before', { baslangicsaati: '22:15' }, `${yesterday} 22:15`],
      ['one after it is of the same night', { baslangicsaati: '00:10' }, `${day} 00:10`],
      ['a chosen day stays', { baslangictarihi: day, baslangicsaati: '22:15' }, `${day} 22:15`],
      [
        'an hour stays when the end is put right after it',
        { baslangicsaati: '22:15', saat: '23:30', tarih: yesterday },
        `${yesterday} 22:15`,
      ],
      ['what ended later isn’t what it follows', { saat: '00:20' }, `${day} 00:20`],
    ])('at 01:40, %s', async (_, edits, is) =>
      expect(await begun(`${day} 01:40`, [], [`${day} 00:50`], edits)).toBe(is),
    );

    test.each([
      ['when it was opened until now', '08:05', `${day} 11:30`, [], {}, `${day} 08:05 11:30`],
      ['since his last work', '08:05', `${day} 11:30`, [`${day} 07:50`], {}, `${day} 07:50 11:30`],
      ['until he says', '08:05', `${day} 11:30`, [], { saat: '10:15' }, `${day} 08:05 10:15`],
      [
        'of the hour that he says',
        '08:05',
        `${day} 11:30`,
        [],
        { baslangicsaati: '07:45' },
        `${day} 07:45 11:30`,
      ],
      ['over midnight', '22:00', '2026-03-02 05:40', [], {}, `${day} 22:00 05:40`],
      [
        'and none of a night when it stood open',
        '17:10',
        '2026-03-02 08:00',
        [],
        {},
        '2026-03-02 08:00 08:00',
      ],
      ['but none of its own for material', '08:05', `${day} 11:30`, [], {}, `${day} 11:30 11:30`, '2'],
    ])('a form that stays open records work %s', async (_, opened, saved, own, edits, is, urunTur = '1') => {
      followClock(`${day} ${opened}:20`);
      const io = testIo({
        replies: {
          sis_dinamik_ekran_getir: [],
          ure_operator_listele: [{ _key: '5', operatorkodu: '102', adi: 'Ümit' }],
          ure_is_emri_operator_hareket_listele: own.map(at),
          ure_is_emri_operator_hareket_ekle: {},
        },
      });
      const parameters = { urunTur, hareketTuru: 9, _key: KEY, operatorKodu: '102', mKalem };
      const open = new OpenForm(Ure3111.def, { mod: 'New', parameters }, io, jest.fn());
      await open.load();
      for (const [name, value] of Object.entries(edits)) open.form!.choose(name, value);
      followClock(`${saved}:50`);
      await open.save();
      const { kart } = io.calls.find(({ method }) => method === 'ure_is_emri_operator_hareket_ekle')!.args;
      const [from, until] = [kart.baslangicsaati, kart.saat].map(time => time.slice(0, 5));
      expect(`${kart.baslangictarihi} ${from} ${until}`).toBe(is);
      expect(kart.tarih).toBe(saved.slice(0, 10));
    });
  });

  const BEFORE = '_key_ure_is_emri_operator_hareket_bagimli';
  const linked = { 'ure.zorunlu.operatorhareketi.baglihareket': 'E' };
  test.each([
    ['the first step', '1', {}],
    ['a material', '2', { isEmriKey: '3' }],
  ])('where movements have to be linked, %s goes without: nothing came before it', async (_, kind, more) => {
    expect((await save(kind, { miktar: '3' }, linked, more)).body).toMatchObject({
      miktar: '3',
      [BEFORE]: 0,
    });
  });

  test.each([
    ['nobody is at the machine', {}, { 'mob.uretim.operatorsecimi': 'E' }, { operatorKodu: '' }, 'Operatör'],
    [
      'less than the container',
      { miktar_terazi: '1', _key_scf_stokkart_dara: '10' },
      {},
      {},
      'Terazi değeri',
    ],
    ['what came before isn’t chosen', {}, linked, { isEmriKey: '3' }, 'seçmelisiniz'],
    [
      'more than came before',
      { [BEFORE]: '77' },
      { 'ure.ure.operator.hareket.bagli.miktar.kontrol': 'H' },
      { isEmriKey: '3' },
      'Ön üretim miktarından (12) daha fazla (14) üretilemez!',
    ],
  ])('%s: nothing is sent', async (_, edits, parameters, more, text) => {
    const { body, open } = await save('1', edits, parameters, more);
    expect(body).toBeUndefined();
    expect(open.problem.get()).toContain(text);
  });
});
