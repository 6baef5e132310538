/*
 * Exercises the entry forms for folio charges and payments, deposit slips and virtual room slips,
 * along with the small calculations they rest on and the lists that show the result. The larger
 * tests create a demo company of their own, whose callServer answers the forms, so bookings made
 * in one test don't reach another. A form is either opened and changed step by step, to watch its
 * rules fill other fields, or saved in one go, to check the body that is sent, the questions asked
 * and the problem shown. Some cases let a colleague change the same stay in between. The imported
 * data object is shared, so what a test writes there has to be considered by those after it.
 */
import { data } from '@/core/data';
import { appServices } from '@/framework/appServices';
import { openWithSlowRates, saveInTest } from '@/framework/form/testing';
import type { Form, Values } from '@/framework/form/types';
import { rowWithTexts } from '@/framework/list/types';
import { describeStay } from '@/framework/records/hotelStay';
import { cellText } from '@/framework/rows/cellText';
import { cellsByLine } from '@/framework/rows/rowDesign';
import { ReservationForm } from '@/hotel/reservations/reservationForm';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { DepositSlipForm } from './depositSlips';
import { FolioEntryForm, includedTax } from './folioEntryForm';
import { FolioEntryList } from './folioEntryList';
import { FolioMovementList } from './folioMovementList';
import { departureAfter } from './nights';
import { isRateFixed } from './slipValues';
import { VirtualRoomSlipForm } from './virtualRoomSlips';

// Nights are added to the calendar day: five nights from 27 February 2024 pass the leap day and
// end on 3 March. Empty nights count as 0 and give the starting day itself, whereas text that
// isn't a number gives undefined.
test('a day without a start, or nights that are no number, give no departure', () => {
  expect(departureAfter('2024-02-27', '5')).toBe('2024-03-03');
  expect(departureAfter('', '5')).toBeUndefined();
  expect(departureAfter('2024-02-27', '')).toBe('2024-02-27');
  expect(departureAfter('2024-02-27', 'x')).toBeUndefined();
});

// The amount already includes the tax, so the net part is amount × 100 / (100 + percent): 3000 at
// 10 percent is 2727.27 net, which leaves 272.73. Taking 10 percent of 3000 would wrongly give
// 300.
test.each([
  ['118', '18', '18.00'],
  ['3000', '10', '272.73'],
  ['100', '0', '0.00'],
])('%s with %s %% tax holds %s', (local, percent, tax) => expect(includedTax(local, percent)).toBe(tax));

// The comparison is exact, so a missing room or guest must not leave a separator or a space behind
// either.
test('a stay without a room or a guest is described by what it has', () => {
  const dates = { gelistarihi: '2026-05-01', ayrilistarihi: '2026-05-04' };
  expect(describeStay(dates)).toBe('01.05.2026-04.05.2026');
});

// The form here has nothing but values and defaults. The cast hides that from the type check, so
// if isRateFixed comes to read another member of the form, it has to be added here by hand.
test.each([
  ['0.27', true],
  ['1.25', true],
  ['2.5', false],
  [null, false],
])('a rate of %s can’t be typed over: %s', ($dovizkuru, fixed) =>
  expect(isRateFixed({ values: { $dovizkuru }, defaults: {} } as unknown as Form)).toBe(fixed),
);

// Picking a card replaces the stay with the card's own. Removing the card can't leave that stay
// behind, because it came from the wrong card: the form goes back to the stay it was opened from,
// here 5, or to none if it was opened without one.
test.each([
  ['105', { keyNo: '5', rezNo: '10005' }, '5'],
  ['no room', {}, undefined],
])(
  'a guest’s card that was picked by mistake is removed together with its guest: opened from %s',
  async (_, parameters, stay) => {
    const { form, act } = await openWithSlowRates(
      FolioEntryForm.def,
      { mod: 'New', parameters },
      { server: createDemoCompany().callServer },
    );
    await act(['_key_ote_poskarti', { _key: 9, _key_ote_rezervasyonkarti: '7', rezno: '10007' }]);
    expect(form.values._key_ote_rezervasyonkarti._key).toBe('7');
    // A null card has no key, so the card's rule first sets the stay to null and then lays the
    // opening screen's stay over it.
    await act(['_key_ote_poskarti', null]);
    expect(form.values._key_ote_rezervasyonkarti?._key).toBe(stay);
  },
);

