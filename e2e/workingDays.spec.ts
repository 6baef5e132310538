/*
 * Plays whole working days at the screen, in sales, in a warehouse and in a hotel, and checks at
 * the end which calls the server answered successfully. `testWorkingDay` runs each day three
 * times, with a user from `createUser` who either works normally or meets a fault at chosen calls.
 * The steps of a day build on each other: numbers, stock levels and amounts made early are looked
 * up later, so their order matters. The final counts show that a repeated attempt leaves neither a
 * missing nor a double record.
 */
import { barcode } from '../demo-server/inventedNames.ts';
import { type App, expect, test } from './app.ts';
import {
  chooseRowMenuEntry,
  enterBarcodes,
  openDocumentList,
  productBarcodes,
  saveDocument,
} from './commonSteps.ts';

// Triples the time limit of the tests in this file, as each of them goes through many screens.
test.slow();
// The permission is granted beforehand, with a fixed position, so that no question of the browser
// gets in the way.
test.use({ permissions: ['geolocation'], geolocation: { latitude: 40.99, longitude: 29.03 } });

/** Returns what a user does. On a bad network, `pressToSend` and `delayAnswer` set a fault first. */
function createUser({ page, server }: App, isNetworkBad: boolean) {
  // `exact` has no effect on a regular expression, which matches any part of a name unless it is
  // anchored.
  const button = (name: string | RegExp) =>
    page.getByRole('button', { name, exact: true }).filter({ visible: true }).last();
  // Each button is looked up only when its turn comes, so a later name may belong to a screen that
  // an earlier one opens.
  const tap = async (...names: (string | RegExp)[]) => {
    for (const name of names) await button(name).click();
  };
  // These functions use the variables around them and not `this`, so the working days can take
  // them out of the object.
  return {
    tap,
    // Unlike `button`, this doesn't choose the last match: two visible fields of the same name
    // make it fail.
    fill: (name: string, text: string) =>
      page.getByRole('textbox', { name, exact: true }).filter({ visible: true }).fill(text),
    async pick(name: string, choice: string) {
      await page.getByRole('combobox', { name, exact: true }).filter({ visible: true }).click();
      await page.getByRole('radio', { name: choice, exact: true }).click();
    },
    /**
     * Presses these buttons, the last of which sends this call. On a bad network the login is lost at the
     * call: if the app doesn't repeat it by itself, the buttons are pressed again.
     */
    async pressToSend(method: string, ...names: string[]) {
      if (isNetworkBad) {
        // Counts successes only, so a call that failed because of the lost login doesn't look like
        // a stored record.
        const done = () => server.calls(method).filter(({ code }) => Number(code) === 200).length;
        // The same method may have succeeded earlier in the day, as with the visit records, so
        // only an increase says something about this press.
        const before = done();
        // The fault is set before the first button, because the last one sends the call at once.
        server.set({ fault: { method, kind: 'lost' } });
        await tap(...names);
        const said = page.getByText('lütfen tekrar deneyiniz').first();
        // Waits for either outcome: the app has repeated the call itself, or it asks the user to
        // try again. Looking only once could come before both.
        await expect.poll(async () => done() > before || (await said.isVisible())).toBe(true);
        // Pressing again after a success would store the record twice.
        if (done() > before) return;
        if (await button('Tekrar Dene').isVisible()) return tap('Tekrar Dene');
        // Some screens report it in a dialog that has to be closed first. Others in the question, which is
        // answered again.
        const box = page.getByRole('dialog').filter({ hasText: 'lütfen tekrar deneyiniz' });
        // If the box with the message also has the first of the buttons, it is the question itself
        // and can be answered again. Otherwise it is only a message that covers the screen and has
        // to be closed.
        const again = box.getByRole('button', { name: names[0], exact: true });
        if ((await box.isVisible()) && !(await again.isVisible())) await tap('Tamam');
      }
      // On a good network this is the only press, on a bad one the repetition by hand.
      await tap(...names);
    },
    /** On a bad network, delays the answer to the next such call by 1.5 seconds. */
    delayAnswer(method: string) {
      // The fault waits for the next call of this method, so this has to come before the step that
      // sends it.
      if (isNetworkBad) server.set({ fault: { method, kind: 'slow', ms: 1500 } });
    },
    storedCalls: (method: string) => server.calls(method).filter(({ code }) => Number(code) === 200),
    // Waits for the login form, so that another user can log in right afterwards.
    async logOut() {
      await page.getByTestId('info-panel').click();
      await tap('Çıkış');
      await expect(page.getByLabel('Üye Kodu')).toBeVisible();
    },
  };
}

