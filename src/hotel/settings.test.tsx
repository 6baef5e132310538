/*
 * Tests the hotel screens against an in-memory demo company: checking out and paying, editing
 * bookings, choosing a room, checking in and reporting a faulty room. Calls to the webservice are
 * routed to the demo server, so a test can act through a form or screen and then read the stored
 * rows or the arguments that were sent. The app's shared `data` object carries the logged-in
 * user's settings, rights and default cash box, and tests change it directly. It is loaded again
 * before each test, after the server's rows are reset. Most payment tests go through `checkOut`,
 * whose `pays` adds payment lines and whose `leaves` saves and returns the moves.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react-native';
import { data } from '@/core/data';
import { keyText } from '@/core/keys';
import type { HousekeepingRoomRow, ReservationRow } from '@/core/records/hotel';
import { hasRight } from '@/core/rights';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { editLine } from '@/framework/form/formSteps';
import { OpenForm } from '@/framework/form/openForm';
import { OpenLine } from '@/framework/form/openLine';
import { createTestServices, saveInTest } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { recordAccess } from '@/framework/list/openRecord';
import type { ListContext, RecordForm } from '@/framework/list/types';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { DialogHost } from '@/ui/dialogs/dialogs';
import { openListTabs } from '../../demo-server/openLists.ts';
import { createDemoCompany } from '../../demo-server/testing.ts';
import { RoomScreen } from './board/RoomScreen';
import { totalOpen } from './checkOut/balances';
import { CheckOutForm } from './checkOut/checkOutForm';
import { CheckOutPaymentForm } from './checkOut/paymentForm';
import { RoomList } from './definitions/roomLists';
import { ReservationForm } from './reservations/reservationForm';
import { ReservationList } from './reservations/reservationList';
import { roomListParams } from './reservations/roomChange';
import { stateChangeActions } from './reservations/stateChanges';

/** The hotel of the company that is set up unlike the first: other keys, other settings, a desk with fewer rights. */
const demo = createDemoCompany('onburo', 2);
const { findRow, callServer, fetchResult } = demo;
/**
 * Cash boxes are named by code in the tests, but forms and moves hold their keys as text, hence
 * the lookup.
 */
const box = (code: string) => keyText(findRow('scf_kasakart', 'kasakartkodu', code)._key);
const dollar = keyText(findRow('sis_doviz', 'adi', 'USD')._key);

// The reset comes first, so that the login data is read from the fresh rows and not from what the
// test before left behind. The spy sends what the screens ask of the webservice to the same server
// that `findRow` reads.
beforeEach(async () => {
  demo.resetData();
  Object.assign(data, await demo.fetchLoginData());
  jest.spyOn(webservice, 'call').mockImplementation(async (method, args) => callServer(method, args) as any);
});
/**
 * Writes a setting into the app's own copy, not on the server. `set('ote.rezkart.odatipikontrol',
 * 3)` fills `data.parameters['2.ote.rezkart.odatipikontrol']`.
 */
const set = (name: string, value: unknown) => {
  data.parameters[`2.${name}`] = value;
};

/** A guest who owes 880 lira at the desk, and another 500 on his agency's account. */
async function checkOut() {
  // The dollar rate is fixed here at 41.5409, and the amounts expected in the tests below are
  // worked out from it.
  const io = {
    ...createTestServices({ server: callServer, rates: { [dollar]: '41.5409' } }),
    userSettings: appServices.userSettings,
  };
  const stay = findRow('ote_rezervasyonkarti', 'rezno', '10003');
  const open = new OpenForm(CheckOutForm.def, { mod: 'Modify', data: stay }, io, () => {});
  // `open.form` is read after the load; the `!` relies on that order.
  await open.load();
  const form = open.form!;
  return {
    io,
    open,
    form,
    /** Enters a payment as it is proposed, with these changes; answers what is still to be filled. */
    async pays(edits: Values = {}): Promise<string> {
      // Stands in for the payment screen: `editLine` asks `io` to open it, and instead an
      // `OpenLine` is filled and saved at once. The edits are set in the order in which they are
      // written, as if a user had typed them.
      let problem = '';
      io.openScreen = (_, opening: any) =>
        new Promise(done => {
          const payment = new OpenLine(CheckOutPaymentForm.line, opening, io, done);
          for (const [name, value] of Object.entries(edits)) payment.form.setAsUser(name, value);
          void payment.saveAndClose().then(() => {
            problem = payment.problem.get();
            // A payment that can't be saved stays open, so it is ended here without a result.
            // Otherwise `editLine` would wait forever and the test would hang.
            if (problem) done(undefined);
          });
        });
      await editLine(io, form, 'm_odemeler');
      return problem;
    },
    async leaves(): Promise<Values[]> {
      await open.save();
      // Finds the first check-out call that was sent and answers its moves. When the save was
      // stopped before the call there is none, and the answer is undefined.
      return io.calls.find(({ method }) => method === 'ote_cout_yap')?.args.kart.__hareketler;
    },
  };
}