// The type among the parameters makes this a cash sale, which keeps the page with the cash box.
// The branch then follows the box, whatever branch the form began with. The rule sets it as text,
// hence the String around the expected key.
test('what a guest pays at once is booked in the branch of the cash box', async () => {
  const { findRow, callServer: server } = createDemoCompany();
  const box = findRow('scf_kasakart', 'kasakartkodu', 'K02');
  const parameters = { selectedMenuItem: 'F', type: 'pesin_satis', keyNo: '5', rezNo: '10005' };
  const { form, act } = await openWithSlowRates(FolioEntryForm.def, { mod: 'New', parameters }, { server });
  await act(['kasa_key_scf_kasa', box]);
  expect(form.values.kasa_key_sis_sube).toBe(String(box._key_sis_sube));
});

// Without a typed day the right guest's stay replaces both dates: 22 to 28 December, 6 nights.
// Once the user has typed an end, his 26 December stays, and so does the start from the opening,
// the 23rd, which makes 3 nights.
test.each([
  ['goes with its own days', [], ['2026-12-22', '2026-12-28', '6']],
  ['keeps the day that was typed', [['bitistarihi', '2026-12-26']], ['2026-12-23', '2026-12-26', '3']],
] as const)('a virtual room that was opened for the wrong guest %s', async (_, typed, days) => {
  const { callServer: server } = createDemoCompany();
  const wrong = { keyNo: '8', baslangictarihi: '2026-12-23', bitistarihi: '2026-12-27' };
  const { form, act } = await openWithSlowRates(
    VirtualRoomSlipForm.def,
    { mod: 'New', parameters: wrong },
    { server },
  );
  const right = { _key: '10', rezno: '10010', gelistarihi: '2026-12-22', ayrilistarihi: '2026-12-28' };
  // The typed day must come before the guest is chosen, since the case is about whether that
  // choice overwrites it.
  await act(...(typed as any), ['_key_ote_rezervasyonkarti', right]);
  const { baslangictarihi, bitistarihi, geceleme } = form.values;
  expect([baslangictarihi, bitistarihi, geceleme]).toEqual(days);
});

test.each([
  ['1', []],
  ['2', ['2 gün × 90 000,00 TL = 180 000,00 TL']],
])(
  'a hall for %s days: whoever has typed the price of all days reads that it is one day’s',
  async (geceleme, said) => {
    const { findRow, callServer: server, fetchLoginData } = createDemoCompany();
    await fetchLoginData();
    const stay = findRow('ote_rezervasyonkarti', 'rezno', '10003');
    const parameters = { keyNo: stay._key, rezNo: stay.rezno, misafiradisoyadi: stay.misafiradisoyadi };
    const edits = { fisno: 'SNL-9', baslangictarihi: '2027-06-12', geceleme, toplamtutar: '90000' };
    const { app } = await saveInTest(VirtualRoomSlipForm.def, { mod: 'New', parameters }, { server }, edits);
    // Only lines with a multiplication sign are compared, so other wording in the question may
    // change freely. For one day the list has to be empty, as the price per day and the total are
    // the same.
    expect(app.questionTexts[0]!.split('\n').filter(text => text.includes('×'))).toEqual(said);
  },
);

// Unlike the price of a hall, the amount of a deposit slip is the total: 250 for 2 towels stays
// 250 and isn't doubled. With a single towel there is nothing to mistake, so the line is left out.
test.each([
  ['1', []],
  ['2', ['2 Adet, toplam 250,00 TL']],
])('%s towels for 250: the question says whether that is for each', async (adet, said) => {
  data.anadovizadi = 'TL';
  const { findRow, callServer: server } = createDemoCompany();
  const stay = { keyNo: findRow('ote_rezervasyonkarti', 'rezno', '10003')._key };
  const { app } = await saveInTest(
    DepositSlipForm.def,
    { mod: 'New', parameters: stay },
    { server },
    { fisno: 'D-9', adet, tutar: '250' },
  );
  expect(app.questionTexts[0]!.split('\n').filter(text => text.includes('Adet'))).toEqual(said);
});

