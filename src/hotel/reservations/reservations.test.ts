import { data } from '@/core/data';
import { type Outcome, webservice } from '@/core/webservice';
import { stateOf } from '@/framework/form/kept';
import { OpenForm } from '@/framework/form/open';
import { saveInTest, slowIo, testIo } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { openList } from '../../../demo-server/opened.ts';
import { company } from '../../../demo-server/testing.ts';
import { balancesOf, movementsOf, remaining } from './checkOut';
import { Ote1000 } from './Ote1000';
import { Ote1000Cout } from './Ote1000Cout';
import { ageOn, priceRequest, storedTotals, totalsOf } from './price';

jest.mock('react-native-maps', () => ({}));
jest.mock('expo-audio', () => ({}));
jest.mock('expo-notifications', () => ({}));

test('a number finds whoever is in that room, before all whose reservation has it in its number', async () => {
  const there = company();
  const { _key, ...guest } = there.find('ote_rezervasyonkarti', 'odano', '105');
  for (let i = 0; i < 30; i++)
    there.send('ote_rezervasyonkarti_ekle', {
      kart: { ...guest, _key_ote_oda: 0, durum: 'R', rezno: `${20 + i}105` },
    });
  const calls = jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (name, args) => there.send(name, args));
  const title = 'Rez + Kon + Ayrıldı Listesi';
  const [list] = await openList('Ote1000', Ote1000.def, { title });
  await list!.choose({ gosterim: title });
  list!.search('105');
  await new Promise(setImmediate);
  await list!.more();
  const found = list!.state.rows.map(row => row.rezno);
  expect([found[0], new Set(found).size]).toEqual([guest.rezno, 31]);
  calls.mockRestore();
});

test.each([
  ['2020-03-01', '2021-03-01', 1],
  ['2020-03-01', '2021-02-28', 0],
  ['2012-02-29', '2026-02-28', 13],
  ['', '2026-02-28', undefined],
])('born on %s, a guest is on %s: %s', (birth, day, age) => expect(ageOn(birth, day)).toBe(age));

const discounts = { dovizkuru: '2', altindirim1: '10', altindirim3: '0', altindirim4: '20' };

test('each night counts in whole units; the discounts follow one another', () => {
  const nights = [{ netodafiyati: '100.9' }, { netodafiyati: '200.2' }];
  expect(totalsOf(nights, { ...discounts, altindirim2doviztutar: '50' })).toEqual({
    hesaplananToplam: '300',
    hesaplananToplamDoviz: '600',
    toplamodafiyatiyerel: '180',
    toplamodafiyatidvz: '360',
  });
  const stored = { ...discounts, altindirim2doviztutar: '50', toplamodafiyatiyerel: '180' };
  expect(storedTotals(stored)).toEqual({ hesaplananToplam: '303.6', hesaplananToplamDoviz: '607.2' });
});

test('the price is asked with exact keys, 0 for what is empty, and the ages that are known', () => {
  const kart = priceRequest({
    v: {
      gelistarihi: '2026-05-01',
      _key_ote_oda: { _key: '9223365439785136626' },
      _key_ote_acenta_kontrat: 'elle',
    },
    lines: () => [{ yasi: '7' }, { dogumtarihi: '2020-05-02' }, {}],
  });
  expect(kart).toMatchObject({
    _key_ote_oda: '9223365439785136626',
    _key_ote_acenta_kontrat: 0,
    ucretsizgun: 0,
    misafiryaslari: [7, 5],
  });
});

const TL = [{ dovizadi: 'TL', alt_borc: '150', alt_alacak: '0' }];
const TOTAL = [{ ekstrabakiyesi: '150', acentabakiyesi: '50' }];
const EUR = [{ dovizadi: 'EUR', alt_borc: '0', alt_alacak: '10' }];

test.each([
  ['the extras', undefined, TOTAL, EUR],
  ['the sums', TL, [], EUR],
  ['the agency', TL, TOTAL, undefined],
])('an unread balance is no balance of 0: %s', (_, extras, totals, agency) =>
  expect(balancesOf(extras, totals, agency)).toBeUndefined(),
);

