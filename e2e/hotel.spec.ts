/*
 * Drives the hotel screens through the texts, labels and test ids on the page, and checks both
 * what is shown and what the server was sent. A typical test logs in, walks through the menu to a
 * list, opens a row's menu and answers the questions that follow. The `server` object creates what
 * tapping can't: planted faults, answers held back until the returned function is called, and
 * changes made in a colleague's session. A fault or a hold has to be in place before the tap that
 * causes the request, and the recorded calls show afterwards what was sent.
 */
import { type App, expect, test } from './app.ts';
import { selectOption } from './commonSteps.ts';

/** Opens a row's menu by a right click and chooses an entry. */
const choose = async (app: App, row: string, entry: string) => {
  // A Playwright click fails if its locator matches several elements, so hidden ones with the same
  // test id are dropped first.
  await app.page.getByTestId(row).filter({ visible: true }).click({ button: 'right' });
  await app.press(entry);
};

/**
 * Contains the login, so a test calls it once at its start and is then on the list of stays as the
 * user `onburo`.
 */
const openStays = async (app: App) => {
  await app.login('onburo');
  await app.page.getByText('Otel', { exact: true }).click();
  await app.page.getByText('Konaklama Listesi').click();
};

test('a guest checks in, changes rooms, pays in dollars and checks out, each stored once though the answers were lost', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('onburo');
  await page.getByText('Otel', { exact: true }).click();
  await page.getByText('Rezervasyon Listesi').click();
  // Planted before the menu is opened, because the request may leave as soon as the question is
  // confirmed. The row that vanishes from the reservations further down shows that the check-in
  // counted although its answer was lost.
  server.set({ fault: { method: 'ote_rezervasyonkarti_guncelle', kind: 'cut', times: 1 } });
  await choose(app, '10028', 'Check-in Yap');
  await app.press('Evet');
  // The note about the guest is shown at check-in.
  await expect(page.getByText(/Geç giriş yapacak/)).toBeVisible();
  await app.press('Tamam');
  await expect(page.getByTestId('10028')).toBeHidden();

  await app.press('Geri');
  await page.getByText('Konaklama Listesi').click();
  server.set({ fault: { method: 'ote_rezervasyonkarti_guncelle_basit', kind: 'cut', times: 1 } });
  await choose(app, '10003', 'Oda Değiştir');
  await page.getByTestId('506').click();
  // Waits until the chosen room has reached the form. Saving earlier could send the stay without
  // its new room.
  await expect(page.getByLabel('Yeni Oda')).toHaveValue('506');
  await app.press('Kaydet', 'Tamam');
  await expect(page.getByTestId('10003')).toContainText('506');

  await choose(app, '10003', 'Check Out Yap');
  // This first attempt has to fail: the guest still owes money, so an alert appears and the stay
  // remains open for the payment that follows.
  await app.press('Check Out Yap');
  await expect(page.getByRole('alert')).toContainText('Kalan bakiye 0 olmadan');
  await page.getByText('Ödemeler', { exact: true }).last().click();
  await app.press('YENİ EKLE');
  await page.getByLabel('Döviz').click();
  await page.getByText('USD', { exact: true }).click();
  await page.getByLabel('Ödeme Planı').click();
  await page.getByText('03 (NAKIT)').click();
  await app.press('Kaydet');
  // The guest's payment is deducted; the rest is owed by the agency.
  await expect(page.getByText('500,00 TL', { exact: true }).first()).toBeVisible();
  await app.press('Bakiyeleri Kapat', 'Tamam');
  // The balance has to read zero before the second check-out, since an open balance is what
  // stopped the first.
  await expect(page.getByText('0,00 TL', { exact: true })).toBeVisible();

  server.set({ fault: { method: 'ote_cout_yap', kind: 'cut', times: 1 } });
  await app.press('Check Out Yap', 'Evet', 'Vazgeç');
  await expect(page.getByTestId('10003')).toBeHidden();
  // `again` takes whatever was recorded after the first call. If it is empty, the lost answer
  // didn't lead to a second check-out.
  const [sent, ...again] = server.calls('ote_cout_yap');
  expect(again).toEqual([]);
  const { __hareketler } = sent!.args.kart as { __hareketler: Record<string, string>[] };
  const received = __hareketler.filter(move => move.fisturu === 'OTAH');
  // `Number` makes the comparison independent of how the amounts are written, so "880.00" would
  // equal 880. The order counts as well: the move of 880 comes first, the one of 0 second.
  expect(received.map(move => Number(move.yereltutar))).toEqual([880, 0]);
});