// K01 is the default box, yet an entry in dollars has to end up in K03. Without a type the entry
// is no cash sale, the rules that choose a box are skipped, and the body has no box at all.
test.each<[string, Values, Values, string | undefined]>([
  ['in lira', { type: 'pesin_satis' }, {}, 'K01'],
  ['in dollars', { type: 'pesin_satis' }, { _key_sis_doviz: '1835' }, 'K03'],
  ['later', {}, { _key_sis_doviz: '1835' }, undefined],
])(
  'what a guest pays %s is in the box for that money, though nobody has chosen one',
  async (_, type, edits, box) => {
    const { findRow, callServer: server } = createDemoCompany();
    const { _key: keyNo } = findRow('ote_rezervasyonkarti', 'rezno', '10002');
    data.ontanimli__key_scf_kasakart = findRow('scf_kasakart', 'kasakartkodu', 'K01')._key;
    const { body } = await saveInTest(
      FolioEntryForm.def,
      { mod: 'New', parameters: { selectedMenuItem: 'F', keyNo, ...type } },
      { server, rates: { 1835: '41.5' }, defaults: { currency: findRow('sis_doviz', 'adi', 'TL')._key } },
      { fisno: 'PS-9', ...edits, borc: '10' },
    );
    // Put back before the expectations, so that a failing one doesn't leave K01 as the default box
    // for the tests that follow.
    data.ontanimli__key_scf_kasakart = 0;
    const key = box && findRow('scf_kasakart', 'kasakartkodu', box)._key;
    expect([String(body!.borc), String(body!.kasa_key_scf_kasa ?? '')]).toEqual(['10', String(key ?? '')]);
  },
);

test('a copy of a returned deposit waits to be returned, too', async () => {
  const { fetchResult, callServer: server } = createDemoCompany();
  // This local name hides the imported data object for the rest of the test.
  const data = fetchResult('ote_depozito_fisi_listele', { limit: 99 }).find(
    (row: Values) => row.durum === 'İ',
  );
  const copy = { mod: 'Modify' as const, data, isDataCopy: true };
  const { body } = await saveInTest(DepositSlipForm.def, copy, { server }, { fisno: 'DEP-9' });
  expect(body?.durum).toBe('B');
});

test('a charge begins with who can pay it: the guest himself, if he has come without an agency', async () => {
  const { fetchResult, callServer: server, callAsColleague } = createDemoCompany();
  const living = fetchResult('ote_rezervasyonkarti_listele', { limit: 99 }).filter(
    (row: Values) => row.durum === 'K',
  );
  // The first guest found has no agency, the second has one. Both are still staying, with the
  // state K.
  const [own, other] = [false, true].map(has => living.find((row: Values) => !!row.acentaadi === has));
  const parameters = { keyNo: own._key, rezNo: own.rezno };
  const { form, act } = await openWithSlowRates(FolioEntryForm.def, { mod: 'New', parameters }, { server });
  expect(form.values.odemeturu).toBe('E');
  await act(['_key_ote_rezervasyonkarti', other]);
  expect(form.values.odemeturu).toBe('A');
  // The payer is now the user's own choice, so changing the stay must not replace it, although
  // this guest has no agency and would otherwise get E.
  await act(['odemeturu', 'A'], ['_key_ote_rezervasyonkarti', own]);
  expect(form.values.odemeturu).toBe('A');

  // The same for another guest: the minibar of the room beside it.
  const kart = {
    turu: 'F',
    odemeturu: 'A',
    borc: '60',
    dovizkuru: '1',
    tarih: other.gelistarihi,
    fisno: 'MB-2',
  };
  callAsColleague(
    'ote_folyoislem_ekle',
    { kart: { ...kart, _key_ote_rezervasyonkarti: other._key } },
    'onburo',
  );
  const data = fetchResult('ote_folyoislem_listele', { limit: 999 }).find(
    (row: Values) => row.fisno === 'MB-2',
  );
  const copy = await openWithSlowRates(
    FolioEntryForm.def,
    { mod: 'Modify', data, isDataCopy: true },
    { server },
  );
  // A copy counts as a new entry when it is loaded, so its payer is worked out again from the
  // stay. This guest has an agency, which gives the A that the form began with.
  expect(copy.form.values.odemeturu).toBe('A');
  await copy.act(['_key_ote_rezervasyonkarti', own]);
  expect(copy.form.values.odemeturu).toBe('E');

  // The same guest with an agency, but paying at once: the form begins with E, and the agency
  // found later must not turn that into A.
  const paid = { keyNo: other._key, rezNo: other.rezno, type: 'pesin_satis' };
  const sale = await openWithSlowRates(FolioEntryForm.def, { mod: 'New', parameters: paid }, { server });
  expect(sale.form.values.odemeturu).toBe('E');
});

