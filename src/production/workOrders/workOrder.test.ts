/*
 * Opens the work order form and the form for operators' movements through test services, and
 * checks what is sent, stored, asked or refused. The answers come either from fixed replies, such
 * as those that around() builds, or from the send function of company(), which keeps what was
 * sent, so that a later result() call reads it back. A test loads an OpenForm, changes it by
 * setAsUser, editLine or an emitted press, and saves it; saveInTest is used where the resulting
 * body or the closing is enough. The order matters: open.form is there only after load(), and
 * waitForRules() has to end before the outcome of a press is read. The tests on when work begins
 * also move the clock and fill the device's storage, which are shared, so they put both back.
 */
import { data } from '@/core/data';
import { correctClock } from '@/core/days';
import { keyText, sameKey } from '@/core/keys';
import { savedChanges } from '@/core/savedChanges';
import { editLine } from '@/framework/form/formSteps';
import { OpenForm } from '@/framework/form/openForm';
import { createTestServices, lineScreen, saveInTest, type TestSetup } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { storage } from '@/platform/storage';
import { movementKinds } from '@/production/movements/movementKinds';
import { NewMovementForm } from '@/production/movements/newMovementForm';
import { arrivals } from '@/production/movements/operatorArrivals';
import { OperatorMovementForm } from '@/production/movements/operatorMovements';
import { stateActions } from '@/production/orderStates';
import { company } from '../testing';
import { LINES, QUANTITY_KINDS, UNIT_FIELD } from './convertWorkOrder';
import { actionKeyOf, createMaterial } from './movementRules';
import { WorkOrderForm, WorkOrderLineForm } from './workOrderForm';

/**
 * Too large for a JavaScript number (beyond 2^53), which would round its last digits. It has to
 * stay text from the reply to the sent body.
 */
const KEY = '9223365439785136999';
/**
 * Entries are key, name and factor to the main unit, and the last element is the chosen key. So
 * 'Adet' counts as 1, 'Koli' as 12, and 'Adet' is chosen.
 */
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
/**
 * Neither ozelalan1_gercek nor anamiktar_gercek is on the page. The rules of the line form
 * therefore have to take them from the record, not only from the values shown.
 */
const names = ['ozelalan2_gercek', 'miktar_gercek', '_key_scf_stokkart_birimleri_gercek'];
/**
 * The form finds its pages by modelname and tagname, so these have to match. On the first page
 * only the planned end date stays changeable; aciklama isn't in CHANGEABLE_FIELDS and becomes
 * read-only.
 */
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
/**
 * Replies are keyed by the server's method name. Those in more replace the defaults, and one may
 * be a function, for answers that differ from call to call.
 */
const around = (more: TestSetup['replies'] = {}): TestSetup => ({
  replies: {
    sis_dinamik_ekran_getir: template,
    ure_is_emri_getir: order,
    ure_is_emri_guncelle: {},
    ...more,
  },
});
const props = { mod: 'Modify', data: { _key: KEY, durum: '2' }, parameters: { operatorKodu: '102' } };

test('a line is sent with all its fields: linked records as keys, empty texts unchanged, nothing that only the server fills', async () => {
  const { body } = await saveInTest(WorkOrderForm.def, props, around());
  // prepareBody takes the movements out: saving the order must not send them back, since they are
  // recorded by a call of their own.
  expect(body!.m_operatorhareketleri).toBeUndefined();
  // toEqual also fails on additional fields, so this proves that _user, _level1 and the empty
  // m_seriler are gone. The unit list shrinks to its chosen key, the stock record to '10', and
  // depot key 0 to null. Only a quantity turns from '' into 0; ozelalan2_gercek stays ''.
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
    // _date is among the fields that only the server fills, so a save may alter it although the
    // user changed nothing. It would spoil the comparison.
    const { _date, ...record } = result('ure_is_emri_getir', { key: data._key });
    return record;
  };
  const before = stored();
  const { closed } = await saveInTest(WorkOrderForm.def, { mod: 'Modify', data }, { server: send });
  expect(closed).toBeTruthy();
  expect(stored()).toEqual(before);
});