test('the check-in message names the room that a colleague has given the guest meanwhile', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('onburo');
  await page.getByText('Otel', { exact: true }).click();
  await page.getByText('Rezervasyon Listesi').click();
  await choose(app, '10023', 'Check-in Yap');
  // The question has to be open with room 102 before the colleague's change below. If the room
  // were changed earlier, the app could read 506 from the start and would have nothing to notice.
  await expect(page.getByText(/^10023 · .* · Oda 102/)).toBeVisible();
  // A login of its own gives the colleague a separate session; its id comes back in `msg` and is
  // passed with each of the calls below.
  const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
  const there = { session_id, firma_kodu: 1, donem_kodu: 2 };
  // Finds one record by the value of a field among at most 500 listed ones. Without a match it
  // returns undefined, and reading `_key` from that fails the test at once.
  const row = (method: string, field: string, value: string) =>
    (server.answerCall(method, { ...there, limit: 500 }).result as any[]).find(one => one[field] === value);
  const guest = row('ote_rezervasyonkarti_listele', 'rezno', '10023');
  const room = row('ote_oda_listele', 'odano', '506');
  // A room change names the stay, the room it leaves and the room it gets. The old room is taken
  // from the record just read, so it matches what the server holds.
  const kart = { _key: guest._key, _key_ote_oda_eski: guest._key_ote_oda, _key_ote_oda: room._key };
  server.answerCall('ote_rezervasyonkarti_guncelle_basit', { ...there, kart });
  await app.press('Evet');
  // The anchors demand that the element holds the new room and the notice and nothing after it,
  // while `\s+` accepts a line break between the two.
  await expect(page.getByText(/^10023 · .* · Oda 506\s+Misafirin odası az önce değişti\.$/)).toBeVisible();
});

test('a room charge in a foreign currency keeps the amount typed in lira on a slow connection, and isn’t stored without an amount', async ({
  app,
}) => {
  const { page, server } = app;
  await openStays(app);
  // The name is a pattern here and covers two methods. `dollars` lets both answers go; until then
  // "Kaydet" is pressed without a rate and without an amount.
  const dollars = server.hold('(sis_doviz_kuru_getir|ote_departman_listele)');
  await choose(app, '10003', 'Folyo İşlemi');
  await selectOption(app, 'Döviz', 'USD');
  await app.press('Kaydet');
  dollars();
  await expect(page.getByText('Bu alanı doldurun.')).toBeVisible();
  const euros = server.hold('sis_doviz_kuru_getir');
  await selectOption(app, 'Döviz', 'EUR');
  // The amount is typed while the rate for the euro is still held. The rate therefore arrives
  // after it, and must not replace the 6400 with an amount of its own.
  await page.getByRole('textbox', { name: 'Yerel Tutar' }).click();
  await page.keyboard.type('6400');
  await app.press('Kaydet');
  euros();
  await app.press('Tamam');
  await expect(page.getByText(/^Kaydedildi: /)).toBeVisible();
  // The first recorded call already is the one with 6400, so the attempt in dollars that lacked an
  // amount sent nothing to be stored.
  const { kart } = server.calls('ote_folyoislem_ekle')[0]!.args as { kart: Record<string, string> };
  const { yereltutar, borc, dovizkuru } = kart;
  // The foreign amount follows from the lira and the rate that was sent, with three decimals: at a
  // rate of 40, 6400 lira would have to give "160.000".
  expect([yereltutar, borc]).toEqual(['6400', (6400 / Number(dovizkuru)).toFixed(3)]);
});