const inCurrency = (dovizadi: string, alt_borc: string) => ({ dovizadi, alt_borc, alt_alacak: '0' });
test.each<[string, Values[], Values]>([
  ['euros alone', [inCurrency('TL', '0'), inCurrency('EUR', '50')], { name: 'EUR', amount: '50' }],
  ['lira and euros', [inCurrency('TL', '500'), inCurrency('EUR', '50')], { name: 'TL', amount: '2900' }],
  ['nothing', [inCurrency('USD', '0')], { name: 'USD', amount: '0' }],
])('all that an agency owes is closed: %s', (_, rows, agency) => {
  const totals = [{ ekstrabakiyesi: '0', acentabakiyesi: '2900' }];
  expect(balancesOf([], totals, rows)?.agency).toEqual(agency);
});

test("an agency's euros are booked as euros; the guest's balance only once it was closed", () => {
  data.dovizKurList = [{ _key: 77, adi: 'EUR' }];
  const owed = balancesOf(TL, TOTAL, EUR)!;
  const paid = { tutar: '3', yereltutar: '123', dovizkuru: '41', _key_sis_doviz: '1835' };
  const open = movementsOf([paid], owed, { agencyRate: '48.1', closed: false });
  expect(open).toMatchObject([
    { ...paid, fisturu: 'OTAH', odemeturu: 'E', _key_scf_kasa: '4142' },
    {
      fisturu: 'K',
      odemeturu: 'A',
      tutar: '10',
      yereltutar: '481.000',
      dovizkuru: '48.1',
      _key_sis_doviz: '77',
    },
  ]);
  const closed = movementsOf([], owed, { agencyRate: '48.1', closed: true });
  expect(closed.at(-1)).toMatchObject({
    aciklama: 'Ekstra Bakiye Kapatma',
    tutar: '150',
    dovizkuru: '1.0000000000',
  });
});

test.each([
  ['nothing', [], '150'],
  ['a part, in dollars', ['100.5'], '49.5'],
  ['all, in two payments', ['100', '50'], '0'],
  ['too much', ['200'], '0'],
])('the guest paid %s: the closing takes only the rest', (_, payments, rest) => {
  const owed = balancesOf(TL, TOTAL, TL)!;
  const lines = payments.map(yereltutar => ({ tutar: '1', yereltutar }));
  const moves = movementsOf(lines, owed, { agencyRate: '1', closed: true });
  expect(moves.at(-1)).toMatchObject({ aciklama: 'Ekstra Bakiye Kapatma', tutar: rest, yereltutar: rest });
});

const done = (result?: unknown): Outcome => ({ state: 'done', reply: { code: 200, result } });
const refused: Outcome = { state: 'refused', reply: { code: 202 }, reasons: ['zaten yapılmış'] };

const lost: Outcome = { state: 'unknown' };

/** A stay on a bad day: what each reading of it says, and what the server answers to the check-out. */
async function leave(readings: (string | Outcome)[], answer: Outcome) {
  const replies = {
    ote_rezervasyonkarti_getir: () => {
      const next = readings.length > 1 ? readings.shift() : readings[0];
      return typeof next === 'string' ? done({ _key: 5, durum: next, rezno: '10003' }) : next;
    },
    scf_odeme_plani_listele: [],
    ote_rezervasyonkarti_bakiye_ozet: ({ params }: any) => (params.odemeturu ? TL : TOTAL),
    ote_cout_yap: answer,
  };
  const paid = { m_odemeler: [{ tutar: '150', _key_scf_odeme_plani: '3840' }] };
  const opened = { mod: 'Modify', data: { _key: 5 } } as const;
  const { open, io } = await saveInTest(Ote1000Cout.def, opened, { replies }, paid);
  const sent = () => io.calls.filter(call => call.method === 'ote_cout_yap').length;
  return { open, io, sent, left: () => io.said.join().includes('başarılı') };
}

test.each<[string, (string | Outcome)[], Outcome, boolean, number]>([
  ['the answer is lost, the guest has left', ['K', 'K', 'A'], lost, true, 1],
  ['a browser sent the lost call again, and that was refused', ['K', 'K', 'A'], refused, true, 1],
  ['the answer is lost, the guest is still here', ['K'], lost, false, 1],
  ['the server refuses', ['K'], refused, false, 1],
  ['a colleague was faster: these payments were never booked', ['K', 'A'], done(), false, 0],
  ['the stay cannot be read: nothing is sent', ['K', lost], done(), false, 0],
])('%s', async (_, readings, answer, isLeft, times) => {
  const { open, sent, left } = await leave(readings, answer);
  expect([left(), sent(), Boolean(open.problem.get())]).toEqual([isLeft, times, !isLeft]);
});