// Booked on his agency's account, a guest's own money is asked of him again when he leaves.
test.each([
  ['a payment', 'K', 'an agency', undefined],
  ['a refund', 'I', 'an agency', undefined],
  ['a payment', 'K', '', 'E'],
  ['a charge', 'F', 'an agency', 'A'],
])('whose %s (%s) it is, of a guest with "%s", begins as %s', async (_, selectedMenuItem, agency, payer) => {
  const { fetchResult, callServer: server } = createDemoCompany();
  // Both sides are turned into booleans, so the empty agency of the third case picks a guest whose
  // stay has none.
  const guest = fetchResult('ote_rezervasyonkarti_listele', { limit: 99 }).find(
    (row: Values) => row.durum === 'K' && !!row.acentaadi === !!agency,
  );
  const parameters = { selectedMenuItem, keyNo: guest._key, rezNo: guest.rezno };
  const edits = { fisno: 'KRD-1', [selectedMenuItem === 'F' ? 'borc' : 'alacak']: '500' };
  const { open, body } = await saveInTest(FolioEntryForm.def, { mod: 'New', parameters }, { server }, edits);
  expect(body?.odemeturu).toBe(payer);
  // An undefined payer means that nothing was sent: the field was emptied, and the check of
  // required fields stopped the save before there was a body.
  expect(open.problem.get()).toBe(payer ? '' : 'Ödeme Türü alanlarını doldurunuz!');
});

// "Kredi Kapatma … 0,00" reads as if he hadn't paid.
test.each([
  ['charged', 'F', '500,00'],
  ['given back', 'I', 'Alacak: 500,00'],
  ['paid', 'K', 'Alacak: 500,00'],
])('a guest’s movements tell what was %s', async (_, selectedMenuItem, sum) => {
  const { fetchResult, callServer: server } = createDemoCompany();
  const guest = fetchResult('ote_rezervasyonkarti_listele').find((row: Values) => row.durum === 'K');
  const parameters = { selectedMenuItem, keyNo: guest._key, rezNo: guest.rezno };
  const edits = {
    fisno: 'FLY-3',
    odemeturu: 'E',
    [selectedMenuItem === 'F' ? 'borc' : 'alacak']: '500',
  };
  await saveInTest(FolioEntryForm.def, { mod: 'New', parameters }, { server }, edits);
  const rows = fetchResult('ote_folyoislem_hareketleri_listele', { params: { _key: guest._key } });
  const { design, valueTexts = {} } = FolioMovementList.def.row;
  const posted = rowWithTexts(
    rows.find((row: Values) => row.fisno === 'FLY-3'),
    valueTexts,
  );
  const texts = cellsByLine(design).flatMap(cells => cells.map(cell => cellText(cell, posted, {}).trim()));
  // The pattern keeps each text that ends in a sum with two decimals. Comparing the whole list
  // also proves that no second sum, such as 0,00 for the unused side, stands beside the right one.
  expect(texts.filter(text => /\d,\d\d$/.test(text))).toEqual([sum]);
});