test('a slow room change that is tried twice moves the guest once, and he can move there again later', async ({
  app,
}) => {
  const { page, server } = app;
  await openStays(app);
  const move = async () => {
    await app.press('Oda Değiştir');
    await page.getByTestId('10003').filter({ visible: true }).click();
    await page.getByTestId('506').click();
  };
  const release = server.hold('ote_rezervasyonkarti_guncelle_basit', 1);
  await move();
  // Makes sure that the first move is on its way and unanswered. Otherwise the second one might
  // not overlap with it.
  await expect(page.getByText('Gönderiliyor ...')).toBeVisible();
  await move();
  release();
  await expect(page.getByLabel('Yeni Oda')).toHaveValue('506');
  // The second try is refused, as the guest has this room by then.
  await expect(page.getByText(/: yeni oda 506$/)).toBeVisible();
  const codes = () => server.calls('ote_rezervasyonkarti_guncelle_basit').map(({ code }) => Number(code));
  // Polled, because the second answer may come later than the texts on the page. The codes stand
  // in the order of the calls: 200 for the move that was made, 202 for the one that was refused.
  await expect.poll(codes).toEqual([200, 202]);
  await app.press('Kaydet', 'Tamam');
  await expect(page.getByLabel('Yeni Oda')).toHaveCount(0);
  await expect(page.getByTestId('10003')).toContainText('506');

  // A colleague moves the guest back. Moving him again is a new change, which must not be taken for the first
  // one.
  const session_id = server.answerCall('login', { username: 'demo', password: 'demo' }).msg;
  const { args } = server.calls('ote_rezervasyonkarti_guncelle_basit')[0]!;
  // The two keys are swapped for the way back: the room the guest had moved to becomes the old
  // one, and the room he had left becomes the new one. The move from 105 to 506 thus turns into
  // one from 506 to 105.
  const { _key_ote_oda: there, _key_ote_oda_eski: here } = args.kart as Record<string, unknown>;
  const back = { ...(args.kart as object), _key_ote_oda: here, _key_ote_oda_eski: there };
  // `session_id` stands after `...args` so that it replaces the one recorded with the app's own
  // call; the change then comes from the colleague's session.
  server.answerCall('ote_rezervasyonkarti_guncelle_basit', { ...args, session_id, kart: back });
  await app.press('Geri');
  await page.getByText('Konaklama Listesi').click();
  await expect(page.getByTestId('10003')).toContainText('105');
  await choose(app, '10003', 'Oda Değiştir');
  await page.getByTestId('506').click();
  // The app asks, as the guest had this room a moment ago.
  await app.press('Tamam');
  await expect(page.getByLabel('Yeni Oda')).toHaveValue('506');
});

test('a room that is set to clean and left at once is shown as clean as soon as that is stored', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('kat');
  await page.getByText('Otel', { exact: true }).click();
  await page.getByText('Görsel Oda Listesi').click();
  await page.getByText('106', { exact: true }).click();
  // Held before the state is tapped, so that "Geri" leaves the room while its change is still
  // unanswered.
  const release = server.hold('ote_oda_durumtarihcesi_guncelle');
  await app.press('Temiz', 'Geri');
  // The button's name starts with the room number and ends with its state. Seeing "Kirli" here
  // proves that the later "Temiz" comes with the released answer and not merely from the tap.
  await expect(page.getByRole('button', { name: /^106, .*Kirli$/ })).toBeVisible();
  release();
  await expect(page.getByRole('button', { name: /^106, .*Temiz$/ })).toBeVisible();
});

test('a stay is saved with its new number of nights though "Kaydet" was tapped right after typing it', async ({
  app,
}) => {
  const { page, server } = app;
  await openStays(app);
  await page.getByTestId('10003').click();
  await page.getByRole('textbox', { name: 'Geceleme' }).fill('6');
  // `fill` leaves the focus in the field, and no step in between takes it away. The 6 has to get
  // into the saved stay all the same.
  await page.getByRole('button', { name: 'Kaydet' }).tap();
  await app.press('Tamam');
  await expect(page.getByText('Kaydetme işlemini onaylıyor musunuz?')).toBeVisible();
  await app.press('Tamam');
  await expect(page.getByTestId('10003')).toContainText('( 6 )');
  await expect(page.getByText('Kaydedildi: Şule Ösünbey · Toplam: ')).toBeVisible();
  // Two confirmations were answered on the way, yet the stay may be sent only once.
  expect(server.calls('ote_rezervasyonkarti_guncelle')).toHaveLength(1);
});

test('the occupancy chart shows the chosen month, and keeps its period when another parameter is changed', async ({
  app,
}) => {
  const { page } = app;
  // Hides the outer `choose` within this test: it picks an option of a combobox, not an entry of a
  // row's menu. Where several elements match, the last one in the document is used.
  const choose = async (field: string, option: string) => {
    await page.getByRole('combobox', { name: field }).last().click();
    await page.getByText(option, { exact: true }).last().click();
  };
  await app.login('onburo');
  await page.getByText('Otel', { exact: true }).click();
  await page.getByText('Doluluk Grafikleri').click();
  await app.press('Grafik Parametreleri');
  await choose('Aylar', 'Mart');
  await app.press('Kaydet');
  await expect(page.getByText(/^01\.03\.\d{4} – 10\.03/)).toBeVisible();
  await app.press('Sonraki', 'Grafik Parametreleri');
  await choose('Pax', '2');
  await app.press('Kaydet');
  // "Sonraki" moved the ten days from 1–10 March to 11–20 March. Changing "Pax" must keep that
  // step; a return to 01.03. would mean that the period was reset. The year is left open, so the
  // test doesn't depend on the date it runs.
  await expect(page.getByText(/^11\.03\.\d{4} – 20\.03/)).toBeVisible();
});

