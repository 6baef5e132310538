import { correctClock } from '@/core/days';
import { methods } from '@/core/methods';
import type { OrderToCompleteLine } from '@/core/records/production';
import type { CallOutcome } from '@/core/webservice';
import { createTestServices, saveInTest } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { storage } from '@/platform/storage';
import { company } from '../testing';
import { CompletionLineForm } from './completionLineForms';
import {
  createSaveRecord,
  fillFromPlan,
  findCountedLines,
  isTracked,
  lotsOfLines,
  mergeStoredLines,
  mergeTrackedLines,
  scaleToProduced,
  withChangedValue,
} from './completionLines';
import { OpenCompletion } from './openCompletion';
import { addSerialOrLot } from './SerialsDialog';

const units = (chosen: number) => [[1, 'Adet', '1'], [12, 'Koli', '12'], chosen];
const line = (kind: string, planned: string, made: string, values: Values = {}): OrderToCompleteLine =>
  ({
    kalemturu: kind,
    miktar_plan: planned,
    anamiktar_plan: planned,
    miktar_gercek: made,
    anamiktar_gercek: made,
    _key_scf_stokkart_birimleri_plan: units(1),
    _key_scf_stokkart_birimleri_gercek: units(1),
    ...values,
  }) as Values as OrderToCompleteLine;
const made = ({ miktar_gercek, anamiktar_gercek }: Values) => [miktar_gercek, anamiktar_gercek];

describe('quantities in the line and in the main unit', () => {
  const boxes = { _key_scf_stokkart_birimleri_gercek: units(12) };
  const formula = { ozelalanf: 'A1*A2', ozelalan1_gercek: '2.5' };
  test.each([
    ['one is typed', withChangedValue(line('1', '10', '0'), 'miktar_gercek', '2.5'), ['2.5', '2.5']],
    ['in another unit', withChangedValue(line('1', '24', '0', boxes), 'miktar_gercek', '1.5'), ['1.5', '18']],
    [
      'it follows from dimensions',
      withChangedValue(line('1', '9', '0', formula), 'ozelalan2_gercek', '4'),
      ['10', '10'],
    ],
    ['there is no formula', withChangedValue(line('1', '9', '7'), 'ozelalan2_gercek', '4'), ['7', '7']],
    ['the plan is taken over', fillFromPlan(line('2', '10', '0.000')), ['10', '10']],
    ['the plan counts in another unit', fillFromPlan(line('2', '24', '0', boxes)), ['2', '24']],
    ['something was entered', fillFromPlan(line('2', '10', '3')), ['3', '3']],
  ])('%s', (_, after, expected) => expect(made(after)).toEqual(expected));

  test("a dimension that was entered as text isn't replaced by the planned one", () => {
    const entered = {
      ozelalan1_plan: '1',
      ozelalan1_gercek: '0,8 m',
      ozelalan2_plan: '2',
      ozelalan2_gercek: '0',
    };
    expect(fillFromPlan(line('2', '10', '3', entered))).toMatchObject({
      ozelalan1_gercek: '0,8 m',
      ozelalan2_gercek: '2',
    });
  });

  test('materials follow the product above them; counted quantities and lines without a plan stay', () => {
    const lines: [line: OrderToCompleteLine, made: string, isPlanned?: boolean][] = [
      [line('2', '5', '0'), '5'],
      [line('1', '10', '4'), '4'],
      [line('2', '30', '0'), '12'],
      [line('4', '24', '0', boxes), '9.6'],
      [line('4', '30.6', '4.95'), '4.95'],
      [line('2', '10', '10'), '4', true],
      [line('1', '0', '9'), '9'],
      [line('3', '1', '0'), '0.4'],
      [line('1', '120', '80'), '80'],
      [line('2', '60', '0'), '40'],
      [line('3', '0', '7'), '7'],
    ];
    const scaled = scaleToProduced(lines.map(([values, , isPlanned], id) => ({ id, values, isPlanned })));
    expect(scaled.map(one => one.values.anamiktar_gercek)).toEqual(lines.map(([, expected]) => expected));
    expect(scaled[3]!.values.miktar_gercek).toBe('0.8');
  });

  test('counted quantities are told apart from those that were filled in by the plan earlier', () => {
    const of = (kind: string, planned: string, made: string, key: string) =>
      line(kind, planned, made, { _key_scf_stokkart: key });
    const move = (turu: '1' | '4', miktar: string, saat: string, more = {}) => ({
      turu,
      miktar,
      tarih: '2026-12-30',
      saat,
      _key_scf_stokkart_sarf: 0,
      _key_scf_stokkart_fire: 0,
      _key_scf_stokkart_yan: 0,
      ...more,
    });
    const copied = [
      of('1', '12', '12', '1'),
      of('2', '60', '40', '2'),
      of('2', '36', '36', '3'),
      of('4', '6', '0', '4'),
    ];
    const own = [of('2', '24', '11', '5'), of('4', '12', '4.95', '6'), of('2', '12', '12', '7')];
    const moves = [
      move('1', '4', '12:10:7'),
      move('4', '12', '09:00:7', { _key_scf_stokkart_sarf: '7' }),
      move('1', '8', '10:20:7'),
    ];
    expect([...findCountedLines([...copied, ...own], moves)]).toEqual(expect.arrayContaining(own));
    expect(findCountedLines([...copied, ...own], moves)).not.toContain(copied[1]);
  });
});