test('movements that others record in the meantime stay', async () => {
  let reads = 0;
  const later = {
    ...order,
    m_kalemler: [line(1, '1', { miktar_gercek: '8', anamiktar_gercek: '8' }), line(2, '2')],
  };
  // The counter is compared before it goes up: the first read, on opening, gives the old order,
  // and any further one gives the order with 8. The expected '8' can reach the body only if saving
  // reads the order again and takes over quantities that the user hasn't touched.
  const replies = { ure_is_emri_getir: () => (reads++ ? later : order) };
  const { body } = await saveInTest(WorkOrderForm.def, props, around(replies));
  expect(body!.m_kalemler.map((one: Values) => one.miktar_gercek)).toEqual(['8', '5']);
});

test('two operators record movements while the form has unsaved changes: both count, and nobody is asked', async () => {
  const { send, result, work } = company();
  const { _key } = work('IE-002');
  const made = () => {
    const lines: Values[] = result('ure_is_emri_getir', { key: _key }).m_kalemler;
    return Number(lines.find(one => one.kalemturu === '1')!.miktar_gercek);
  };
  let serial = 0;
  // Sends a movement straight to the server, past the open form. The rising serial gives each one
  // its own code, by which OHT1 is recognised below.
  const record = (miktar: string) => {
    const kart = { _key_ure_is_emri: _key, turu: '1', miktar, hareketkodu: `OHT${++serial}` };
    expect(send('ure_is_emri_operator_hareket_ekle', { kart }).state).toBe('done');
    savedChanges.reloadLists();
  };
  const before = made();
  // Ure3111 is the screen that the press below opens. Here opening it records 2 pieces at once, as
  // the first operator would.
  const app = createTestServices({ server: send, screens: { Ure3111: () => record('2') } });
  const open = new OpenForm(WorkOrderForm.def, { mod: 'Modify', data: work('IE-002') }, app, () => {});
  await open.load();
  const { form } = open;
  // Has to come before the press, so that the form already holds an unsaved change when the new
  // movement arrives.
  form!.setAsUser('baslangicsaati_gercek', '07:15');
  form!.emit(`press:${actionKeyOf(movementKinds.find(one => one.turu === 1)!)}`);
  await form!.waitForRules();
  expect(form!.lines('m_operatorhareketleri').at(-1)).toMatchObject({ hareketkodu: 'OHT1' });
  // The second operator records after the form has refreshed itself, so only the save can discover
  // these 3 pieces.
  record('3');
  await open.save();
  // 2 + 3 pieces make 5, so the save has overwritten neither movement. 'Kaydet' is the only
  // question; a conflict would add 'Bu Arada Değişmiş'.
  expect([open.problem.get(), made() - before, app.questionTitles]).toEqual(['', 5, ['Kaydet']]);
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
    const [at, before] = [UNIT_FIELD + QUANTITY_KINDS[1], honey()];
    // Takes the keys of the first two unit entries. The expected values below rely on the first
    // being the unit already chosen, and on the second holding 12 of it.
    const [[piece], [box]] = before[at];
    const edits = { miktar_gercek: '3', [at]: box };
    const app = createTestServices({
      server: send,
      answers: { 'Bu Arada Değişmiş': whose },
      screens: { Ure3101IsEmriKalemleri: lineScreen(WorkOrderLineForm.line, edits, { server: send }) },
    });
    const ask = jest.spyOn(app, 'askUser');
    const open = new OpenForm(WorkOrderForm.def, { mod: 'Modify', data: work('IE-002') }, app, () => {});
    await open.load();
    // A line has two identities: _key comes from the server, while editLine wants the id that the
    // form gave it. So the line is found by the one and opened by the other.
    const line = open.form!.lineList(LINES).list.find(one => sameKey(one.values._key, before._key))!;
    await editLine(app, open.form!, LINES, line.id);
    const sarf = { turu: '4', _key_scf_stokkart_sarf: before._key_scf_stokkart._key };
    const kart = { _key_ure_is_emri: _key, miktar: '5', hareketkodu: 'OHK', ...sarf };
    // Recorded after the line was edited and before the order is saved. That makes the quantity
    // differ on both sides, which is what leads to the question.
    expect(send('ure_is_emri_operator_hareket_ekle', { kart }).state).toBe('done');
    await open.save();
    const pieces = Number(before.miktar_gercek) + 5;
    // Quantity, quantity in the main unit and unit were all changed, yet there must be exactly one
    // question. This holds because mergeTogether in WorkOrderLineForm joins the three. The text
    // has to name both units, or 3 and the number of pieces couldn't be compared.
    expect(ask.mock.calls.flatMap(([title, text]) => (title === 'Bu Arada Değişmiş' ? [text] : []))).toEqual([
      expect.stringMatching(/Koli[\s\S]*Adet/),
    ]);
    const { miktar_gercek, anamiktar_gercek, [at]: unit } = honey();
    // Keeping one's own gives 3 boxes, 3 × 12 = 36 in the main unit, and the box as unit. Keeping
    // the server's gives the old quantity plus 5, in pieces, in both fields. A mixture, such as 3
    // with the piece as unit, would be wrong stock. Number() lets '3' and '3.00' count as equal.
    expect([miktar_gercek, anamiktar_gercek, keyText(unit.at(-1))].map(Number)).toEqual(
      (whose === 'Benimki Kalsın' ? [3, 36, keyText(box)] : [pieces, pieces, keyText(piece)]).map(Number),
    );
  },
);