test('a second press after a lost answer finds the guest gone, and books nothing again', async () => {
  const { open, sent, left } = await leave(['K', 'K', lost, 'A'], lost);
  expect(left()).toBe(false);
  await open.save();
  expect([left(), sent()]).toEqual([true, 1]);
});

test('where the stay says that the guest is still here, the next press sends again and asks nothing new', async () => {
  const { open, io, sent } = await leave(['K'], lost);
  expect(open.problem.get()).toContain('kayıt yapılmamış');
  await open.save();
  expect([sent(), new Set(io.asked)]).toEqual([2, new Set(['Aktarılacak!'])]);
});

test('who owes stays, where the hotel wants that', async () => {
  const replies = {
    ote_rezervasyonkarti_getir: { _key: 5, durum: 'K' },
    scf_odeme_plani_listele: [],
    ote_rezervasyonkarti_bakiye_ozet: ({ params }: any) => (params.odemeturu ? TL : TOTAL),
  };
  const { open, io } = await saveInTest(
    Ote1000Cout.def,
    { mod: 'Modify', data: { _key: 5 } },
    { replies, parameters: { 'ote.cout.alacakbakiyeuyari': 'E' } },
  );
  expect(open.problem.get()).toBe('Kalan bakiye 0 olmadan cout yapamazsınız!');
  expect(io.calls.some(call => call.method === 'ote_cout_yap')).toBe(false);
});

test('what others post to the room, or receive for it, while the guest pays is looked at before he leaves', async () => {
  let extra = '150';
  const owes = () => [{ dovizadi: 'TL', alt_borc: extra, alt_alacak: '0' }];
  const replies = {
    ote_rezervasyonkarti_getir: { _key: 5, durum: 'K' },
    scf_odeme_plani_listele: [],
    ote_rezervasyonkarti_bakiye_ozet({ params }: any) {
      if (params.odemeturu) return params.odemeturu === 'E' ? owes() : [];
      return [{ ekstrabakiyesi: extra, acentabakiyesi: '0' }];
    },
    ote_bakiye_kapat: {},
    ote_cout_yap: {},
  };
  const around = { replies, answers: { 'Aktarılacak!': 'Hayır' } };
  const { open, io } = await saveInTest(Ote1000Cout.def, { mod: 'Modify', data: { _key: 5 } }, around);
  const form = open.form!;
  const asked = () => io.asked.filter(title => title === 'Aktarılacak!').length;
  expect([asked(), remaining(form).toFixed(), form.isTouched]).toEqual([1, '150', false]);
  extra = '450';
  await open.save();
  expect([asked(), open.problem.get(), remaining(form).toFixed()]).toEqual([
    1,
    expect.stringContaining('değişti'),
    '450',
  ]);
  await open.save();
  expect(asked()).toBe(2);
  // Nor is a balance closed that nobody has seen.
  extra = '500';
  form.fire('press:kapat');
  await form.settle();
  expect([remaining(form).toFixed(), io.calls.some(call => call.method === 'ote_bakiye_kapat')]).toEqual([
    '500',
    false,
  ]);
});