test('changes that colleagues make to a line stay: boxes, another warehouse', () => {
  const read = line('2', '48', '5', { _key: 9, _key_sis_depo: 4 });
  const boxes = { miktar_gercek: '3', anamiktar_gercek: '36', _key_scf_stokkart_birimleri_gercek: units(12) };
  const now = { ...read, ...boxes, _key_sis_depo: 7 };
  const after = (values: OrderToCompleteLine) =>
    mergeStoredLines([{ id: 1, values, read }], [now]).lines[0]!.values;
  expect(after(read)).toEqual(now);
  expect(after(withChangedValue(read, 'miktar_gercek', '6'))).toEqual({
    ...read,
    miktar_gercek: '6',
    anamiktar_gercek: '6',
    _key_sis_depo: 7,
  });
});

test('a quantity that an operator has weighed replaces the planned one', () => {
  const read = line('4', '30.6', '0', { _key: 9 });
  const now = line('4', '30.6', '4.95', { _key: 9 });
  const [copied] = scaleToProduced([{ id: 1, values: read, read, isPlanned: true }]);
  const { lines, changedByOthers } = mergeStoredLines([copied!], [now]);
  expect(made(lines[0]!.values)).toEqual(made(now));
  expect(changedByOthers).toEqual([now]);
  expect(scaleToProduced(lines)).toEqual(lines);
});