test('whether the guest or an agency pays is asked while his booking can’t be read: nobody collects from no agency', async () => {
  const { findRow, callServer } = createDemoCompany();
  const own = findRow('ote_rezervasyonkarti', 'rezno', '10012');
  let isDown = true;
  // isDown is read at each call, so the test can switch the failure on and off while a form is
  // open. Only reading a stay fails; other calls still reach the demo company.
  const server = (method: string, args: Values) =>
    isDown && method === 'ote_rezervasyonkarti_getir'
      ? ({ state: 'unknown' } as const)
      : callServer(method, args);
  const parameters = { keyNo: own._key, rezNo: own.rezno };
  const edits = { fisno: 'FLY-2', borc: '33' };
  const { open, body } = await saveInTest(FolioEntryForm.def, { mod: 'New', parameters }, { server }, edits);
  expect([body, open.problem.get()]).toEqual([undefined, 'Ödeme Türü alanlarını doldurunuz!']);
  isDown = false;
  // The same open form is saved again: once the user has named the payer, the stay's agency is no
  // longer needed.
  open.form!.setAsUser('odemeturu', 'E');
  await open.save();
  expect(findRow('ote_folyoislem', 'fisno', 'FLY-2').odemeturu).toBe('E');

  // A stored charge that is moved to another stay loses its payer as well if that stay can't be
  // read. The payer is required after such a move, so the save stops instead of keeping the old
  // guest's A.
  isDown = true;
  const data = findRow('ote_folyoislem', 'odemeturu', 'A');
  const moved = { _key_ote_rezervasyonkarti: own };
  expect(
    (await saveInTest(FolioEntryForm.def, { mod: 'Modify', data }, { server }, moved)).body,
  ).toBeUndefined();

  // A guest who pays at once needs no answer about his agency, so E stays even while the stay
  // can't be read.
  const paid = { mod: 'New', parameters: { ...parameters, type: 'pesin_satis' } };
  expect((await openWithSlowRates(FolioEntryForm.def, paid, { server })).form.values.odemeturu).toBe('E');
});

test.each([
  ['Vazgeç', undefined],
  ['Devam Et', '240'],
])('a guest pays and leaves while the minibar is entered for his room: %s', async (answer, borc) => {
  const { fetchResult, callServer: server, callAsColleague } = createDemoCompany();
  const guest = fetchResult('ote_rezervasyonkarti_listele', { limit: 9 }).find(
    (row: Values) => row.durum === 'K',
  );
  const answers = {
    // A getter, because it runs only when the question is answered. The guest therefore checks out
    // after the form was filled in and before the entry is sent, which only the second look at the
    // stay can notice.
    get Kaydet() {
      callAsColleague('ote_cout_yap', { kart: { _key: guest._key, __hareketler: [] } }, 'onburo');
      return 'Tamam';
    },
    'Misafir Ayrılmış': answer,
  };
  const parameters = { keyNo: guest._key, rezNo: guest.rezno };
  const edits = { fisno: 'MB-1', borc: '240', odemeturu: 'E' };
  const { body, app } = await saveInTest(
    FolioEntryForm.def,
    { mod: 'New', parameters },
    { server, answers },
    edits,
  );
  expect(app.questionTitles).toEqual(['Kaydet', 'Misafir Ayrılmış']);
  expect(body?.borc).toBe(borc);
});

/**
 * The key is a reservation number, not a real key. The object serves as a marker that the test
 * recognises by identity and replaces with the stay's row from its own demo company.
 */
const TO_10005 = { _key_ote_rezervasyonkarti: { _key: '10005' } };
// The last two columns are the guests who have left and those whom the question must name. A new
// note changes nothing that is owed, so it raises no question even though the guest has gone.
test.each([
  ['taken off the bill of one who has left', TO_10005, ['10001'], ['Nilay Ovakesen/101']],
  ['put on the bill of one who has left', TO_10005, ['10005'], ['Çağla Çınarsezen/109']],
  ['made smaller after its guest has left', { borc: '10' }, ['10001'], ['Nilay Ovakesen/101']],
  ['moved between two who are here', TO_10005, [], []],
  ['given another note after its guest has left', { aciklama: 'Minibar' }, ['10001'], []],
])('a charge is %s: the desk reads whose account was closed', async (_, change: Values, left, named) => {
  const { findRow, fetchResult, callServer: server, callAsColleague } = createDemoCompany();
  const stayOf = (rezno: string) => findRow('ote_rezervasyonkarti', 'rezno', rezno);
  const data = fetchResult('ote_folyoislem_listele', { limit: 99 }).find(
    (row: Values) => row.fisno === 'FLY000001',
  );
  for (const rezno of left)
    callAsColleague('ote_cout_yap', { kart: { _key: stayOf(rezno)._key, __hareketler: [] } }, 'onburo');
  const edits = change === TO_10005 ? { _key_ote_rezervasyonkarti: stayOf('10005') } : change;
  const { app, body } = await saveInTest(FolioEntryForm.def, { mod: 'Modify', data }, { server }, edits);
  const closed = app.questionTexts.filter(text => text.includes('hesabı kapanmış'));
  expect(closed).toEqual(named.map(name => expect.stringContaining(name)));
  // No answer to that question is supplied, so asking it must also keep the entry from being sent.
  expect(!body).toBe(closed.length > 0);
});