test('a guest pays in the company’s own money, into the box of whoever takes it; without any plans that is cash', async () => {
  const { pays, leaves } = await checkOut();
  expect(await pays()).toBe('');
  // The payment comes first and the rest on the agency's account after it, so two moves go out for
  // one payment.
  const [paid, agency] = await leaves();
  const own = { _key_scf_kasa: box('K02'), _key_sis_doviz: keyText(data.anadovizkey) };
  expect(paid).toMatchObject({ ...own, _key_scf_odeme_plani: '0', tutar: '880.00', yereltutar: '880.00' });
  expect(agency).toMatchObject({ ...own, tutar: '500', yereltutar: '500' });
});

test('who has no cash box of his own says into which one the money goes, also what is closed without a payment', async () => {
  // Without a default box the payment can't be proposed in full, and the form has to ask for one.
  data.ontanimli__key_scf_kasakart = 0;
  const paying = await checkOut();
  expect(await paying.pays()).toBe('Kasa alanlarını doldurunuz!');
  // The first check-out is left before a second one is opened for the same booking.
  await paying.open.leave();

  const { open, form, leaves } = await checkOut();
  // Closes the balance without entering a payment line. The rules that follow the press have to
  // finish before the save, or it would see the form half filled.
  form.emit('press:kapat');
  await form.waitForRules();
  expect(await leaves()).toBeUndefined();
  expect(open.problem.get()).toBe('Kasa alanlarını doldurunuz!');
  form.setAsUser('_key_scf_kasa', box('K01'));
  // Once the box is named on the form, both moves go into it, also the agency's.
  expect((await leaves()).map(move => move._key_scf_kasa)).toEqual([box('K01'), box('K01')]);
});

test('what a guest was charged in dollars he pays in the same dollars, whatever they are worth by now', async () => {
  const { _key, gelistarihi: tarih } = findRow('ote_rezervasyonkarti', 'rezno', '10003');
  const charge = { turu: 'F', odemeturu: 'E', fisno: 'GEC-1', tarih, _key_ote_rezervasyonkarti: _key };
  // The charge was booked at 40.8: 37.45 × 40.8 = 1527.96 lira. At the present rate of 41.5409
  // that sum would be about 36.78 dollars, so the 37.45 expected below shows that the charged
  // dollars are proposed and not a conversion.
  const dollars = { _key_sis_doviz: dollar, borc: '37.45', dovizkuru: '40.8', yereltutar: '1527.96' };
  demo.callAsColleague('ote_folyoislem_ekle', { kart: { ...charge, ...dollars } }, 'demo');
  const { form, pays } = await checkOut();
  // The lira are paid first, so what the second payment proposes in dollars is the dollar charge
  // alone.
  await pays({ tutar: '880' });
  await pays({ _key_sis_doviz: dollar });
  expect(form.lines('m_odemeler').map(paid => [paid.tutar, paid.doviz])).toEqual([
    ['880.00', 'TRY'],
    ['37.45', 'USD'],
  ]);
  // The agency's.
  expect(totalOpen(form).toFixed()).toBe('500');
});