/**
 * Adds three tests of the same working day: as usual, on a bad network, and in the second company, which has
 * other settings. All have to end with the same records.
 */
function testWorkingDay(name: string, work: (app: App, me: ReturnType<typeof createUser>) => Promise<void>) {
  test(name, ({ app }) => work(app, createUser(app, false)));
  test(`${name}, on a bad network`, ({ app }) => work(app, createUser(app, true)));
  test(`${name}, in the second company`, ({ app }) => {
    // The company has to be set before the work starts, since that begins with the login. The
    // working days also read it to tell where the screens differ.
    app.company = 'Yelduran Deneme Ltd. Şti.';
    return work(app, createUser(app, false));
  });
}

testWorkingDay(
  'a salesperson starts a visit, turns an offer into an invoice, takes a payment and writes a note',
  async (app, me) => {
    const { page } = app;
    const { tap, fill, pick, pressToSend, delayAnswer, storedCalls } = me;
    const visit = async () => {
      await page.getByText('Cari Hesaplar').click();
      await page.getByText('Günlük Rota').click();
    };
    await app.login('satis');
    await visit();
    await tap('Güne Başla');
    // The start of the day and that of the visit below use the same method, so the second one
    // already finds a success when it starts counting.
    await pressToSend('dag_rota_ziyaret_ekle', 'Tamam');
    await tap(/Arka kapıdan teslim/, 'Ziyarete Başla');
    await pressToSend('dag_rota_ziyaret_ekle', 'Evet');
    await tap('Teklif Ver');
    delayAnswer('tsifm_barkod_islem');
    await enterBarcodes(app, productBarcodes(2));
    await expect(page.getByRole('button', { name: /^2\. .*Yaprak$/ })).toBeVisible();
    delayAnswer('tsifm_islem');
    // The number returned for each document finds its row in the list: the offer becomes an order,
    // and the order an invoice.
    const offer = await saveDocument(app);

    await openDocumentList(app, 'Teklifler');
    await chooseRowMenuEntry(app, offer, 'Onay Durumu Değiştir');
    await page.getByRole('radio', { name: 'Kabul Edildi' }).click();
    await chooseRowMenuEntry(app, offer, 'Siparişe Aktar');
    const order = await saveDocument(app);
    await openDocumentList(app, 'Siparişler');
    await chooseRowMenuEntry(app, order, 'Faturala');
    await tap('T. Satış');
    delayAnswer('tsifm_islem');
    const invoice = await saveDocument(app);
    // `visit` starts from the main menu, so return there first.
    await page.getByTestId('info-panel').click();
    await page.getByText('Ana Menüye Dön').click();

    await visit();
    await tap(/Arka kapıdan teslim/, 'Tahsilat');
    await fill('Tutar', '102,6');
    await pressToSend('scf_kasaislemleri_ekle', 'Kaydet', 'Tamam');
    await tap('Tamam');
    await pick('Tasarım', 'Karakter Tasarım');
    await tap('Önizle');
    // The pattern spans several lines of the printed receipt. The 102,6 typed above appears with
    // two decimals, and the currency may be written TL or TRY.
    await expect(page.getByText(/120\.001 Kavakönlü[\s\S]*Toplam +102,60 T(L|RY)/)).toBeVisible();
    await tap('Geri', 'Geri', 'Görüşme Notu');
    await fill('Konu', 'Defterler');
    await fill('Görüşme Notu', 'Cuma günü yenileri için aranacak');
    await pressToSend('gts_notlar_ekle', 'Kaydet', 'Tamam');
    await tap('Görev Ekle');
    await fill('Görev Tipi', 'SAT');
    await page.keyboard.press('Enter');
    await fill('Not', 'Yeni defterler için ara');
    await pick('Planlama', 'Planlanmadı');
    await pressToSend('gts_gorev_ekle', 'Kaydet', 'Tamam');

    // The invoice and the payment are among the customer's movements.
    await tap('Cari Hesap Hareketleri');
    for (const record of [invoice, 'Cari Hesap Tahsilat'])
      await expect(page.getByText(record).first()).toBeVisible();
    await tap('Geri', 'Ziyareti Bitir', 'Evet', 'Günü Bitir', 'Tamam', 'Tamam');
    await expect(page.getByText('Gün Bitti')).toBeVisible();
    await me.logOut();
    // Kinds of visit records: day started, visit started, offer, payment, note, task, visit ended, day ended.
    const visits = ['7', '8', '12', '3', '5', '4', '10', '11'];
    // Compares the whole list in its order, so a kind that is missing, doubled or too early fails.
    // The offer, payment, note and task have records here, too, although the test itself sends
    // none for them by this method.
    expect(storedCalls('dag_rota_ziyaret_ekle').map(({ args }: any) => args.kart.islemturu)).toEqual(visits);
    // The second argument names the method in the message if a count is wrong.
    for (const once of ['scf_kasaislemleri_ekle', 'gts_notlar_ekle', 'gts_gorev_ekle'])
      expect(storedCalls(once), once).toHaveLength(1);
  },
);