test('a dimension changes the quantity, a unit the quantity in the main unit; leaving the line changes nothing', async () => {
  const edit = async (edits: Values | undefined) => {
    const app = createTestServices({
      ...around(),
      screens: { Ure3101IsEmriKalemleri: edits && lineScreen(WorkOrderLineForm.line, edits) },
    });
    const open = new OpenForm(WorkOrderForm.def, props as any, app, () => {});
    await open.load();
    await editLine(app, open.form!, 'm_kalemler', open.form!.lineList('m_kalemler').list[0]!.id);
    const { miktar_gercek, anamiktar_gercek, ozelalan2_gercek } = open.form!.lines('m_kalemler')[0]!;
    return [ozelalan2_gercek, miktar_gercek, anamiktar_gercek];
  };
  // 3 × 4 = 12 by the formula, and in 'Adet' with factor 1 the main quantity is 12 too. The
  // quantity set by the first rule has to set off the second.
  expect(await edit({ ozelalan2_gercek: '4' })).toEqual(['4', '12', '12']);
  // The same 12, now counted in 'Koli': 12 × 12 = 144 in the main unit.
  expect(await edit({ ozelalan2_gercek: '4', _key_scf_stokkart_birimleri_gercek: '12' })).toEqual([
    '4',
    '12',
    '144',
  ]);
  // The formula with an empty second dimension doesn't yield 5, so this shows that the rules run
  // on a change and not on mere opening.
  expect(await edit(undefined)).toEqual(['', '5', '5']);
});

test.each(['Mamül Üretimi', 'Fire Çıkışı', 'Sarf Girişi'])(
  'a recorded movement says that it was %s, of which material and in which unit',
  async $tur => {
    const { send, result, work } = company();
    const { _key: key } = work('IE-002');
    const { lineKind, turu, productField } = movementKinds.find(one => one.title === $tur)!;
    const materials: Values[] = result('ure_is_emri_getir', { key }).m_kalemler;
    const stock = materials.find(one => one.kalemturu === lineKind)!._key_scf_stokkart;
    const kart = { _key_ure_is_emri: key, turu: String(turu), miktar: '2', hareketkodu: 'OH9' };
    // A kind without a productField sends no material at all; spreading undefined adds nothing.
    // The expected material is then that of the order's first line of this kind.
    const sent = { kart: { ...kart, ...(productField && { [productField]: stock._key }) } };
    expect(send('ure_is_emri_operator_hareket_ekle', sent).state).toBe('done');

    const words = { $tur, $malzeme: stock.aciklama, $miktar: '2,00 Adet' };
    // Relies on the list beginning with the movement just sent.
    const [{ _key }] = result('ure_is_emri_operator_hareket_listele', { limit: 1 });
    const move = result('ure_is_emri_operator_hareket_getir', { key: _key });
    const app = createTestServices({ server: send });
    expect(await OperatorMovementForm.def.convertRecord!(move, app)).toMatchObject(words);
    // The same words must result when the movement is read as part of its order, where the
    // material and unit come by another path.
    const order = await WorkOrderForm.def.convertRecord!(result('ure_is_emri_getir', { key }), app);
    expect(order.m_operatorhareketleri.at(-1)).toMatchObject(words);
  },
);