// The open dollars are worth 33168 − 20000 = 13168 lira, and the lira debt is 100000 + 880,
// together 114048. In dollars that is 300 + 100880 / 41.5409 = 2728.45. Of 1000 dollars, 300 count
// as 13168 and 700 at the present rate as 29078.63, which makes 42246.63. An agreed rate of 40
// applies to the whole sum: 114048 / 40 = 2851.20.
test.each<[string, Values[], string[]]>([
  ['all of it in dollars', [{ _key_sis_doviz: dollar }], ['2728.45 USD = 114048.00']],
  [
    'the dollars in dollars, the rest in lira',
    [{ _key_sis_doviz: dollar, tutar: '300' }, {}],
    ['300.00 USD = 13168.00', '100880.00 TRY = 100880.00'],
  ],
  [
    'more dollars than were charged, then the rest',
    [{ _key_sis_doviz: dollar, tutar: '1000' }, { _key_sis_doviz: dollar }],
    ['1000.00 USD = 42246.63', '1728.45 USD = 71801.37'],
  ],
  ['at a rate that was agreed', [{ _key_sis_doviz: dollar, dovizkuru: '40' }], ['2851.20 USD = 114048.00']],
])(
  'a guest owes 300 dollars, of which an advance was cheaper, and 100.880 lira. He pays %s',
  async (_, payments, expected) => {
    const { _key, gelistarihi: tarih } = findRow('ote_rezervasyonkarti', 'rezno', '10003');
    const dollars = { _key_sis_doviz: dollar, odemeturu: 'E', tarih, _key_ote_rezervasyonkarti: _key };
    // A charge of 800 dollars, an advance of 500 and a charge in lira. The last one spreads
    // `dollars` too, so its `_key_sis_doviz: 0` has to stand behind the spread to replace the
    // dollar key.
    for (const kart of [
      { ...dollars, fisno: 'G-1', turu: 'F', borc: '800', dovizkuru: '41.46', yereltutar: '33168' },
      { ...dollars, fisno: 'G-2', turu: 'K', alacak: '500', dovizkuru: '40', yereltutar: '20000' },
      { ...dollars, fisno: 'G-3', turu: 'F', borc: '100000', _key_sis_doviz: 0, dovizkuru: '1' },
    ])
      expect(demo.callAsColleague('ote_folyoislem_ekle', { kart }, 'demo').state).toBe('done');
    const { form, pays, leaves } = await checkOut();
    // The payments are entered one after the other, as each proposal depends on what the ones
    // before have left open.
    for (const payment of payments) expect(await pays(payment)).toBe('');
    const paid = form.lines('m_odemeler');
    expect(paid.map(one => `${one.tutar} ${one.doviz} = ${one.yereltutar}`)).toEqual(expected);
    // The agency's.
    expect(totalOpen(form).toFixed()).toBe('500');
    // Whatever the server reckons from the rate comes to the same.
    for (const { tutar, dovizkuru, yereltutar } of (await leaves()).slice(0, paid.length))
      expect(Math.abs(tutar * dovizkuru - yereltutar)).toBeLessThan(0.01 * dovizkuru);
  },
);

test('a cash box brings its currency to a payment, and the last question names it', async () => {
  const { io, open, pays, leaves } = await checkOut();
  const dollars = findRow('scf_kasakart', 'kasakartkodu', 'K03');
  // The box is given as a whole row, as a lookup would hand it over, and no currency is set. The
  // ten dollars must come from the box: 10 × 41.5409 = 415.41 lira, which leaves 880 − 415.41 =
  // 464.59 for the second payment.
  expect(await pays({ _key_scf_kasa: dollars, tutar: '10' })).toBe('');
  expect(await pays()).toBe('');
  await leaves();
  expect(open.problem.get()).toBe('');
  // The question holds more lines than these two, so their presence is checked and not the whole
  // text.
  expect(io.questionTexts[0]!.split('\n')).toEqual(
    expect.arrayContaining([
      'Ödeme · Dolar Kasası: 10,00 USD (415,41 TRY)',
      'Ödeme · Sahil Kasa: 464,59 TRY',
    ]),
  );
});

// From K01 the dollars move on to K03. From K02 they stay where they are, and the question carries
// a line about dollars in a lira box.
test.each([
  ['K01', 'K03', []],
  ['K02', 'K02', ['USD, TRY kasasına işlenecek: Sahil Kasa']],
])(
  'who takes money in %s gets dollars: they are in %s, the only such box of his branch, or the question says so',
  async (own, into, odd) => {
    data.ontanimli__key_scf_kasakart = box(own);
    const { open, pays, leaves } = await checkOut();
    await pays({ _key_sis_doviz: dollar });
    expect((await recordConfirmationTexts(open)).filter(text => text.includes('işlenecek'))).toEqual(odd);
    expect((await leaves())[0]).toMatchObject({ _key_scf_kasa: box(into), _key_sis_doviz: dollar });
  },
);

test('of two bookings with one number the one that was opened is changed', async () => {
  // The key is taken off, so that the server stores the copy as a new booking with the same
  // `rezno`. A form that looked its booking up by number could then hit the wrong one.
  const { _key: first, ...booking } = findRow('ote_rezervasyonkarti', 'rezno', '10023');
  const { reply }: any = callServer('ote_rezervasyonkarti_ekle', { kart: { ...booking, _key_ote_oda: 0 } });
  const opened = { mod: 'Modify', data: { ...booking, _key: reply.key } };
  await saveInTest(ReservationForm.def, opened, { server: callServer }, { coutnotu: 'Taksi 07:00' });
  const notes = [first, reply.key].map(key => fetchResult('ote_rezervasyonkarti_getir', { key }).coutnotu);
  // Both are read back by key: the first keeps its note, and the copy has the new one.
  expect(notes).toEqual([booking.coutnotu, 'Taksi 07:00']);
});