testWorkingDay(
  'a warehouse worker fills a shelf, counts, records production, ships products and prints labels',
  async (app, me) => {
    const { page } = app;
    const { tap, fill, pressToSend, delayAnswer, storedCalls } = me;
    const seen = (text: string) => page.getByText(text, { exact: true }).filter({ visible: true }).first();
    // Waits for the answer to a scan, so that the next code isn't scanned before this one has been
    // understood.
    const read = async (code: string, answer: string) => {
      await app.scan(code);
      await expect(seen(answer)).toBeVisible();
    };
    // A screen that has just opened may not listen yet. Scanning starts once its barcode field has
    // the focus.
    const scanner = () => expect(page.getByTestId('barkod-input').last()).toBeFocused();
    // The shelf is scanned twice: the first scan fills in the shelf, and after the second the
    // status reports the entry. The space after the number keeps 1 from matching 10.
    const onShelf = async (goods: number, name: string, shelf: string, many: number) => {
      await read(barcode(goods), name);
      await app.scan(shelf);
      await expect(page.getByTestId('rafyeri')).toHaveValue(shelf);
      await app.scan(shelf);
      await expect(page.getByRole('status').filter({ hasText: `${name}${shelf}${many} ` })).toBeVisible();
    };
    const choose = async (row: string, entry: string) => {
      await page.getByTestId(row).filter({ visible: true }).click({ button: 'right' });
      await tap(entry);
    };
    const olives = 31;
    await app.login('depo');

    // Products that have arrived are put on their shelves.
    await tap('Depo', 'Raf Yeri Fişleri', 'Ekle', 'Raf Giriş Fişi', 'Listeden Seç', /IR000003/);
    await pressToSend('scf_rafyeri_fisi_ekle', 'Başlat');
    await scanner();
    delayAnswer('scf_rafyeri_fisi_islem');
    await onShelf(olives, 'Zeytin Yeşil', 'A-01-01', 1);
    delayAnswer('scf_rafyeri_fisi_guncelle');
    await onShelf(34, 'Süt Tam Yağlı', 'A-01-02', 2);
    await onShelf(37, 'Vida 4x40', 'A-01-02', 3);
    await tap('Fişi Kapat');
    await expect(page.getByTestId('RF000003')).toContainText('Tamamlandı');

    // A stocktake corrects the stock level to 41.
    await tap('Geri', 'Depo Sayımları', 'Sayım Fişi Ekle');
    await fill('Açıklama', 'Zeytin rafı');
    await pressToSend('scf_sayimfisi_ekle', 'Kaydet');
    await tap(/SY000004/);
    await scanner();
    delayAnswer('scf_sayimfisi_kalemi_ekle');
    // The number before the code is a quantity, and a code alone counts as one: 40 + 1 = 41.
    await read(`40 ${barcode(olives)}`, '40');
    await read(barcode(olives), '1');
    await page.getByRole('tab', { name: 'KALEMLER' }).click();
    await expect(page.getByText(/^41,000? Adet$/).first()).toBeVisible();
    await tap('Geri');
    delayAnswer('scf_sayimfisi_kapat');
    await choose('SY000004', 'Sayımı Kapat');
    await tap('Tamam');
    await expect(page.getByTestId('SY000004')).toContainText('Sayım Bitti');

    // 60 boxes were produced before, 20 more now. Each uses half a pack of olives.
    await tap('Geri', 'Üretim', 'İş Emirleri', '1', '0', '3', 'GİRİŞ', /IE-002/, 'Mamül Üretimi');
    await fill('Şimdi Üretilen', '20');
    // The app asks, as the work took less than a minute.
    await pressToSend('ure_is_emri_operator_hareket_ekle', 'Kaydet', 'Tamam');
    await tap('İşlemler', 'Tamamlandı');
    // The second company asks whether all quantities follow the main one.
    if (app.company) await tap('Hayır');
    await page.getByRole('tab', { name: 'Sarf' }).click();
    await tap('Miktarları Kopyala', 'Miktarları Ana Gerçekleşene Kopyala');
    await pressToSend('ure_is_emri_durum_degistir', 'Kaydet ve Tamamla');
    await expect(page.getByRole('button', { name: /^IE-003/ }).filter({ visible: true })).toBeVisible();
    await tap('Geri');

    await tap('Stok', 'Stok Kartları');
    await fill('Ara', 'GDA-031');
    await page.keyboard.press('Enter');
    await choose('GDA-031', 'Depo Miktarları');
    // 41 counted, 40 used.
    await expect(page.getByText(/(Merkez|Mağaza) Depo\s*1,00/)).toBeVisible();
    await tap('Geri', 'Geri');

    await tap('Belgeler', 'İrsaliyeler');
    await choose('IR000001', 'Raf Yeri Fişi Oluştur');
    await pressToSend('scf_rafyeri_fisi_ekle', 'Başlat');
    await scanner();
    await onShelf(21, 'Çay 5 kg', 'B-02-01', 5);
    await tap('Fişi Kapat');
    await pressToSend('scf_irsaliye_faturalandir', 'Kaydet');
    await choose('IR000001', 'Bağlı Fatura Kalemleri');
    // Exactly one item shows that the delivery note was invoiced once, even if the call had to be
    // repeated.
    await expect(page.getByRole('button', { name: /Çay 5 kg/ })).toHaveCount(1);
    await expect(page.getByRole('button', { name: /Çay 5 kg/ })).toContainText('* 5,00');

    await tap('Geri', 'Geri', 'Depo', 'Etiket Basımı', 'Etiket Tasarımı: Ara', /Raf Etiketi 3x8/);
    await scanner();
    await read(barcode(olives), 'Zeytin Yeşil');
    await pressToSend('etk_etiket_hazirla', 'Kaydet');
    await expect(page.getByRole('heading', { name: 'Etiket Sayfa Görünümü' })).toBeVisible();
    await me.logOut();
    // The shelf slip is created twice, for the arrival and for the shipment. Its updates are the 3
    // products put away and the 1 shipped, so 4. The two counted entries are the scans of 40 and
    // 1.
    const times = {
      scf_rafyeri_fisi_ekle: 2,
      scf_rafyeri_fisi_guncelle: 4,
      scf_sayimfisi_ekle: 1,
      scf_sayimfisi_kalemi_ekle: 2,
      scf_sayimfisi_kapat: 1,
      ure_is_emri_operator_hareket_ekle: 1,
      ure_is_emri_durum_degistir: 1,
      scf_irsaliye_faturalandir: 1,
      etk_etiket_hazirla: 1,
    };
    for (const [method, many] of Object.entries(times))
      expect(storedCalls(method), method).toHaveLength(many);
  },
);