test('a movement whose save got no answer is stored once, as it was sent, whatever was typed since', async () => {
  const { send, result, work } = company();
  data.datalogin = { ...data.datalogin, user_name: 'demo' };
  const add = 'ure_is_emri_operator_hareket_ekle';
  // Its answer is lost, and for a moment the server can't be asked.
  const dark = [add, 'sis_sistem_zamani_getir'];
  const app = createTestServices({
    server(method, args) {
      // The server does its work before the answer is dropped: the movement is stored, but the
      // form can't know it. Returning 'unknown' without this call would test a different case.
      const outcome = send(method, args);
      if (!dark.includes(method)) return outcome;
      // Removing the method lets its next call through, so each answer is lost once only.
      dark.splice(dark.indexOf(method), 1);
      return { state: 'unknown' };
    },
  });
  const ask = jest.spyOn(app, 'askUser');
  const closed = jest.fn();
  const parameters = {
    urunTur: '1',
    hareketTuru: 1,
    _key: work('IE-002')._key,
    operatorKodu: '101',
    mKalem: [],
  };
  const open = new OpenForm(NewMovementForm.def, { mod: 'New', parameters }, app, closed);
  await open.load();
  open.form!.setAsUser('baslangicsaati', '07:15');
  // The first round sends 12 and must leave the form open, as its outcome is unknown. The second
  // types 15 and saves again; it has to find out that 12 is already stored and close without
  // sending.
  for (const made of ['12', '15']) {
    expect(closed).not.toHaveBeenCalled();
    open.form!.setAsUser('miktar', made);
    await open.save();
  }
  expect(closed).toHaveBeenCalled();
  expect(ask.mock.calls.map(([, text]) => text)).toEqual([expect.stringMatching(/içinde değil\.\n12 /)]);
  const [{ miktar }] = result('ure_is_emri_operator_hareket_listele', { limit: 1 });
  // The stored quantity is 12, not 15, and the adding method was called once over both saves.
  expect([Number(miktar), app.calls.filter(({ method }) => method === add).length]).toEqual([12, 1]);
});

test('after a change of state without an answer the form offers what fits the real state', async () => {
  const { send, work } = company();
  const move = 'ure_is_emri_durum_degistir';
  const app = createTestServices({
    server(method, args) {
      const outcome = send(method, args);
      // The change takes effect on the server; only its answer is lost.
      return method === move ? { state: 'unknown' } : outcome;
    },
  });
  const row = work('IE-007');
  const open = new OpenForm(WorkOrderForm.def, { mod: 'Modify', data: row }, app, jest.fn());
  await open.load();
  // A function, because isShown has to be asked again after the state has changed.
  const offered = () => stateActions.filter(({ isShown }) => isShown!(open.form!)).map(({ text }) => text);
  expect(offered()).toEqual(['Devam Ediyor']);
  open.form!.emit('press:changedurum_2');
  await open.form!.waitForRules();
  // Lets promise callbacks that are still pending run, beyond the rules already waited for.
  await new Promise(setImmediate);
  expect(offered()).toEqual(['Tamamlandı', 'İptal Et']);
});