test.each([
  [1, true],
  [2, true],
  [3, false],
])(
  'with room types checked as %i a guest is offered those of others, behind his own: %s',
  async (value, offers) => {
    set('ote.rezkart.odatipikontrol', value);
    const guest = findRow('ote_rezervasyonkarti', 'odatipi', 'DLX') as ReservationRow;
    const [list] = await openListTabs('Ote9000', RoomList.def, roomListParams(guest));
    const types = list!.state.rows.map(room => room.odatipi);
    const own = types.filter(type => type === 'DLX');
    // The first `own.length` rows equal `own` just when no other type stands between or before
    // them. With DLX, DLX, STD that holds; with DLX, STD, DLX it fails. The second value tells
    // whether other types are offered at all.
    expect([types.slice(0, own.length), types.length > own.length]).toEqual([own, offers]);
  },
);

/**
 * Grants or takes a right in the app's copy of the rights, under the same `2.` prefix as the
 * settings.
 */
const allow = (right: string, isAllowed: boolean) => {
  data.firmaYetkiListesi[`2.${right}`] = isAllowed;
};

test('who may not change the guests of a booking reads which right he lacks', () => {
  const booking = findRow('ote_rezervasyonkarti', 'rezno', '10023');
  const record = (ReservationList.def.record as (row: Values) => RecordForm)(booking);
  // A function, as the access has to be worked out again after the right was granted.
  const reads = () => recordAccess(booking, record, hasRight).messages.join();
  expect(reads()).toContain('ote.ote3100.00');
  allow('ote.ote3100.00', true);
  expect(reads()).toBe('');
});

/**
 * Presses check-in for a booking and returns once the question is on screen. The host is rendered
 * empty, since the dialog is all these tests look at, and the list context holds just the few
 * values given here.
 */
async function askAtCheckIn(row: Values) {
  const booking = row as ReservationRow;
  await render(<DialogHost>{null}</DialogHost>);
  const list = {
    screenParams: { props: { title: 'Rezervasyon Listesi' } },
    optionValues: {},
  } as unknown as ListContext;
  // Not awaited: the action goes on until the question is answered, which the calling test does
  // with "Hayır" after it has looked at the text.
  void stateChangeActions(list).find(({ key }) => key === 'rez_cinyap')!.run!(booking, list);
  await screen.findByText(new RegExp(`^${booking.rezno} · `));
}

test.each([
  ['10023', false],
  ['10029', true],
])(
  'the guest of booking %s comes today: the question names another day that was booked, %s',
  async (rezno, isNamed) => {
    await askAtCheckIn(findRow('ote_rezervasyonkarti', 'rezno', rezno));
    // The line with the arrival date appears just for the booking whose booked day differs from
    // today.
    expect(!!screen.queryByText(/^Geliş tarihi: /)).toBe(isNamed);
    await fireEvent.press(screen.getByRole('button', { name: 'Hayır' }));
  },
);

test.each([
  ['T', undefined],
  ['K', ' numaralı oda: Kirli'],
  ['A', ' numaralı oda arızalı!'],
])(
  'a guest comes, and housekeeping says %s of his room: the question names one that isn’t ready',
  async (odadurum, said) => {
    const booking = findRow('ote_rezervasyonkarti', 'rezno', '10023');
    const kart = { _key_ote_oda: booking._key_ote_oda, odadurum };
    // Housekeeping reports the state under its own user before the guest is checked in, so the
    // question has to take it into account.
    demo.callAsColleague('ote_oda_durumtarihcesi_guncelle', { kart }, 'kat');
    await askAtCheckIn(booking);
    const named = screen.queryAllByText(/numaralı oda/).map(({ props }) => props.children);
    // The text is the room number followed by the remark. For T no such line may appear, hence the
    // empty list.
    expect(named).toEqual(said ? [booking.odano + said] : []);
    await fireEvent.press(screen.getByRole('button', { name: 'Hayır' }));
  },
);

test.each([false, true])('a maid with the right to fault forms is offered one: %s', async isAllowed => {
  // This right is given in both runs, and the one for the fault form varies. The room can be
  // marked faulty either way.
  allow('ote.ote9000.03', true);
  allow('ote.ote3200.02', isAllowed);
  await render(
    <DialogHost>
      <RoomScreen componentId="room" item={findRow('ote_oda', 'odano', '101') as HousekeepingRoomRow} />
    </DialogHost>,
  );
  await fireEvent.press(screen.getByRole('button', { name: 'Arızalı' }));
  // The stored state is waited for first. Without that, the run that expects no question would
  // pass before the press had done anything.
  await waitFor(() => expect(findRow('ote_oda', 'odano', '101').odadurum).toBe('A'));
  expect(!!screen.queryByText('Arıza-bakım formu açılsın mı ?')).toBe(isAllowed);
});