test('a housekeeper filters rooms without a network, and reports one fault for two rooms', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('kat');
  await page.getByText('Otel', { exact: true }).click();
  await page.getByText('Görsel Oda Listesi').click();
  // The rooms have to be loaded before the network goes, as the checkbox below can only work on
  // what is already there.
  await expect(page.getByText('102', { exact: true })).toBeVisible();
  await page.context().setOffline(true);
  const dirty = page.getByRole('checkbox', { name: 'Yalnız kirli odalar' });
  await dirty.click();
  await expect(page.getByText('102', { exact: true })).toHaveCount(0);
  await expect(page.getByRole('button', { name: /^106, .*Kirli$/ })).toBeVisible();
  await dirty.click();
  // Other filters need the server: without a network the list stays as it was.
  const filter = async (field: string, choice: string) => {
    await app.press('Filtreler');
    // Checks that no choice is left over, for "Kat" by the text "Kat Seçiniz". On the second use
    // this also shows that the floor chosen offline wasn't kept.
    await expect(page.getByRole('combobox', { name: field })).toHaveText(`${field} Seçiniz`);
    await selectOption(app, field, choice);
    await app.press('FİLTRELE');
  };
  await filter('Kat', '3');
  await expect(page.getByText('102', { exact: true })).toBeVisible();
  await page.context().setOffline(false);
  await filter('Kat', '1');
  await page.getByText('102', { exact: true }).click();
  server.set({ fault: { method: 'ote_oda_durumtarihcesi_guncelle', kind: 'silent' } });
  await app.press('Arızalı', 'Vazgeç', 'Oda Arıza Kayıtları');
  await page.getByTestId('action-button').filter({ visible: true }).click();
  await app.press('Toplu Arıza Formu');
  const rooms = page.getByRole('combobox', { name: 'Oda', exact: true });
  // The room from which the form was opened is already chosen. Adding 104 makes two rooms.
  await expect(rooms).toHaveText('102');
  await rooms.click();
  await page.getByTestId('104').click();
  await app.press(/^Tamam/);
  await page.getByLabel('Arıza', { exact: true }).fill('Dedektörün pili bitmiş');
  await app.press('Kaydet', 'Tamam');
  await expect(page.getByRole('button', { name: /Dedektörün pili/ })).toHaveCount(1);
  // Both rooms travel in one call, which is why the list shows a single entry while `odakeys` has
  // two.
  const [sent] = server.calls('ote_toplu_arizaformu_ekle');
  expect((sent!.args.kart as { odakeys: unknown[] }).odakeys).toHaveLength(2);
});