test.each([
  ['was done', true],
  ['was under way', false],
])(
  'the app is closed when the closing of the balances %s: the check-out books them all the same',
  async (_, isDone) => {
    data.dovizKurList = [{ _key: 77, adi: 'EUR' }];
    let isClosed = false;
    const replies = {
      ote_rezervasyonkarti_getir: { _key: 5, durum: 'K' },
      scf_odeme_plani_listele: [],
      ote_programtarihi_getir: '2026-03-01',
      ote_rezervasyonkarti_bakiye_ozet({ params }: any) {
        if (isClosed) return params.odemeturu ? [] : [{ ekstrabakiyesi: '0', acentabakiyesi: '0' }];
        return params.odemeturu === 'E'
          ? TL
          : params.odemeturu
            ? EUR
            : [{ ...TOTAL[0], acentabakiyesi: '480' }];
      },
      ote_bakiye_kapat() {
        isClosed = true;
        return isDone ? {} : new Promise(() => {});
      },
      ote_cout_yap: {},
    };
    const around = { replies, rates: { 77: '48' }, answers: { 'Aktarılacak!': 'Hayır' } };
    const opened = { mod: 'Modify', data: { _key: 5 } } as const;
    const { open } = await saveInTest(Ote1000Cout.def, opened, around, {
      m_odemeler: [{ yereltutar: '100' }],
    });
    open.form!.fire('press:kapat');
    await new Promise(setImmediate);
    const kept = structuredClone(stateOf(open.form!));

    const io = testIo({ ...around, replies: { ...replies, ote_bakiye_kapat: {} }, answers: {} });
    const again = new OpenForm(Ote1000Cout.def, opened, io, () => {});
    await again.load(kept);
    if (!isDone) again.form!.fire('press:kapat');
    await again.save();
    const { kart } = io.calls.find(({ method }) => method === 'ote_cout_yap')!.args;
    expect(kart.__hareketler).toMatchObject([
      { yereltutar: '100' },
      { odemeturu: 'A', tutar: '10', _key_sis_doviz: '77', yereltutar: '480.000' },
      { odemeturu: 'E', tutar: '50' },
    ]);
  },
);

test('whoever leaves the check-out after the balances were closed finds them again', async () => {
  const { enter, send, result } = company();
  enter();
  const stay = result('ote_rezervasyonkarti_listele').find((row: Values) => row.rezno === '10003');
  const io = testIo({ server: send });
  const visit = async () => {
    const open = new OpenForm(Ote1000Cout.def, { mod: 'Modify', data: stay }, io, () => {});
    await open.load();
    return open;
  };
  const first = await visit();
  const { balances } = first.form!.record;
  first.form!.fire('press:kapat');
  await first.form!.settle();
  await first.leave();
  const second = await visit();
  expect([second.form!.record.balances.total, second.form!.v.$balances]).toEqual(['0', balances]);
  await second.save();
  const { kart } = io.calls.find(({ method }) => method === 'ote_cout_yap')!.args;
  expect(kart.__hareketler.map((move: Values) => move.tutar)).toEqual([
    balances.agency.amount,
    balances.extra,
  ]);
});

test('whoever leaves before the balances have been looked at once more closes none', async () => {
  const { enter, send, result } = company();
  enter();
  const told = testIo({ server: send });
  const SUMMARY = 'ote_rezervasyonkarti_bakiye_ozet';
  const { io, comes } = slowIo(told, SUMMARY);
  const data = result('ote_rezervasyonkarti_listele')[0];
  const open = new OpenForm(Ote1000Cout.def, { mod: 'Modify', data }, io, () => {});
  const loaded = open.load();
  await new Promise(setImmediate);
  await comes(SUMMARY);
  await loaded;
  open.form!.fire('press:kapat');
  await new Promise(setImmediate);
  await open.leave();
  await comes(SUMMARY);
  expect([told.calls.filter(({ method }) => method === 'ote_bakiye_kapat'), told.said]).toEqual([[], []]);
});

test('a charge that is posted after the balances were closed is owed', async () => {
  const { enter, send, result } = company();
  enter();
  const data = result('ote_rezervasyonkarti_listele').find((row: Values) => row.rezno === '10003');
  const answers = { 'Aktarılacak!': 'Hayır' };
  const { open, io } = await saveInTest(Ote1000Cout.def, { mod: 'Modify', data }, { server: send, answers });
  const form = open.form!;
  const owed = remaining(form);
  const closes = async () => {
    form.fire('press:kapat');
    await form.settle();
    return remaining(form).toFixed();
  };
  expect([owed.gt(0), await closes()]).toEqual([true, '0']);
  await open.save();
  expect(open.problem.get()).toBe('');
  const charge = { turu: 'F', odemeturu: 'E', borc: '250', dovizkuru: '1', tarih: data.gelistarihi };
  const stay = { _key_ote_rezervasyonkarti: data._key, fisno: 'GEC-1' };
  expect(send('ote_folyoislem_ekle', { kart: { ...charge, ...stay } }).state).toBe('done');
  await open.save();
  expect([open.problem.get(), remaining(form).toFixed()]).toEqual([
    expect.stringContaining('değişti'),
    owed.plus(250).toFixed(),
  ]);
  expect([await closes(), io.said.at(-1)]).toEqual(['0', expect.stringContaining('başarılı')]);
});