testWorkingDay(
  'a hotel guest books, checks in, charges dinner to the room, pays and checks out',
  async (app, me) => {
    const { page } = app;
    const { tap, fill, pick, pressToSend, delayAnswer, storedCalls } = me;
    // Types real keys where `fill` would set the text at once. A line break at the end of the text
    // presses Enter.
    const type = async (name: string, text: string) => {
      await page.getByRole('textbox', { name, exact: true }).filter({ visible: true }).click();
      await page.keyboard.type(text);
    };
    // Opens the menu of the reservation made below, whose row has the number 10057 in each list.
    const choose = async (...entries: string[]) => {
      await page.getByTestId('10057').filter({ visible: true }).click({ button: 'right' });
      await tap(...entries);
    };
    const away = Boolean(app.company);
    // 385 + 460 + 55. The second company has a cheaper kebab, adds 10 % tax, and writes names in capitals.
    const [dinner, all, guest] = away
      ? ['947,65', '7 347,65', /AYLA DERİNCAY/]
      : ['900,00', '7 300,00', /Ayla Derincay/];
    await app.login('onburo');
    await tap('Otel', 'Rezervasyon Listesi', 'Ekle', 'Rezervasyon');
    await type('Geceleme', '2');
    await type('Oda', '502\n');
    await type('Yetişkin', '1');
    await page.getByRole('tab', { name: 'Misafirler' }).click();
    await tap('YENİ EKLE');
    await fill('Adı', 'Ayla');
    await fill('Soyadı', 'Derincay');
    await tap('Kaydet', 'Fiyat Hesapla');
    // Two nights at 3 200.
    await expect(page.getByText(/^6 400,00 (₺|TRY)$/)).toBeVisible();
    await pressToSend('ote_rezervasyonkarti_ekle', 'Kaydet', 'Tamam');
    delayAnswer('ote_rezervasyonkarti_guncelle');
    await choose('Check-in Yap', 'Evet');
    // Once checked in, the guest leaves the list of reservations, and is found in the list of
    // stays later.
    await expect(page.getByTestId('10057')).toBeHidden();
    await me.logOut();

    await app.login('garson');
    await tap('Restoran', 'Masalar', /^Masa 5, Boş/, 'Mutfak', 'Izgaralar', /^Adana Kebap/, /^Kuzu Şiş/);
    await tap('Bar', 'Soğuk İçecekler', /^Ayran/);
    await pressToSend('rst_masa_siparis_ekle', 'Kaydet');
    // The button of the table now contains the total, so finding it also checks the price of the
    // dinner.
    await tap(new RegExp(`^Masa 5, .*${dinner}`), 'Tahsilat', /^ODA KREDİ/);
    // The number of the guest's card.
    await type('Ara', '7022\n');
    await tap(guest, 'Tamam');
    await expect(page.getByRole('button', { name: /^ODA KREDİ/ })).toContainText(guest);
    await pressToSend('rst_selfservis_ekle', 'Tahsilat Yap');
    // The table is free again only after the bill has been charged to the room.
    await expect(page.getByRole('button', { name: 'Masa 5, Boş' })).toBeVisible();
    await me.logOut();

    await app.login('onburo');
    await tap('Otel', 'Konaklama Listesi');
    await type('Ara', 'Derincay\n');
    await choose('Folyo İşlemi');
    await pick('Ödeme Türü', 'Ekstra');
    await type('Tutar', '6400');
    await pressToSend('ote_folyoislem_ekle', 'Kaydet', 'Tamam');
    await choose('Folyo Hareketleri');
    // The folio has to show both the dinner, entered by another user, and the amount entered just
    // now.
    for (const amount of [dinner, '6 400,00'])
      await expect(page.getByText(amount, { exact: true })).toBeVisible();
    await tap('Geri');
    await choose('Check Out Yap');
    await page.getByRole('tab', { name: 'Ödemeler' }).click();
    await tap('YENİ EKLE');
    // The app proposes this amount itself. It has to cover the nights and the dinner together.
    await expect(page.getByRole('textbox', { name: 'Tutar', exact: true })).toHaveValue(all);
    // In the second company the desk may not see payment plans.
    if (!away) await pick('Ödeme Planı', '03 (NAKIT)');
    await tap('Kaydet');
    await pressToSend('ote_cout_yap', 'Check Out Yap', 'Evet');
    // The second company doesn't offer the statement.
    if (!away) await tap('Vazgeç');
    await expect(page.getByTestId('10057')).toBeHidden();
    await me.logOut();
    const once = `ote_rezervasyonkarti_ekle ote_rezervasyonkarti_guncelle rst_masa_siparis_ekle rst_selfservis_ekle
    ote_folyoislem_ekle ote_cout_yap`;
    // The list contains a line break and indentation, so it is split at any run of white space.
    // Each of the six calls may have succeeded only once.
    for (const method of once.split(/\s+/)) expect(storedCalls(method), method).toHaveLength(1);
  },
);