test('the planned quantity is shown in the unit in which operators count', () => {
  const units = [
    ['1', 'Kilogram', '1'],
    ['2', 'Tabaka', '0.21'],
  ];
  const line = {
    _key_scf_stokkart: { _key: '9' },
    miktar_plan: '378',
    miktar_gercek: '771',
    $plan: [...units, '1'],
  };
  const planned = (unit: string) => createMaterial({ ...line, $gercek: [...units, unit] }).planlananMiktar;
  // The plan is 378 kilograms. For whoever counts in 'Tabaka', at 0.21 kilograms each, that is 378
  // / 0.21 = 1800.
  expect(['1', '2'].map(planned)).toEqual(['378', '1800']);
});

describe('what an operator records', () => {
  // Stock '10' serves twice: as the product, with 4 of 10 made, and as a container that weighs
  // 2.5. The questions about totals and the scale tests below are computed from these numbers.
  const mKalem = [
    {
      stokKey: '10',
      kalemturu: '1',
      birim: 'Adet',
      planlananMiktar: '10',
      gerceklesenMiktar: '4',
      netagirlik: '2.5',
      dara: 'E',
    },
    { stokKey: '20', birim: 'Adet', kalemturu: '2', planlananMiktar: '8', gerceklesenMiktar: '1' },
    { stokKey: '30', kalemturu: '3', planlananMiktar: '8', gerceklesenMiktar: '1' },
  ];
  const before = { _key: '77', miktar: '12', hareketkodu: 'OH1' };
  // Mind the two similar arguments: parameters are the settings of the system, while more
  // overrides what the screen is opened with, such as operatorKodu or isEmriKey.
  const save = (
    urunTur: string,
    edits: Values,
    parameters: Values = {},
    more: Values = {},
    replies: TestSetup['replies'] = {},
  ) =>
    saveInTest(
      NewMovementForm.def,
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

  // The kind decides which field gets the material: '20' as used, '30' as scrap, none for a
  // product. With a container the scale's value is reduced by its weight: 12.9 - 2.5 = 10.4. The
  // last row needs rounding, as 2.85 - 2.5 gives 0.3500000000000001 in floating point.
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

  // The quantity is added to what is already done: 4 + 6 = 10 just meets the plan and asks
  // nothing, 4 + 50 = 54 asks. Scrap isn't measured against its plan, even at 24 of 8. From 20:45
  // to 08:00 two days later are 24 h + 11 h 15 min = 35 h 15 min.
  test.each<[what: string, kind: string, edits: Values, says: string[]]>([
    ['as many as planned', '1', { miktar: '6' }, []],
    ['fifty for five', '1', { miktar: '50' }, ['Toplam 54 Adet olacak, planlanan 10 Adet']],
    ['three times the material', '2', { miktar: '23' }, ['Toplam 24 Adet olacak, planlanan 8 Adet']],
    ['three times the scrap', '3', { miktar: '23' }, []],
    ['no work at all', '1', { baslangicsaati: '08:00', saat: '08:00' }, ['Süre: 0 dk (08:00 - 08:00)']],
    [
      'a day and a half',
      '1',
      { baslangictarihi: '2026-12-28', baslangicsaati: '20:45', tarih: '2026-12-30', saat: '08:00' },
      ['Süre: 35 sa 15 dk (28.12.2026 20:45 - 08:00)'],
    ],
  ])('%s: who records that is asked only where it is unusual', async (_, kind, edits, says) => {
    // One ordinary hour, so that the rows about quantities raise no question about the duration.
    const worked = { baslangicsaati: '07:00', saat: '08:00' };
    const { app, body } = await save(kind, { ...worked, ...edits });
    const asked = app.questionTexts.flatMap(text =>
      text.split('\n').filter(line => /^(Toplam|Süre)/.test(line)),
    );
    expect(asked).toEqual(says);
    expect(app.questionTitles).toHaveLength(says.length ? 1 : 0);
    expect(body).toBeTruthy();
  });

  const BEFORE = '_key_ure_is_emri_operator_hareket_bagimli';

  describe('the beginning and the end of the work', () => {
    // The corrected clock and the noted arrivals outlive a test. Left in place, an arrival of one
    // shift would become the beginning of another's work.
    afterEach(async () => {
      correctClock(new Date().toISOString());
      for (const name of await storage.keys()) await storage.remove(name);
    });
    interface Shift {
      /** When he has given his code at this device, and when he has recorded something. */
      came?: string[];
      own?: string[];
      /**
       * The clock when the form is opened; without it the form opens at the minute in which it is
       * saved.
       */
      opened?: string;
      saved: string;
      edits?: Values;
      urunTur?: string;
      /** Whoever may have been home since his last work is asked, and says that he hasn't. */
      workedOn?: true;
    }
    // Expects a full date, as dated() returns it. The seconds have one digit on purpose of the
    // format: '2026-12-31 18:00' becomes saat '18:00:7', so times can't be taken apart by fixed
    // width.
    const at = (moment: string) => ({ tarih: moment.slice(0, 10), saat: `${moment.slice(11)}:7` });
    /** Days are named by their last digit: 1 is New Year's Eve. */
    const dated = (moment: string) =>
      moment.replace(/^(\d) /, (_, day) => `${['2026-12-30', '2026-12-31', '2027-01-01'][day]} `);

    test.each<[what: string, shift: Shift, from: string]>([
      [
        'when his own last work ended',
        { came: ['1 16:00', '1 20:00'], own: ['1 18:00'], saved: '1 20:00' },
        '1 18:00',
      ],
      [
        'when he came to his shift',
        { came: ['1 16:01', '1 17:58'], own: ['0 23:50'], saved: '1 18:00' },
        '1 16:01',
      ],
      [
        'when he came, if he worked late last night',
        { came: ['0 22:01', '1 08:02'], own: ['0 22:00'], saved: '1 08:50' },
        '1 08:02',
      ],
      [
        'when he came, after a late shift',
        { came: ['0 23:28', '1 08:00'], own: ['0 23:30'], saved: '1 08:20' },
        '1 08:00',
      ],
      [
        'when he came to his early shift, after a late one',
        { came: ['0 16:00', '0 23:49', '1 07:55'], own: ['0 23:50'], saved: '1 08:40' },
        '1 07:55',
      ],
      [
        'when he came to his second shift of a day, which gives one lot',
        { came: ['1 16:00', '1 23:50'], own: ['1 08:12'], saved: '1 23:52' },
        '1 16:00',
      ],
      [
        'in the morning, where a day gives one lot',
        { came: ['1 07:55', '1 17:50'], saved: '1 17:52' },
        '1 07:55',
      ],
      [
        'in the evening, where a night gives one lot',
        { came: ['0 21:50', '1 06:10', '1 21:45', '2 06:10'], own: ['1 06:12'], saved: '2 06:12' },
        '1 21:45',
      ],
      [
        'when his last work ended, if he says that he hasn’t been home since',
        { came: ['1 21:52', '2 06:08'], own: ['1 22:10'], saved: '2 06:12', workedOn: true },
        '1 22:10',
      ],
      [
        'when he last gave his code, if he says so',
        { came: ['1 16:00', '1 23:50'], own: ['1 11:20'], saved: '1 23:55', workedOn: true },
        '1 16:00',
      ],
      ['in the year before', { came: ['1 22:00'], own: ['1 23:50'], saved: '2 02:10' }, '1 23:50'],
      ['when the form was opened', { opened: '1 16:02', saved: '1 18:00' }, '1 16:02'],
      ['over midnight', { opened: '1 22:00', saved: '2 05:40' }, '1 22:00'],
      ['now, if it stood open over night', { opened: '1 17:10', saved: '2 08:00' }, '2 08:00'],
      [
        'with nothing of its own for material',
        { came: ['1 08:00'], opened: '1 08:05', saved: '1 11:30', urunTur: '2' },
        '1 11:30',
      ],
      [
        'at the hour that he says',
        { opened: '1 08:05', saved: '1 11:30', edits: { baslangicsaati: '07:45' } },
        '1 07:45',
      ],
      [
        'the evening before, if that hour is later than the end',
        { saved: '2 01:40', edits: { baslangicsaati: '22:15' } },
        '1 22:15',
      ],
      [
        'on the day that he says',
        { saved: '2 01:40', edits: { baslangictarihi: '2027-01-01', baslangicsaati: '22:15' } },
        '2 22:15',
      ],
      [
        'before the end that he says',
        { own: ['2 00:10', '2 00:50'], saved: '2 01:40', edits: { saat: '00:20' } },
        '2 00:10',
      ],
      [
        'when the step before was recorded, if he has chosen it',
        { own: ['1 18:00'], saved: '1 20:00', edits: { [BEFORE]: '77' } },
        '1 19:55',
      ],
      [
        'when he came, if that was later',
        { came: ['1 19:57'], saved: '1 20:00', edits: { [BEFORE]: '77' } },
        '1 19:57',
      ],
    ])(
      'a movement begins %s',
      async (_, { came = [], own = [], opened, saved, edits = {}, urunTur = '1', workedOn }, from) => {
        // arrivals.add gets no time, so the clock has to be set before each call, and all arrivals
        // have to be noted before the form opens.
        for (const moment of came) {
          correctClock(`${dated(moment)}:20`);
          await arrivals.add('102');
        }
        correctClock(`${dated(opened ?? saved)}:20`);
        // The form asks this list for two things. Filtered by operator it gives his own earlier
        // work; otherwise it gives the step before, recorded at 19:55, which is where that hour in
        // the last rows comes from.
        const recorded = ({ filters }: Values) =>
          filters[0].field === '_key_ure_operator'
            ? own.map(dated).map(at)
            : [{ ...before, ...at(dated('1 19:55')) }];
        const app = createTestServices({
          replies: {
            sis_dinamik_ekran_getir: [],
            ure_operator_listele: [{ _key: '5', operatorkodu: '102', adi: 'Ümit' }],
            ure_is_emri_operator_hareket_listele: recorded,
            ure_is_emri_operator_hareket_ekle: {},
          },
        });
        const parameters = {
          urunTur,
          hareketTuru: 9,
          _key: KEY,
          operatorKodu: '102',
          mKalem,
          isEmriKey: '3',
        };
        const open = new OpenForm(NewMovementForm.def, { mod: 'New', parameters }, app, jest.fn());
        await open.load();
        for (const [name, value] of Object.entries(edits)) open.form!.setAsUser(name, value);
        // Moved only after the edits, so that opening and saving lie apart as the row says.
        correctClock(`${dated(saved)}:50`);
        // Answers just the first question, with the button for the expected hour: '1 22:10' gives
        // 'Başlangıç 22:10'. Later questions go to the usual test answers.
        if (workedOn) jest.spyOn(app, 'askUser').mockResolvedValueOnce(`Başlangıç ${from.slice(2)}`);
        await open.save();
        const { kart } = app.calls.find(({ method }) => method === 'ure_is_emri_operator_hareket_ekle')!.args;
        expect(`${kart.baslangictarihi} ${kart.baslangicsaati.slice(0, 5)}`).toBe(dated(from));
        // An end typed by the user keeps the day of saving: saved '2 01:40' with saat '00:20'
        // gives '2 00:20'.
        expect(`${kart.tarih} ${kart.saat.slice(0, 5)}`).toBe(
          dated(edits.saat ? `${saved.slice(0, 2)}${edits.saat}` : saved),
        );
      },
    );
  });

  const linked = { 'ure.zorunlu.operatorhareketi.baglihareket': 'E' };
  // The product goes without a link because no isEmriKey is given; the material does so in spite
  // of one. A product with isEmriKey is refused in the next table.
  test.each([
    ['the first step', '1', {}],
    ['a material', '2', { isEmriKey: '3' }],
  ])('where movements have to be linked, %s goes without: nothing came before it', async (_, kind, more) => {
    expect((await save(kind, { miktar: '3' }, linked, more)).body).toMatchObject({
      miktar: '3',
      [BEFORE]: 0,
    });
  });

  // The scale shows 1, less than the container's 2.5. The 12 in the last message is the quantity
  // of movement '77', the step chosen there.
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
    // The text shows that the save stopped for the intended reason, which a missing body alone
    // wouldn't.
    expect(open.problem.get()).toContain(text);
  });
});
