/**
 * What the releases have left of work with guests and customers: in restaurants and hotels, at the till, on visits, and of
 * messages. `testReleases` tells how it works.
 */
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { createElement } from 'react';
import { askVisitDetails } from '@/accounts/routes/VisitDialog';
import { visitOutbox } from '@/accounts/routes/visitOutbox';
import { fetchDay, saveVisit } from '@/accounts/routes/visitRequests';
import { createConversation, messagesInMemory, sendAllUnsent } from '@/chat/conversation';
import { chat } from '@/core/chat';
import { data } from '@/core/data';
import { type ServerCall, webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import {
  call,
  demoCompany,
  goOffline,
  type ReleaseCase,
  testReleases,
} from '@/framework/drafts/testReleases';
import { OpenForm } from '@/framework/form/openForm';
import { createTestServices } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { pendingSales } from '@/framework/payment/pendingSales';
import { describeTakenPayment, takePayment } from '@/framework/payment/takePayment';
import { totalOpen } from '@/hotel/checkOut/balances';
import { CheckOutForm } from '@/hotel/checkOut/checkOutForm';
import { showUnbookedBalances } from '@/hotel/checkOut/pendingCheckOuts';
import { withOrders } from '@/restaurant/board/boardTables';
import type { OrderPlace } from '@/restaurant/order/orderEntry';
import { userOrders } from '@/restaurant/order/orderStore';
import { PendingOrder } from '@/restaurant/order/pendingOrder';
import { BillPayment } from '@/restaurant/payment/billPayment';
import { userPayments } from '@/restaurant/payment/paymentStore';
import { fetchRestaurantData, preloadParts, savePrinter } from '@/restaurant/shared/restaurantData';
import type { Hall } from '@/restaurant/shared/types';
import { DialogHost } from '@/ui/dialogs/dialogs';

// A killed app holds no locks. Here it lives on, so nothing may be locked.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));
// As in a browser, where the network can send a call twice.
jest.mock('@/platform/network', () => ({
  ...jest.requireActual('@/platform/network'),
  systemMayResend: true,
}));

/** Cuts the connection as soon as the server has done this call. */
const goesOfflineAfter = (method: string) =>
  jest.spyOn(webservice, 'call').mockImplementation(async (name, args) => {
    // The call has to be through before the connection goes, or the server would never see it.
    // What the device loses is the chance to ask afterwards whether the call arrived.
    const answer = await call(name, args);
    if (name === method) goOffline();
    return answer;
  });

/**
 * Looks up `webservice.call` at each call. Had the services been given the function itself, a spy
 * that `goesOfflineAfter` sets later would be passed by.
 */
const through: ServerCall = (method, args) => webservice.call(method, args);

const NOBODY = async () => undefined;
const nobody = {
  askForPrice: NOBODY,
  askForGuestCount: NOBODY,
  askWhichRecord: NOBODY,
  pickAccount: NOBODY,
  pickGuestCard: NOBODY,
};

/** Starts a waiter's phone anew. */
async function waiter() {
  Object.assign(data, { anadovizkey: demoCompany.findRow('sis_doviz', 'adi', 'TL')._key, anadovizadi: 'TL' });
  // Orders and tills outlive their screens, but not the app. Another login drops them, as a new start would.
  const { user_name } = data.datalogin;
  data.datalogin.user_name = 'somebody else';
  // Both results are ignored: the stores notice another login when they are asked for, so asking
  // is what drops the old orders and tills. Changing the name and putting it back without these
  // calls would go unnoticed.
  userOrders();
  userPayments();
  data.datalogin.user_name = user_name;

  const io = { ...createTestServices({ answers: { 'Uyarı!': 'Gönder' } }), callServer: through };
  const restaurantData = (await fetchRestaurantData(io))!;
  await preloadParts(restaurantData);
  restaurantData.waiter.set(restaurantData.waiters[0]!._key);
  const at = (masano: string): OrderPlace => {
    const [first] = restaurantData.halls as [Hall];
    const params = { masalaritazele: true, _key_rst_salon: first._key };
    // Reads the orders anew with each call, so that a table opened after something was sent
    // carries the order that is on the server by then.
    const hall = withOrders(first, demoCompany.fetchResult('rst_menu_getir', { params }).__siparisler);
    return {
      restaurantData,
      hall,
      kind: 'table',
      table: hall.__masalar.find(table => table.masano === masano)!,
    };
  };
  const dish = (name: string) =>
    restaurantData.menu.flatMap(heading => heading.__urunler).find(one => one.aciklama === name)!;
  const take = (opening: OrderPlace) => userOrders().openOrder(opening, io, nobody);
  /** Opens the same order on another phone. */
  const other = (opening: OrderPlace) =>
    new PendingOrder(
      opening,
      { ...createTestServices(), callServer: through },
      { ...nobody, loadDraft: NOBODY, saveDraft: async () => {} },
    );
  return { io, restaurantData, at, dish, take, other };
}
/** Waits until the device has stored everything. */
const written = () => act(() => new Promise<void>(resolve => setTimeout(resolve, 300)));
const ordered = (masano: string): Values[] =>
  demoCompany
    .fetchResult('rst_masa_siparis_listele', { limit: 500 })
    .filter((line: Values) => String(line.masano) === masano);

/** Opens the till for a party of four who begin to pay in advance. */
async function advance() {
  const { io, at } = await waiter();
  const { restaurantData, hall, table } = at('7');
  const lines = ordered('7') as never[];
  const opening = {
    restaurantData,
    hall,
    table,
    order: table!.order!,
    person: 0,
    lines,
    advance: true as const,
  };
  const till = userPayments().openPayment(opening, io, { ...nobody, askForAmount: async () => '250' });
  await till.load();
  // Takes the till as a parameter, so that the second half of a case can let another till pay the
  // same way: 250 by card, the amount that `askForAmount` gives.
  const pays = (at = till) =>
    at.enterPayment(at.entry.bill.get().methods.find(way => way.aciklama === 'KREDİ KARTI')!);
  return { io, till, pays };
}

/** Opens the check-out of the guest in room 105. */
async function desk() {
  await demoCompany.fetchLoginData();
  // `goesOfflineAfter` puts its own implementation over this one, so it has to be called after
  // `desk()`, as `checkOut` does.
  jest.spyOn(webservice, 'call').mockImplementation(call);
  const stay = demoCompany.findRow('ote_rezervasyonkarti', 'rezno', '10003');
  const io = { ...createTestServices({ defaults: { currency: data.anadovizkey } }), callServer: through };
  const open = new OpenForm(CheckOutForm.def, { mod: 'Modify', data: stay }, io, () => {});
  await open.load();
  return { io, open, form: open.form!, _key: stay._key };
}
/**
 * Leaves a check-out half done: `kapat` closes the balances first, then `ote_cout_yap` fails. With
 * 'refused' the server says no; with 'cut' the connection goes, too, so the device can't learn how
 * it ended.
 */
async function checkOut(kind: 'refused' | 'cut') {
  const { form, open } = await desk();
  form.emit('press:kapat');
  // `emit` doesn't wait for what the button starts. Saving before the rules have ended could send
  // the check-out without the closed balances.
  await form.waitForRules();
  demoCompany.addFault({ kind, method: 'ote_cout_yap' });
  if (kind === 'cut') goesOfflineAfter('ote_cout_yap');
  await open.save();
  demoCompany.clearFaults();
}
/**
 * Settles the guest's balance on the server again, which has forgotten what the earlier release did. Returns the key of
 * his stay.
 */
function closed(): unknown {
  const { _key } = demoCompany.findRow('ote_rezervasyonkarti', 'rezno', '10003');
  for (const odemeturu of ['E', 'A'])
    demoCompany.callServer('ote_bakiye_kapat', { kart: { odemeturu, _key, tableWhere: [] } });
  return _key;
}

const account = () => demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003')._key;
/**
 * Built anew for each use with the same values, so that the second half can compare what the
 * server got with what the first half entered.
 */
const visit = () => ({
  _key_dag_rota: '1',
  _key_scf_carikart: account(),
  _key_scf_carikart_adresleri: '77',
  _key_islem: 88,
  _key_scf_sevkaraci: 99,
  arackm: '120500',
  islemturu: '8',
  latitude: 36.8,
  longitude: 30.7,
  note: 'Kapalıydı',
});

/**
 * Opens the dialog at the end of a visit and returns its two fields, the kilometres first. Both
 * halves of the case use it with empty entries and the same `draftName`, so what the fields show
 * the second time comes from the device.
 */
async function endOfVisit() {
  await render(createElement(DialogHost, null));
  // Not awaited, because the promise lasts as long as the dialog; waiting here would never get to
  // the fields.
  void askVisitDetails({
    title: 'Ziyaret',
    draftName: 'note.1',
    entry: { km: '', note: '' },
    buttons: ['Evet', 'Hayır'],
    send: async () => 'Bağlantı yok',
  });
  return [await screen.findByLabelText('Araç KM'), await screen.findByLabelText('Ziyaret Notu')] as const;
}

const colleague = (name = 'satis') => demoCompany.findRow('sis_kullanici', 'kullaniciadi', name)._key;
const talkWith = (name?: string) => {
  const to = { aliciKey: colleague(name), convoKey: colleague(name), channelName: 'x' };
  return createConversation({ selfKey: data.kullaniciKey!, selfName: 'demo', ...to });
};

/**
 * Each case has four parts: a name, what the earlier release leaves on the device, what the next
 * start does with it, and what that second half must return. Between the halves the server forgets
 * what it was sent, so a second half first repeats on it whatever had arrived.
 */
const things: ReleaseCase[] = [
  [
    'an order for new guests that wasn’t sent',
    async () => {
      const { restaurantData, at, dish, take } = await waiter();
      // The cover of 25 with four guests ends as one line `Ekmek` with the price 100. Customer,
      // note and cover are given here alone: the second half opens the table without them.
      const order = take({
        ...at('13'),
        info: {
          _key_scf_carikart: account(),
          _key_ote_poskarti: 0,
          _key_rst_odenmez: 0,
          masanotu: 'Doğum günü',
          kisisayisi: 4,
        },
        cover: { kuvercinsi: 'K', kuvermiktari: '25', kuveraciklama: 'Ekmek' },
      });
      order.setChoices({ person: '2', guests: '4', waiter: restaurantData.waiters[0]!._key });
      const { kalemid } = (await order.addDish(dish('Künefe')))!;
      order.changeLine(kalemid, {
        miktar: '3',
        porsiyon: '1.5',
        indirimorani: '50',
        siparisgeliszamani: 'S',
        mars: '2',
        digersiparisnotlari: 'Az şerbetli',
      });
      // Changed after the Künefe was added, so that the order holds two sets of choices: the
      // Künefe keeps the first waiter and TL, and the next dish has to get the second waiter and
      // USD.
      const dollar = demoCompany.findRow('sis_doviz', 'adi', 'USD')._key;
      order.setChoices({ waiter: restaurantData.waiters[1]!._key, price: 'fiyat2', currency: dollar });
      await written();
    },
    async () => {
      const { restaurantData, at, dish, take } = await waiter();
      // Opened with the bare table. The second waiter on the Çay can't come from this start
      // either, as `waiter()` chooses the first one.
      const order = take(at('13'));
      await order.restored;
      const said = order.problem.get();
      // A further dish gets the price and currency that were chosen before.
      await order.addDish(dish('Çay'));
      await order.send();
      // `findIndex` gives the waiter's place in the list, so 0 and 1 are the two chosen above, and
      // -1 is a line without a known waiter, as the cover has.
      const lines = ordered('13').map(line => [
        line.stokadi,
        ...[line.miktar, line.porsiyon, line.indirimorani, line.birimfiyati, line.kisino, line.mars].map(
          Number,
        ),
        line.siparisgeliszamani,
        line.digersiparisnotlari,
        line.dovizadi,
        restaurantData.waiters.findIndex(one => one._key === line._key_rst_garson),
      ]);
      const { masanotu, kisisayisi, _key_scf_carikart } = demoCompany.findRow('rst_siparis', 'masano', '13');
      return [said, lines, masanotu, kisisayisi, _key_scf_carikart === account()];
    },
    [
      'Gönderilmemiş sipariş geri getirildi.',
      [
        ['Künefe', 3, 1.5, 50, 220, 2, 2, 'S', 'Az şerbetli', 'TL', 0],
        ['Çay', 1, 1, 0, 27, 2, 0, 'N', '', 'USD', 1],
        ['Ekmek', 1, 1, 0, 100, 1, 0, 'N', '', 'TL', -1],
      ],
      'Doğum günü',
      4,
      true,
    ],
  ],
  [
    'one more dish for guests who have ordered before',
    async () => {
      const { at, dish, take } = await waiter();
      await take(at('7')).addDish(dish('Çay'));
      await written();
    },
    async () => {
      const { io, at, take } = await waiter();
      const order = take(at('7'));
      await order.restored;
      // The elements are evaluated from left to right: the order is sent first, and the titles
      // then include whatever was asked on the way.
      return [await order.send(), io.questionTitles];
    },
    // The user isn't asked whether other guests sit there by now.
    [true, []],
  ],
  [
    'an order without an answer',
    async () => {
      const { at, dish, take } = await waiter();
      const order = take(at('7'));
      await order.addDish(dish('Çay'));
      // The answer to the order is lost, and then the connection goes as well. The order can't
      // find out any more whether it arrived and has to remember that on the device.
      demoCompany.addFault({ kind: 'silent', method: 'rst_masa_siparis_ekle' });
      goesOfflineAfter('rst_masa_siparis_ekle');
      await order.send();
      await written();
    },
    async () => {
      const { at, dish, take, other } = await waiter();
      // Another phone's order stands for the one that had arrived: the same table and the same
      // dish, so the check has something to find.
      const arrived = other(at('7'));
      await arrived.addDish(dish('Çay'));
      await arrived.send();
      const order = take(at('7'));
      await order.restored;
      // Taken before the check: 'unknown' is what the device kept. The check then finds the Çay on
      // the server, and the order goes back to 'typing' without lines, so the dish can't be sent a
      // second time.
      const before = order.state.get();
      await order.checkSentOrder();
      return [before, order.state.get(), order.lines.get()];
    },
    ['unknown', 'typing', []],
  ],
  [
    'an order that the network may have sent twice',
    async () => {
      const { at, dish, take } = await waiter();
      const order = take(at('7'));
      await order.addDish(dish('Çay'));
      // Here the order itself gets its answer, but reading the table's lines stays silent three
      // times, so the order is kept as one still to be checked.
      demoCompany.addFault({ kind: 'silent', method: 'rst_masa_siparis_listele', times: 3 });
      await order.send();
      await written();
    },
    async () => {
      const { io, at, dish, take, other } = await waiter();
      // Two equal orders on the server look like one that the network has sent twice. `at('7')` is
      // called in each round, so the second phone already sees the first one's order.
      for (let times = 0; times < 2; times++) {
        const arrived = other(at('7'));
        await arrived.addDish(dish('Çay'));
        await arrived.send();
      }
      const order = take(at('7'));
      await order.checkSentOrder();
      return io.questionTexts;
    },
    [expect.stringContaining('iki kez görünüyor')],
  ],
  [
    'money in advance without an answer',
    async () => {
      const { till, pays } = await advance();
      await pays();
      demoCompany.addFault({ kind: 'silent', method: 'rst_selfservis_ekle' });
      goesOfflineAfter('rst_selfservis_ekle');
      await till.save();
      await written();
    },
    async () => {
      const { till, io, pays } = await advance();
      // Pays the same bill at a till of its own, built from the same `screenParams` but outside
      // `userPayments()`. It stands for the payment that had arrived.
      const arrived = new BillPayment(
        till.screenParams,
        { ...createTestServices(), callServer: call },
        { ...nobody, askForAmount: async () => '250' },
      );
      await pays(arrived);
      await arrived.save();
      // Has to come after the other till has saved. The check finds the 250,00 there and reports
      // them as collected.
      await till.checkPendingPayment();
      return io.messages;
    },
    [expect.stringContaining('Tahsil edildi: 250,00'), expect.any(String)],
  ],
  [
    'where orders are printed',
    async () => savePrinter((await waiter()).restaurantData, { _key: 7, name: 'Bar' }),
    async () => {
      const { _key, name } = (await waiter()).restaurantData.printer.get()!;
      return [_key, name];
    },
    [7, 'Bar'],
  ],
  [
    'what a payment device was asked for',
    async () => {
      // The device's answer names 99 while the sale was begun with a total of 1. The expected
      // texts show 99,00: once there is an answer, its `TotalPrice` counts.
      const answer = JSON.stringify({
        TotalPrice: 99,
        Id: '1',
        FinancialDocuments: [{ InvoiceNo: 'PVA1', DocumentNo: 'D1' }],
      });
      await pendingSales.save({ id: '1', session: '900', total: '250.00', at: '15.12.2026 08:00' });
      await pendingSales.save({ id: '2', session: '901', total: '1', at: '15.12.2026 08:01', answer });
    },
    async () => {
      // Both sales are said to belong to another invoice, so `takePayment` leaves them in the
      // list. The descriptions below still need them.
      const app = createTestServices({ answers: { 'Bekleyen Ödeme': 'Başka Faturanın' } });
      const session = { document: { _key: 5, net: '1' }, changeHeader: jest.fn() };
      await takePayment({ ...app, session }, NOBODY);
      const taken = [
        await describeTakenPayment({ _key: 900 }),
        await describeTakenPayment({ belgeno2: 'PVA1' }),
      ];
      for (const { id } of await pendingSales.list()) await pendingSales.delete(id);
      return [app.questionTexts, taken, await pendingSales.list()];
    },
    [
      [
        expect.stringContaining('15.12.2026 08:00 · 250,00\nCihazda başlatılan'),
        expect.stringContaining('15.12.2026 08:01 · 99,00\nCihazda alınan'),
      ],
      [expect.stringContaining('bilinmiyor: 250,00'), expect.stringContaining('alındı: 99,00')],
      [],
    ],
  ],
  [
    'a check-out that was refused after the balances were closed',
    () => checkOut('refused'),
    async () => {
      // Has to come before `desk()`, since the form reads the balances when it loads.
      closed();
      const { form, open, io } = await desk();
      const left = totalOpen(form).toFixed();
      const booked = jest.spyOn(io, 'callServer');
      await open.save();
      const sent = booked.mock.calls.find(([method]) => method === 'ote_cout_yap')?.[1] as Values;
      // Nothing is open any more, as `left` shows, yet 500 and 880 have to be sent with the
      // check-out: the device kept them when the first attempt was refused.
      return [left, open.problem.get(), sent?.kart.__hareketler.map((move: Values) => move.yereltutar)];
    },
    ['0', '', ['500', '880']],
  ],
  [
    'a check-out without an answer',
    () => checkOut('cut'),
    async () => {
      // `closed()` settles the balance while this object is built, so the check-out on the next
      // line comes after it. With both done on the server, the form can't be opened again and says
      // why.
      const kart = { _key: closed(), __hareketler: [] };
      demoCompany.callServer('ote_cout_yap', { kart });
      const io = { ...createTestServices(), callServer: through };
      const { open } = await desk();
      await showUnbookedBalances(io);
      return [open.stage.get(), io.questionTexts];
    },
    // The money was booked by this check-out itself, so nobody is warned about it.
    [{ at: 'failed', reasons: [expect.stringContaining('Burada girilen tutarlar')] }, []],
  ],
  [
    'a visit that wasn’t sent',
    async () => {
      goOffline();
      await visitOutbox.add(visit());
    },
    async () => {
      await visitOutbox.send();
      const [found]: Values[] = demoCompany.fetchResult('dag_rota_ziyaret_listele', { limit: 1 });
      // Lists the fields that differ, so an empty list means that the visit arrived whole.
      // Compared as text, 88 equals '88'; if no visit was found, all fields would be listed.
      return Object.entries(visit()).filter(([name, value]) => String(found?.[name]) !== String(value));
    },
    [],
  ],
  [
    'the end of a visit without an answer',
    async () => {
      demoCompany.addFault({ kind: 'silent', method: 'dag_rota_ziyaret_ekle' });
      goesOfflineAfter('dag_rota_ziyaret_ekle');
      await saveVisit(visit(), '2026-12-15');
    },
    async () => {
      const when = { tarih: '2026-12-15', saat: '08:00:10', _key_sis_kullanici: data.kullaniciKey };
      demoCompany.callServer('dag_rota_ziyaret_ekle', { kart: { ...visit(), ...when } });
      // The next morning falls into another accounting period.
      demoCompany.setClock('2026-12-16 09:00:00');
      // The device is in period 1 now, but the visit was saved in period 2. The last query has to
      // name 2, or the visit would be looked for in the wrong period.
      data.donem_kodu = 1;
      const told = jest.spyOn(appServices, 'askUser').mockResolvedValue('Tamam');
      await fetchDay();
      demoCompany.setClock('');
      // `jest.mocked` changes the type alone; it relies on `webservice.call` being a spy already.
      const asked = jest
        .mocked(webservice.call)
        .mock.calls.flatMap(([method, args]) => (method === 'dag_rota_ziyaret_listele' ? [args] : []));
      const texts = told.mock.calls.map(([, text]) => text);
      told.mockRestore();
      return [texts, asked.at(-1)];
    },
    [[expect.stringContaining('kayıt yapılmış:\n15.12.2026')], expect.objectContaining({ donem_kodu: 2 })],
  ],
  [
    'what was typed at the end of a visit',
    async () => {
      const [km, note] = await endOfVisit();
      await fireEvent(km, 'focus');
      await fireEvent.changeText(km, '7');
      await fireEvent.changeText(note, 'Yarın gel');
      await fireEvent.press(screen.getByRole('button', { name: 'Hayır' }));
      await written();
    },
    async () => (await endOfVisit()).map(field => field.props.value),
    ['7', 'Yarın gel'],
  ],
  [
    'messages: one without an answer, a photo behind it, and one that was refused',
    async () => {
      demoCompany.addFault({ kind: 'refused', method: 'sis_mesaj_gonder', text: 'Kişi ayrılmış.' });
      // Awaited, so that the refusal is over before the next fault for the same method is set.
      await talkWith('depo').send({
        text: 'Merhaba',
        answeredMessage: { _id: 5, text: 'Neredesin?' } as never,
      });
      demoCompany.addFault({ kind: 'cut', method: 'sis_mesaj_gonder' });
      goesOfflineAfter('sis_mesaj_gonder');
      const talk = talkWith();
      void talk.send({ text: 'Yoldayım' });
      const file = { name: 'raf.png', type: 'image/png', base64: 'iVBORw0KGgo=', size: 2048 };
      void talk.send({ text: '', file });
      await written();
    },
    async () => {
      const [to, gone] = [colleague(), colleague('depo')];
      const own = { _key_sis_kullanici_gonderici: data.kullaniciKey, _key_sis_kullanici_alici: to };
      // The text had arrived, the photo hadn't. `sendAllUnsent` has to find the text on the server
      // and send the photo alone; a second `Yoldayım` would push the older reply out of the three
      // messages compared.
      demoCompany.callServer('sis_mesaj_gonder', { params: { mesaj: 'Yoldayım', ...own } });
      await sendAllUnsent();
      await written();
      const sent = chat.messagesOf(chat.conversationId(to, false)).slice(0, 3);
      // The newest message comes first, so the photo is at index 0, and its `_id` fetches the
      // file. This shows that the device kept the content, not just the name.
      const photo = demoCompany.fetchResult('sis_chatdosya_getir', { params: { fileKey: sent[0]!._id } });
      // The refused message stays in memory as the user's own, with the server's reason, the time
      // of writing and the message it answers.
      const [one] = messagesInMemory(chat.conversationId(gone, false));
      const refused = [
        one!.text,
        one!.reason,
        one!.name,
        one!.createdAt,
        one!.yanitMesajkey,
        one!.cevaplananMesaj,
      ];
      return [sent.map(({ text }) => text), photo, refused, one!.own, one!.sent];
    },
    [
      ['raf.png', 'Yoldayım', expect.stringContaining('Teşekkürler')],
      { dataType: 'image/png', data: 'iVBORw0KGgo=' },
      ['Merhaba', 'Kişi ayrılmış.', 'demo', '2026-12-15 08:00:00', 5, 'Neredesin?'],
      true,
      false,
    ],
  ],
];

testReleases(things);