// A charge below 0 lowers the bill just as a refund does, so it takes the right to refunds. With
// the right to charges alone the save ends without a body.
test.each([
  ['may give money back', 'ote.ote1200.02.02', '-880'],
  ['may only charge', 'ote.ote1200.02.01', undefined],
])('a desk that %s takes 880 off a bill by a charge below 0: %s', async (_, right, borc) => {
  const { findRow, callServer: server } = createDemoCompany();
  const stay = findRow('ote_rezervasyonkarti', 'rezno', '10003');
  const parameters = { keyNo: stay._key, rezNo: stay.rezno };
  const edits = { fisno: 'FLY-1', borc: '-880', odemeturu: 'E' };
  const { body } = await saveInTest(
    FolioEntryForm.def,
    { mod: 'New', parameters },
    { server, rights: [right] },
    edits,
  );
  expect(body?.borc).toBe(borc);
});

test('whoever deletes a charge of a guest who has left by now reads that', async () => {
  const { fetchResult, callServer, callAsColleague } = createDemoCompany();
  // The list's question takes only the row and no server, so the shared appServices has to be
  // redirected to the demo company.
  jest
    .spyOn(appServices, 'callServer')
    .mockImplementation(async (method, args) => callServer(method, args as Values) as never);
  const [charge] = fetchResult('ote_folyoislem_listele');
  const question = () => FolioEntryList.def.remove!.describeContents!(charge);
  const before = await question();
  const kart = { _key: charge._key_ote_rezervasyonkarti, __hareketler: [] };
  callAsColleague('ote_cout_yap', { kart }, 'onburo');
  // The question is asked anew and must differ from the earlier one by this added line alone,
  // which shows that the check-out caused it.
  expect(await question()).toBe(`${before}\nMisafir ayrılmış, hesabı kapanmış.`);
});

test('a copy made on the next day has that day’s date: a charge, and when a reservation was made, but not the days of the stay', async () => {
  const { fetchResult, findRow, callServer: server } = createDemoCompany();
  const day = findRow('ote_folyoislem', 'fisno', 'FLY000001').tarih;
  // Day and row are read before the update, which moves the stored charge to 2026-12-20. The copy
  // has to show the earlier day again, not the one now stored.
  const charge = { ...findRow('ote_folyoislem', 'fisno', 'FLY000001') };
  server('ote_folyoislem_guncelle', { kart: { _key: charge._key, tarih: '2026-12-20' } });
  const copy = { mod: 'Modify' as const, isDataCopy: true };
  const posted = await openWithSlowRates(FolioEntryForm.def, { ...copy, data: charge }, { server });
  expect(posted.form.values.tarih).toBe(day);

  const data = fetchResult('ote_rezervasyonkarti_listele', { limit: 99 }).find(
    (row: Values) => row.durum === 'K',
  );
  const booked = await openWithSlowRates(
    ReservationForm.def,
    { ...copy, data, parameters: { selectedMenuItem: 'R' } },
    { server },
  );
  const { reztarihi, gelistarihi, ayrilistarihi } = booked.form.values;
  // Only the day the reservation was made is renewed. Arrival and departure describe the stay
  // itself and are taken over from the copied row.
  expect([reztarihi, gelistarihi, ayrilistarihi]).toEqual([day, data.gelistarihi, data.ayrilistarihi]);
});