describe('an order is completed with what was saved', () => {
  afterEach(async () => {
    for (const name of await storage.keys()) await storage.remove(name);
  });

  /** Answers of the demo company, but for calls that the test spoils. */
  function setup(
    code: string,
    spoil: (method: string, answer: () => CallOutcome) => CallOutcome | undefined,
    read = async () => true,
  ) {
    const { send, work } = company();
    const find = () => work(code);
    const app = createTestServices({
      server: (method, args) => spoil(method, () => send(method, args)) ?? send(method, args),
    });
    const closed = jest.fn();
    const completion = new OpenCompletion('ISEMRI', find()._key, app, read, closed);
    return { open: completion, io: app, closed, find, send };
  }
  /** This call does its work, and then the connection is gone: neither its answer comes nor can the order be read. */
  const inTheDark = (spoiled: string) => {
    const answers: ('lost' | 'unread')[] = ['lost', 'unread'];
    return (method: string, answer: () => CallOutcome): CallOutcome | undefined => {
      const isNext = method === (answers[0] === 'lost' ? spoiled : methods.tamamlamaGetir);
      if (!answers.length || !isNext) return undefined;
      if (answers.shift() === 'lost') answer();
      return { state: 'unknown' };
    };
  };
  const methodsOf = (app: ReturnType<typeof createTestServices>) =>
    (app as any).calls.map(({ method }: { method: string }) => method) as string[];
  const added = (completion: OpenCompletion) => ({
    ...completion.lines.values.at(-1)!,
    _key: 0,
    miktar_gercek: '3',
  });

  test('a refused save completes nothing and keeps what was typed', async () => {
    const {
      open: completion,
      io: app,
      find,
    } = setup('IE-003', method =>
      method === 'ure_uretim_is_emri_tamamla'
        ? { state: 'refused', reply: { code: 202 }, reasons: ['Dönem kapalı.'] }
        : undefined,
    );
    await completion.load();
    completion.lines.changeValue(completion.lines.shown.get()[0]!.id, 'miktar_gercek', '47');
    await completion.complete();
    expect(completion.problem.get()).toBe('Dönem kapalı.');
    expect(methodsOf(app)).not.toContain('ure_is_emri_durum_degistir');
    expect(completion.lines.values[0]!.miktar_gercek).toBe('47');
    expect(find().durum).toBe('2');
  });

  test('materials that nobody has entered are named before the order is completed, and can be filled in from what was made', async () => {
    const { open: completion, io: app, find, send } = setup('IE-003', () => undefined);
    await completion.load();
    const none = { miktar_gercek: '0', anamiktar_gercek: '0' };
    const unnoted = completion.lines.values.map(one => (one.kalemturu === '1' ? one : { ...one, ...none }));
    const kart = createSaveRecord(completion.order.get(), 'ISEMRI', unnoted, []);
    expect(send('ure_uretim_is_emri_tamamla', { kart }).state).toBe('done');
    await completion.load();
    const answers = ['Üretilene göre doldur', 'Tamam'];
    const ask = jest.spyOn(app, 'askUser').mockImplementation(async () => answers.shift());
    await completion.complete();
    const [first, then] = ask.mock.calls.map(([, text]) => text.split('\n').slice(1));
    const names = completion.lines.values.slice(1).map(one => one.stokaciklama);
    expect(first).toEqual([
      'Ofis Başlangıç Seti: 24 Adet',
      ...[72, 120, 24].map(
        (many, at) =>
          `${names[at]}: 0 Adet kaydedilecek, üretilene göre ${many} Adet [Üretilene göre doldur]`,
      ),
    ]);
    expect(then!.slice(1)).toEqual([72, 120, 24].map((many, at) => `${names[at]}: ${many} Adet`));
    expect(ask).toHaveBeenCalledTimes(2);
    expect(find().durum).toBe('3');
    expect(completion.lines.values.map(one => Number(one.miktar_gercek))).toEqual([24, 72, 120, 24]);
  });

  test('materials of which too little was entered for what was made are named; what somebody has counted is only filled in by itself', async () => {
    const { open: completion, io: app, send } = setup('IE-003', () => undefined);
    const type = (at: number, many: string) =>
      completion.lines.changeValue(completion.lines.shown.get()[at]!.id, 'miktar_gercek', many);
    const make = async (hareketkodu: string) => {
      const kart = { _key_ure_is_emri: completion.order.get()._key, turu: '1', miktar: '10', hareketkodu };
      expect(send('ure_is_emri_operator_hareket_ekle', { kart }).state).toBe('done');
      await completion.load();
    };
    await completion.load();
    for (const at of completion.lines.values.keys()) type(at, '0');
    await completion.save();
    await make('OH1');
    type(1, '29');
    completion.lines.scaleToProduced();
    await completion.save();
    await make('OH2');
    const counted = `Üretilene göre doldur: ${completion.lines.values[1]!.stokaciklama}`;
    const answers = ['Üretilene göre doldur', counted, 'Vazgeç'];
    const ask = jest.spyOn(app, 'askUser').mockImplementation(async () => answers.shift());
    await completion.complete();
    const named = ask.mock.calls.map(([, text]) => text.match(/\S+ Adet kaydedilecek, .*Adet/g));
    expect(named).toEqual([
      [
        '29 Adet kaydedilecek, üretilene göre 60 Adet',
        '50 Adet kaydedilecek, üretilene göre 100 Adet',
        '10 Adet kaydedilecek, üretilene göre 20 Adet',
      ],
      ['29 Adet kaydedilecek, üretilene göre 60 Adet'],
      null,
    ]);
    expect(completion.lines.values.map(one => Number(one.miktar_gercek))).toEqual([20, 60, 100, 20]);
    // Weighed to the gram.
    type(1, '59');
    ask.mockClear();
    await completion.complete();
    expect(ask.mock.calls.join()).not.toContain('59 Adet kaydedilecek');
  });

  test('movements that are recorded in the meantime are kept, and the order is not completed before the user has seen them', async () => {
    const { open: completion, closed, send } = setup('IE-003', () => undefined);
    await completion.load();
    const { _key } = completion.order.get();
    const kart = { _key_ure_is_emri: _key, turu: '1', miktar: '5', hareketkodu: 'OH9' };
    expect(send('ure_is_emri_operator_hareket_ekle', { kart }).state).toBe('done');
    completion.lines.changeValue(completion.lines.shown.get()[1]!.id, 'miktar_gercek', '80');
    await completion.complete();
    expect(completion.problem.get()).toMatch(/^Bu arada .*\nOfis Başlangıç Seti: 29 Adet$/);
    expect(completion.lines.values.map(one => Number(one.miktar_gercek)).slice(0, 2)).toEqual([29, 80]);
    await completion.complete();
    expect(closed).toHaveBeenCalledWith(true);
  });

  test.each<[what: string, happens: (there: ReturnType<typeof setup>) => void, told: string]>([
    [
      'pieces that an operator has recorded',
      ({ send, find }) => {
        const kart = { _key_ure_is_emri: find()._key, turu: '1', miktar: '5', hareketkodu: 'OH9' };
        expect(send('ure_is_emri_operator_hareket_ekle', { kart }).state).toBe('done');
      },
      '15 Adet',
    ],
    [
      'a material that a colleague has added',
      ({ send, open: completion }) => {
        const line = { ...completion.lines.values.at(-1)!, _key: 0, kalemturu: '3', miktar_gercek: '3' };
        const kart = createSaveRecord(completion.order.get(), 'ISEMRI', [line], []);
        expect(send('ure_uretim_is_emri_tamamla', { kart }).state).toBe('done');
      },
      ': 3 ',
    ],
  ])('%s while the lots were read are seen before the order is completed', async (_, happens, told) => {
    const there = setup(
      'IE-004',
      () => undefined,
      async () => {
        happens(there);
        const lot = there.send('etk_barkod_okut', { turu: 'SL', barkod: 'PEY-3', miktar: '10' }) as any;
        there.open.serials.set([{ ...lot.reply.result.gStokKartBySeriLotResult, miktar: '10' }]);
        return true;
      },
    );
    await there.open.load();
    await there.open.complete();
    expect(there.open.problem.get()).toContain(told);
    expect(there.find().durum).toBe('2');
    expect(there.open.serials.get()).toHaveLength(1);
  });

  test('new lines are stored once, also when the first answer was lost', async () => {
    const { open: completion, closed, find } = setup('IE-003', inTheDark('ure_uretim_is_emri_tamamla'));
    await completion.load();
    const before = completion.lines.values.length;
    completion.lines.addLine(added(completion));
    completion.lines.addLine(added(completion));
    await completion.save();
    expect(completion.problem.get()).not.toBe('');
    await completion.save();
    await completion.save();
    expect(completion.lines.values).toHaveLength(before + 2);
    await completion.complete();
    expect(completion.problem.get()).toBe('');
    expect(closed).toHaveBeenCalledWith(true);
    expect(find().durum).toBe('3');
  });

  test('the lots of a material that was used and lost are scanned for both lines together', async () => {
    const { open: completion, closed, send } = setup('IE-004', () => undefined);
    await completion.load();
    const cheese = completion.lines.values.find(isTracked)!;
    completion.lines.addLine({
      ...cheese,
      _key: 0,
      kalemturu: '3',
      miktar_gercek: '1',
      anamiktar_gercek: '1',
    });
    expect(mergeTrackedLines(completion.lines.values).map(one => one.anamiktar_gercek)).toEqual(['11']);
    const read = send('etk_barkod_okut', { turu: 'SL', barkod: 'PEY-3', miktar: '11' }) as any;
    completion.serials.set([{ ...read.reply.result.gStokKartBySeriLotResult, miktar: '11' }]);
    await completion.complete();
    expect([completion.problem.get(), closed.mock.calls]).toEqual(['', [[true]]]);
  });

  test('a scanned lot gets what is still missing, but no more than its warehouse has', async () => {
    const { open: completion } = setup('IE-004', () => undefined);
    await completion.load();
    const cheese = completion.lines.values.find(isTracked)!;
    completion.lines.addLine({
      ...cheese,
      _key: 0,
      kalemturu: '3',
      miktar_gercek: '50',
      anamiktar_gercek: '50',
    });
    const read = [];
    for (const no of ['PEY-3', 'PEY-4', '240115']) read.push(await addSerialOrLot(completion, no));
    expect(read).toEqual([true, true, '240115: miktar girin.']);
    expect(await addSerialOrLot(completion, '240115', '2')).toBe(true);
    expect(completion.serials.get().map(one => [one.numarasi, Number(one.miktar)])).toEqual([
      ['PEY-3', 40],
      ['PEY-4', 20],
      ['240115', 2],
    ]);
  });

  test('a product with serials is listed beside its materials, also where it goes on into the next step', () => {
    const desk = { takip: 'S', _key_scf_stokkart: 5 };
    const beech = { takip: 'L', _key_scf_stokkart: 6 };
    const lines = [
      line('1', '1', '1', desk),
      line('2', '0.0125', '0.0125', beech),
      line('2', '1', '1', desk),
    ];
    expect(mergeTrackedLines(lines).map(one => [one.kalemturu, one.anamiktar_gercek])).toEqual([
      ['1', '1'],
      ['2', '0.0125'],
      ['2', '1'],
    ]);
  });

  test('a production order whose work orders are completed already does not ask for their lots again', async () => {
    const { send, result, work } = company();
    const complete = async (turu: 'ISEMRI' | 'URETIMEMRI', { _key }: Values) => {
      const read = jest.fn(async () => true);
      const completion = new OpenCompletion(turu, _key, createTestServices({ server: send }), read, () => {});
      await completion.load();
      const lot = send('etk_barkod_okut', { turu: 'SL', barkod: 'PEY-3', miktar: '10' }) as any;
      if (turu === 'ISEMRI')
        completion.serials.set([{ ...lot.reply.result.gStokKartBySeriLotResult, miktar: '10' }]);
      await completion.complete();
      return [completion.problem.get(), read.mock.calls.length];
    };
    const order = () =>
      result('ure_uretim_emri_listele').find((row: Values) => row.uretimemrikodu === 'UE-003');
    expect(await complete('ISEMRI', work('IE-004'))).toEqual(['', 1]);
    expect(order().durum).toBe('2');
    expect(await complete('URETIMEMRI', order())).toEqual(['', 0]);
    expect(order().durum).toBe('3');
  });

  test('entered quantities and lots are restored after the app was closed', async () => {
    const { open: completion, io: app, find } = setup('IE-003', () => undefined);
    await completion.load();
    const { draft } = completion as any;
    const lots = [{ _key: '1', _key_scf_stokkart: '2', numarasi: 'PEY-3', miktar: '4' }];
    completion.serials.set(lots);
    await draft.waitUntilWritten();
    expect(await storage.keys()).not.toEqual([]);
    completion.lines.changeValue(completion.lines.shown.get()[0]!.id, 'miktar_gercek', '48');
    await draft.waitUntilWritten();
    completion.onScreenRemoved('');
    const again = new OpenCompletion('ISEMRI', find()._key, app, async () => true, jest.fn());
    await again.load();
    expect([again.lines.values[0]!.miktar_gercek, again.serials.get()]).toEqual(['48', lots]);
    await again.save();
    expect(again.problem.get()).toBe('');
    await again.deleteDraft();
  });

  test('whoever closes the question about a draft leaves the order, and is asked again next time', async () => {
    const { open: completion, io: app, find } = setup('IE-003', () => undefined);
    await completion.load();
    completion.lines.changeValue(completion.lines.shown.get()[0]!.id, 'miktar_gercek', '48');
    await (completion as any).draft.waitUntilWritten();
    completion.onScreenRemoved('');
    const close = jest.fn();
    const reopen = (askUser: typeof app.askUser) =>
      new OpenCompletion('ISEMRI', find()._key, { ...app, askUser }, async () => true, close);
    const left = reopen(async () => undefined);
    await left.load();
    expect([left.stage.get(), close.mock.calls]).toEqual(['loading', [[false]]]);
    const again = reopen(app.askUser);
    await again.load();
    expect(again.lines.values[0]!.miktar_gercek).toBe('48');
    await again.deleteDraft();
  });

  test.each([
    ['the day of its completion', undefined, '2031-03-06'],
    ['the day that was chosen', '2031-03-04', '2031-03-04'],
  ])(
    'what was entered in the evening and is completed in the morning is booked on %s',
    async (_, day, booked) => {
      correctClock('2031-03-05 21:50:00');
      const { open: completion, io: app, find } = setup('IE-003', () => undefined);
      await completion.load();
      completion.lines.changeValue(completion.lines.shown.get()[0]!.id, 'miktar_gercek', '47');
      if (day) completion.usage.set({ ...completion.usage.get(), at: { ...completion.usedAt, tarih: day } });
      await (completion as any).draft.waitUntilWritten();
      completion.onScreenRemoved('');
      correctClock('2031-03-06 06:10:00');
      const again = new OpenCompletion('ISEMRI', find()._key, app, async () => true, jest.fn());
      expect(completion.usedAt.tarih).toBe(booked);
      await again.load();
      await again.complete();
      correctClock(undefined);
      const { args } = (app as any).calls.find(({ method }: any) => method === 'ure_is_emri_durum_degistir');
      expect(args.kart.tarih_sarf).toBe(booked);
    },
  );

  test('loaded twice, the order shows the newest answer; after the screen was closed it asks nothing', async () => {
    const { open: completion, io: app } = setup('IE-003', () => undefined);
    const late: (() => void)[] = [];
    const { callServer } = app;
    app.callServer = async (method, args) => {
      if (method === methods.tamamlamaGetir) await new Promise<void>(comes => late.push(comes));
      return callServer(method, args);
    };
    const [first, second] = [completion.load(), completion.load()];
    late[1]!();
    await second;
    completion.lines.changeValue(completion.lines.shown.get()[0]!.id, 'miktar_gercek', '47');
    late[0]!();
    await first;
    expect(completion.lines.values[0]!.miktar_gercek).toBe('47');
    await (completion as any).draft.waitUntilWritten();
    completion.onScreenRemoved('');

    const left = new OpenCompletion('ISEMRI', completion.order.get()._key, app, async () => true, jest.fn());
    const third = left.load();
    left.onScreenRemoved('');
    late[2]!();
    await third;
    expect((app as any).questionTitles).toEqual([]);
  });

  test('the user is told of lines that the network has stored twice before the order is completed', async () => {
    const {
      open: completion,
      io: app,
      closed,
      find,
    } = setup('IE-003', (method, answer) => {
      if (method === 'ure_uretim_is_emri_tamamla') answer();
      return undefined;
    });
    await completion.load();
    const before = completion.lines.values.length;
    completion.lines.addLine(added(completion));
    await completion.complete();
    expect((app as any).questionTitles).toEqual(['Uyarı!']);
    expect([find().durum, completion.lines.values.length]).toEqual(['2', before + 2]);
    completion.lines.removeLine(completion.lines.shown.get().at(-1)!.id);
    await completion.complete();
    expect(closed).toHaveBeenCalledWith(true);
    expect((app as any).questionTitles).toEqual(['Uyarı!']);
  });

  test('the user is told if the costs could not be computed again, although the screen is closed by then', async () => {
    const {
      open: completion,
      io: app,
      closed,
    } = setup('IE-003', method =>
      method === 'ure_is_emri_yeniden_fiyatlandir' ? { state: 'unknown', unsent: true } : undefined,
    );
    await completion.load();
    completion.lines.changeValue(completion.lines.shown.get()[0]!.id, 'miktar_gercek', '47');
    await completion.complete();
    expect(closed).toHaveBeenCalledWith(true);
    expect((app as any).messages).toContainEqual(
      expect.stringMatching(/^IE-003: yeniden fiyatlandırılmamış olabilir/),
    );
  });

  test.each<[string, (completion: OpenCompletion) => void, number]>([
    ['', () => {}, 0],
    [
      ', and what was typed since is told to be missing',
      completion => completion.lines.changeValue(completion.lines.shown.get()[1]!.id, 'miktar_gercek', '80'),
      1,
    ],
  ])('a completion that got no answer is not done twice%s', async (_, types, told) => {
    const { open: completion, closed, io: app } = setup('IE-003', inTheDark('ure_is_emri_durum_degistir'));
    await completion.load();
    await completion.complete();
    expect(closed).not.toHaveBeenCalled();
    types(completion);
    await completion.complete();
    expect((app as any).questionTitles.filter((title: string) => title === 'Uyarı!')).toHaveLength(told);
    expect(methodsOf(app).filter(method => method === 'ure_is_emri_durum_degistir')).toHaveLength(1);
    expect(closed).toHaveBeenCalledWith(true);
  });
});