test('the app asks before it overwrites a colleague’s room state, returns a deposit or transfers a folio', async ({
  app,
}) => {
  const { page, server } = app;
  const { msg: session_id } = server.answerCall('login', { username: 'kat', password: 'kat' });
  // Counts only what `onburo` sent. The colleague changes a room through one of these methods too,
  // and that call must not spoil the final check for an empty list.
  const sent = () =>
    ['ote_oda_durumtarihcesi_guncelle', 'ote_depozito_fisi_iade_et', 'ote_folyotransfer_islemi'].flatMap(
      method => server.calls(method).filter(({ user }) => user === 'onburo'),
    );
  await app.login('onburo');
  await page.getByText('Otel', { exact: true }).click();
  await page.getByText('Görsel Oda Listesi').click();
  await page.getByText('102', { exact: true }).click();
  await expect(page.getByRole('button', { name: 'Temiz', pressed: true })).toBeVisible();
  // Wait until the opened room was read: the colleague changes it after that.
  await expect.poll(() => server.calls('ote_hk_oda_listele').length).toBe(2);
  const rooms = server.answerCall('ote_oda_listele', { session_id, firma_kodu: 1, donem_kodu: 2 })
    .result as any[];
  const { _key: _key_ote_oda } = rooms.find(room => room.odano === '102');
  // The state 'A' is the one that the app calls "Arızalı" in its question below.
  const kart = { _key_ote_oda, odano: '102', odadurum: 'A' };
  server.answerCall('ote_oda_durumtarihcesi_guncelle', { session_id, firma_kodu: 1, donem_kodu: 2, kart });
  await app.press('Kirli');
  await expect(page.getByText(/az önce "Arızalı" yapılmış/)).toBeVisible();
  await app.press('Vazgeç');
  // Declining must not bring back the state shown before: the page now has the colleague's.
  await expect(page.getByRole('button', { name: 'Arızalı', pressed: true })).toBeVisible();
  await app.press('Geri', 'Geri');

  await page.getByText('Depozito Fişleri').click();
  await choose(app, 'DEP00001', 'Depozito İade Et');
  // In a JavaScript pattern `\s` also matches a non-breaking space, which may stand between an
  // amount and its currency.
  await expect(page.getByText(/Plaj Havlusu 1 · 150,00\sTL/)).toBeVisible();
  await app.press('Vazgeç', 'Geri');

  await page.getByText('Konaklama Listesi').click();
  await choose(app, '10003', 'Folyo Transfer');
  await app.press('Transfer Et');
  await expect(page.getByText(/Oda 105 \(Ekstra\) → .*Oda 101/)).toBeVisible();
  await app.press('Vazgeç');
  expect(sent()).toEqual([]);
});

test('the question before cancelling, deleting or a no-show states what the guest has paid in advance or still owes', async ({
  app,
}) => {
  const { page, server } = app;
  const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
  const there = { session_id, firma_kodu: 1, donem_kodu: 2 };
  const stays = server.answerCall('ote_rezervasyonkarti_listele', { ...there, limit: 500 }).result as any[];
  // Gives two stays an account before the app reads the list: 10023 a credit of 1500, 10026 a debt
  // of 90. 10024 is left without a posting for comparison.
  for (const [no, posted] of [
    ['10023', { turu: 'K', alacak: '1500' }],
    ['10026', { turu: 'F', borc: '90' }],
  ] as const) {
    // The arrival date of the stay is reused as the date of the posting.
    const { _key, gelistarihi: tarih } = stays.find(({ rezno }) => rezno === no);
    const kart = {
      ...posted,
      odemeturu: 'E',
      dovizkuru: '1',
      fisno: no,
      tarih,
      _key_ote_rezervasyonkarti: _key,
    };
    server.answerCall('ote_folyoislem_ekle', { ...there, kart });
  }
  await app.login('onburo');
  await page.getByText('Otel', { exact: true }).click();
  await page.getByText('Rezervasyon Listesi').click();
  // Each case holds the stay, the expected account text, the menu entry and the button that
  // declines. Declining is essential, as 10023 is used three times and has to be still there
  // unchanged.
  for (const [row, account, entry, no] of [
    ['10023', 'Misafirin alacağı: 1 500,00 TL', 'No Show Uygula', 'Hayır'],
    ['10023', 'Misafirin alacağı: 1 500,00 TL', 'İptale Gönder', 'Vazgeç'],
    ['10023', 'Misafirin alacağı: 1 500,00 TL', 'Sil', 'Vazgeç'],
    ['10024', '', 'No Show Uygula', 'Hayır'],
    ['10026', 'Kalan Bakiye: 90,00 TL', 'İptale Gönder', 'Vazgeç'],
  ] as const) {
    await choose(app, row, entry);
    const question = page.getByRole('dialog').filter({ hasText: row });
    await expect(question).toContainText(account);
    // An empty text is contained in any dialog, so the check above proves nothing for such a case.
    // This one makes sure that no amount is mentioned.
    if (!account) await expect(question).not.toContainText(' TL');
    await app.press(no);
  }
});

test('a chart type that is chosen before the hotel’s date has arrived is kept', async ({ app }) => {
  const { page, server } = app;
  await app.login('onburo');
  await page.getByText('Otel', { exact: true }).click();
  const release = server.hold('ote_programtarihi_getir');
  await page.getByText('Doluluk Grafikleri').click();
  await selectOption(app, 'Grafik Türü', 'Haftalık Grafik');
  release();
  await expect
    .poll(() => server.calls('ote_grafik_getir').map(({ args }) => args.grafik))
    .toEqual(['3', '3']);
});