describe('the form of one line', () => {
  // The list of stocks says the units' names, the list of units only their codes.
  const names = [['5', 'Metre']];
  const card = {
    ...{ _key: '8', stokkartkodu: 'B', aciklama: 'Bant', takip: '-', anabirimkey: '5' },
    birim_listesi: names,
  };
  const replies = {
    scf_stokkart_birimleri_listele: [
      { _key: '5', birimkod: 'MT', carpan: '1' },
      { _key: '6', birimkod: 'Rulo', carpan: '50' },
    ],
  };
  const edit = async (data: Values, edits: Values, turu = 'ISEMRI') => {
    const parameters = { kalemturu: '2', turu, comingIsEmriKey: '4' };
    const { closed, open } = await saveInTest(
      CompletionLineForm.def,
      { mod: 'Modify', data, parameters },
      { replies },
      edits,
    );
    return closed?.body ?? open.problem.get();
  };

  test('a new line gets the units of its product and the kind of its group', async () => {
    expect(await edit({}, {})).toBe('Stok seçilmelidir');
    const line = await edit({}, { _key_scf_stokkart: card, miktar_gercek: '3' }, 'URETIMEMRI');
    expect(line).toMatchObject({ _key: 0, stokkodu: 'B', _key_ure_is_emri: '4', miktar_gercek: '3' });
    const units = [['5', 'Metre', '1'], ['6', 'Rulo', '50'], '5'];
    expect((line as Values)._key_scf_stokkart_birimleri_gercek).toEqual(units);
    expect((line as Values).kalemturu).toHaveLength(5);
    expect((line as Values).kalemturu.at(-1)).toBe('2');
  });

  test('a unit that was chosen before the units of another product are loaded becomes the one with the same name', async () => {
    const rolls = { _key_scf_stokkart_birimleri_gercek: [[1, 'Metre', '1'], [2, 'Rulo', '20'], 1] };
    const old = line('2', '24', '24', { _key: 9, _key_scf_stokkart: '7', ...rolls });
    const edits = { _key_scf_stokkart: card, miktar_gercek: '3', _key_scf_stokkart_birimleri_gercek: 2 };
    expect(await edit(old, edits)).toMatchObject({
      _key_scf_stokkart_birimleri_gercek: [['5', 'Metre', '1'], ['6', 'Rulo', '50'], '6'],
      anamiktar_gercek: '150',
    });
  });

  test('quantities in rolls stay rolls when the line gets another product', async () => {
    const rolls = [[1, 'Metre', '1'], [2, 'Rulo', '20'], 2];
    const old = line('2', '4', '3', {
      ...{ _key: 9, _key_scf_stokkart: '7', anamiktar_plan: '80', anamiktar_gercek: '60' },
      ...{ _key_scf_stokkart_birimleri_plan: rolls, _key_scf_stokkart_birimleri_gercek: rolls },
    });
    expect(await edit(old, { _key_scf_stokkart: card })).toMatchObject({
      anamiktar_plan: '200',
      anamiktar_gercek: '150',
    });
  });

  test("another product doesn't take over the lot of the one before", async () => {
    const old = line('2', '24', '24', {
      _key: 9,
      _key_scf_stokkart: '7',
      _key_scf_serilot: '31',
      lotno: 'L1',
    });
    const other = await edit(old, { _key_scf_stokkart: card });
    expect(other).toMatchObject({ _key: 9, stokkodu: 'B' });
    expect(lotsOfLines([other as OrderToCompleteLine])).toEqual([]);
  });

  test('another quantity or unit changes the quantity in the main unit, and values that are not shown stay', async () => {
    const old = line('2', '24', '24', { _key: 9, _key_scf_stokkart: '7', stokkodu: 'A', lotno: 'L1' });
    expect(await edit(old, { miktar_gercek: '2', _key_scf_stokkart_birimleri_gercek: 12 })).toMatchObject({
      _key: 9,
      lotno: 'L1',
      miktar_gercek: '2',
      anamiktar_gercek: '24',
      anamiktar_plan: '24',
    });
  });
});
