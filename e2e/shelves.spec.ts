/*
 * Plays warehouse work with shelf slips and labels, mostly by scanning, and checks both the page
 * and the calls that the server recorded. `barcode(n)` gives the code of a product, and a movement
 * is recorded by the button or by scanning the shelf a second time. Slow, held or failing answers
 * create the moments in which a scan or a document could be lost or doubled. The faults have to be
 * set before the step that they are to hit, and the tests wait for the input or a shelf to be
 * ready before they go on.
 */
import { barcode } from '../demo-server/inventedNames.ts';
import { type App, expect, test } from './app.ts';
import { waitForRender } from './commonSteps.ts';

test('products taken from a shelf are invoiced once though the answer was lost', async ({ app }) => {
  const { page, server } = app;
  await app.login('depo');
  await app.openScreen('Scf2210');
  // The button is held down for 900 ms, which makes this a long press instead of a click.
  await page.getByTestId('IR000001').click({ delay: 900 });
  await page.getByTestId('Raf Yeri Fişi Oluştur').click();
  await page.getByTestId('baslat').click();

  await page.getByTestId('barkod-input').waitFor();
  await app.scan(barcode(21));
  await expect(page.getByText('Çay 5 kg')).toBeVisible();
  // The shelf's code is scanned like a product's.
  await app.scan('B-02-01');
  // Waits until the shelf is recognised. Pressed earlier, the button would act while the shelf is
  // still being looked up.
  await expect(page.getByTestId('rafyeri')).toHaveValue('B-02-01');
  await page.getByTestId('isleme-ekle').click();
  await expect(page.getByRole('button', { name: '5 Adet' })).toBeVisible();

  const close = page.getByRole('button', { name: 'Fişi Kapat' });
  server.set({ fault: { method: 'scf_irsaliye_faturalandir', kind: 'cut' } });
  await close.click();
  await page.getByTestId('Kaydet').click();
  // The app finds the invoice by the slip. A user who sees no prices isn't asked whether to print it.
  await expect(page.getByTestId('IR000001')).toBeVisible();
  // The app is back at the list, so the closing is over. One call means that the invoice with the
  // lost answer wasn't requested again.
  expect(server.calls('scf_irsaliye_faturalandir')).toHaveLength(1);
});

test('products put on shelves at five scans a second are each recorded once, in order, on the right shelf', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('depo');
  await app.openScreen('Scf7100');
  await page.getByTestId('action-button').click();
  await page.getByTestId('Raf Giriş Fişi').click();
  await page.getByRole('combobox', { name: 'Belge Türü' }).click();
  await page.getByText('Belgesiz', { exact: true }).click();
  await page.getByTestId('baslat').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();

  // Each answer takes 300 ms but a scan comes every 200 ms, so scans pile up and the app has to
  // keep them in order.
  server.set({ fault: { method: 'scf_*', kind: 'slow', ms: 300, times: 0 } });
  const shelves = ['A-01-01', 'B-02-03'];
  // Product 1 goes to `shelves[1]`, B-02-03, product 2 to `shelves[0]`, A-01-01, and so on in
  // turn. The first scan of a shelf chooses it and the second records the movement, so nine
  // products take 27 scans.
  for (let n = 1; n <= 9; n++)
    for (const code of [barcode(n), shelves[n % 2], shelves[n % 2]]) {
      await app.scan(code!);
      // Five scans a second.
      await page.waitForTimeout(200);
    }
  // Lists the recorded movements in the order in which the server received them.
  const booked = () => server.calls('scf_rafyeri_fisi_guncelle').map(call => call.args.kart as any);
  await expect.poll(() => booked().length, { timeout: 30_000 }).toBe(9);
  expect(booked().map(kart => kart.serilot)).toEqual(Array.from({ length: 9 }, (_, n) => barcode(n + 1)));
  // A set keeps the order in which values were first added. Product 1 went to the second shelf, so
  // that shelf's key comes first here.
  const [second, first] = new Set(booked().map(kart => kart._key_scf_rafyeri));
  // Here `n` starts at 0: index 0 is product 1 on the second shelf, index 1 is product 2 on the
  // first. A product booked on its neighbour's shelf would break the pattern.
  expect(booked().map(kart => kart._key_scf_rafyeri)).toEqual(
    Array.from({ length: 9 }, (_, n) => (n % 2 ? first : second)),
  );
  await expect(page.getByText(/Gönderiliyor|Sırada/)).toBeHidden();
});

/**
 * Opens a new slip of the given kind. Without `source` the proposed kind of document stays as it
 * is.
 */
const add = async ({ page }: App, kind: string, source?: string) => {
  await page.getByTestId('action-button').click();
  await page.getByTestId(kind).click();
  if (!source) return;
  await page.getByRole('combobox', { name: 'Belge Türü' }).click();
  await page.getByText(source, { exact: true }).click();
};

test('products for two customers are listed in the order of the shelves, and make two invoices, which are printed', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Scf7100');
  await add(app, 'Raf Çıkış Fişi');
  await expect(page.getByTestId('belge-input')).toBeFocused();
  await app.scan('IR000013', 'IR000001');
  await expect(page.getByText('IR000001')).toBeVisible();
  await page.getByTestId('baslat').click();
  // The names of products still to be taken start with their shelf, so this pattern leaves out the
  // other buttons. The locator is evaluated anew at each use.
  const open = page.getByRole('button', { name: /^[A-C]-\d/ });
  // A list of patterns checks the number and the order of the entries too: tea first, then the
  // pencil, although the delivery notes were scanned the other way round.
  await expect(open).toHaveText([/Çay 5 kg.*5 Adet/, /Kurşun Kalem 4H.*5 Adet/]);
  // A shelf's code such as B-02-01 has seven characters. The codes are read before the first scan,
  // because entries leave the list as products are taken.
  const shelves = (await open.allInnerTexts()).map(text => text.slice(0, 7));
  // Both products are in the order of the list, so the index pairs each with its own shelf: tea
  // with the first, the pencil with the second.
  for (const [at, code] of [barcode(21), barcode(6)].entries())
    await app.scan(code, shelves[at]!, shelves[at]!);
  await expect(page.getByText('Toplanacak kalem kalmadı.')).toBeVisible();
  await app.press('Fişi Kapat');
  await page.getByTestId('Kaydet').click();
  const question = page.getByRole('dialog');
  await expect(question).toContainText('Kavakönlü Gıda Pazarlama');
  await expect(question).toContainText('Dağserpen Otomotiv');
  // Printing fails, and the app asks again.
  server.set({ fault: { method: 'rpr_raporsonuc_getir', kind: 'failed', times: 2 } });
  await page.getByText('Evet', { exact: true }).click();
  // One attempt for each of the two invoices. Both fail and use up the fault, so the next round
  // can succeed.
  await expect.poll(() => server.calls('rpr_raporsonuc_getir')).toHaveLength(2);
  await page.getByText('Evet', { exact: true }).click();
  // The first two calls are the failed ones and are skipped.
  const printed = () =>
    server
      .calls('rpr_raporsonuc_getir')
      .slice(2)
      .map(call => String((call.args.param as any)._key));
  // Counts different documents: the same invoice printed twice would give a size of 1.
  await expect.poll(() => new Set(printed()).size).toBe(2);
});

test('a scanned product is shown at the top, also if the list was scrolled on a small screen', async ({
  app,
}) => {
  const { page } = app;
  await page.setViewportSize({ width: 360, height: 640 });
  await app.login();
  await app.openScreen('Scf7100');
  await add(app, 'Raf Çıkış Fişi');
  await expect(page.getByTestId('belge-input')).toBeFocused();
  await app.scan('IR000013', 'IR000001', 'IR000002');
  await expect(page.getByText('IR000002')).toBeVisible();
  await page.getByTestId('baslat').click();
  // Moves the list down, so that the scanned product's place at the top is out of view before the
  // scan.
  await page.getByRole('button', { name: /^B-02-02/ }).scrollIntoViewIfNeeded();
  await app.scan(barcode(21));
  // A ratio of 1 asks for the whole button to be in view, not just its edge.
  await expect(page.getByRole('button', { name: 'Çay 5 kg: Kaldır' })).toBeInViewport({ ratio: 1 });
});

test('products scanned while a shelf slip is starting are recorded, and a slip that a colleague has closed makes no second invoice', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('depo');
  await app.openScreen('Scf7100');
  await add(app, 'Raf Çıkış Fişi');
  await expect(page.getByTestId('belge-input')).toBeFocused();
  await app.scan('IR000001');
  await expect(page.getByText('IR000001')).toBeVisible();
  // The slip's creation is held, so the scans below come while the server hasn't confirmed the
  // slip yet.
  const release = server.hold('scf_rafyeri_fisi_ekle', 1);
  await page.getByTestId('baslat').click();
  // The list of faults is empty once the call has arrived and taken up the hold.
  await expect.poll(server.faults, 'the server is at it').toEqual([]);
  // Leaving now, the user is told that the slip is being started.
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toContainText('Fiş şu anda başlatılıyor.');
  await app.press('Fişe Dön');
  // The product and its shelf are scanned before the slip exists for the app. They have to be kept
  // and recorded once the answer is there.
  await app.scan(barcode(21), `B-02-01`, `B-02-01`);
  release();
  await expect(page.getByText('Toplanacak kalem kalmadı.')).toBeVisible();
  expect(server.calls('scf_rafyeri_fisi_guncelle')).toHaveLength(1);
  // As a colleague would, on another device.
  await app.openScreen('Scf7100');
  // The list was opened a second time in the same app, so the last match is the one on top.
  await page.getByTestId('RF000003').last().click();
  await app.press('Fişi Kapat');
  await page.getByTestId('Kaydet').click();
  await expect(page.getByTestId('RF000003').last()).toContainText('Tamamlandı');
  // Goes back to the slip that was opened first and still looks unfinished there. Closing it has
  // to notice the state on the server.
  await page.keyboard.press('Escape');

  await app.press('Fişi Kapat');
  await expect(page.getByRole('dialog')).toContainText('Fiş tamamlanmış.');
  // The one invoice comes from the closing on the other screen.
  expect(server.calls('scf_irsaliye_faturalandir')).toHaveLength(1);
});

test('closing a shelf slip lists the ordered products that weren’t taken, and asks', async ({ app }) => {
  const { page, server } = app;
  await app.login('depo');
  await app.openScreen('Scf7100');
  await add(app, 'Raf Çıkış Fişi', 'Sipariş');
  await page.getByTestId('belge-input').click();
  await app.scan('SP000022');
  await expect(page.getByText('SP000022')).toBeVisible();
  await page.getByTestId('baslat').click();
  // The order's quantity is shown in its own unit.
  await app.press('Belge Kalemleri');
  await expect(page.getByText('2,00 Adet')).toBeVisible();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: /Ampul 12 W/ }).click();
  // The button shows that the product was taken up. The shelf's code must not be scanned before
  // that.
  await page.getByTestId('isleme-ekle').waitFor();
  await app.scan('B-01-02', 'B-01-02');
  await expect(page.getByText('Toplanacak kalem: 3')).toBeVisible();
  await app.press('Fişi Kapat');
  // `[\s\S]*` also matches line breaks, which a dot wouldn't. The grey paint has to be listed
  // before the batteries.
  await expect(page.getByRole('dialog')).toContainText(/Boya Gri 2,5 lt · 6 Adet[\s\S]*Pil AAA · 2 Adet/);
  await page.getByText('Fişe Dön', { exact: true }).click();
  // Going back to the slip must not have created any document.
  expect(server.calls('scf_siparis_donustur')).toEqual([]);

  // The invoice is created, but closing the slip fails. More products can be taken for it.
  server.set({ fault: { field: 'fisikapat', kind: 'refused' } });
  await app.press('Fişi Kapat', 'Eksik Kapat', 'Fatura', 'Kaydet');
  await expect(page.getByText(/Belgeler oluşturuldu, ama fiş kapatılamadı/)).toBeVisible();
  await page.getByRole('button', { name: /Pil AAA/ }).click();
  await page.getByTestId('isleme-ekle').waitFor();
  await app.scan('B-02-02', 'B-02-02');
  // Three products were left after the lamp, and the batteries make it two.
  await expect(page.getByText('Toplanacak kalem: 2')).toBeVisible();
  await app.press('Fişi Kapat');
  await expect(page.getByRole('dialog')).toContainText('Pil AAA: 2');
  await app.press('Belgesini Oluştur', 'Kaydet');
  // The created documents are named afterwards.
  await expect(page.getByText(/numaralı fiş kapatıldı|Oluşturulan belgeler/)).toBeVisible();
  const sent = server.calls('scf_siparis_donustur').map(call => (call.args.kart as any).sipKalDetay);
  // The amounts are stored under one key for each order line, so the keys tell which lines an
  // invoice contains.
  const [first, then] = sent.map(amounts => Object.keys(amounts));
  // Each invoice has one line and the two lines differ. If the lamp were invoiced again with the
  // batteries, the second length would be 2.
  expect([first!.length, then!.length, first![0] === then![0]]).toEqual([1, 1, false]);
});

test('boxes are recorded as boxes, a scanned product lists its shelves, and a scanned shelf its products', async ({
  app,
}) => {
  const { page } = app;
  await app.login('depo');
  await app.openScreen('Scf7100');
  await add(app, 'Raf Giriş Fişi', 'Belgesiz');
  await page.getByTestId('baslat').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  // Two boxes of product 4 are scanned with the number in front. S-01-01 comes first as a shelf
  // that doesn't fit, and the right shelf scanned after it has to clear the message and take the
  // boxes.
  await app.scan(`2 ${barcode(4, 21)}`, `S-01-01`, `B-02-03`, `B-02-03`);
  await expect(page.getByText('Raf yeri fişin deposunda değil.')).toBeHidden();
  await expect(page.getByRole('button', { name: '2 Koli' })).toBeVisible();
  // The quantity is corrected.
  await page.getByRole('button', { name: '2 Koli' }).click();
  // The typed 1 replaces the 2 instead of being appended to it.
  await app.press('1', 'Tamam');
  await expect(page.getByRole('button', { name: '1 Koli' })).toBeVisible();
  // Scanning works on the tab of recorded movements, too.
  await page.getByRole('tab', { name: 'İŞLEMLER' }).click();
  await expect(page.getByTestId('KRT-004')).toBeVisible();
  await app.scan(barcode(21));
  await expect(page.getByText('Çay 5 kg')).toBeVisible();

  await app.openScreen('Scf7000');
  const search = page.getByTestId('list-page-search').filter({ visible: true });
  await search.click();
  await app.scan(barcode(4));
  await expect(page.getByText('12 Adet · Kurşun Kalem HB')).toBeVisible();
  await expect(search).toBeFocused();
  await app.scan('B-02-03');
  await expect(page.getByRole('heading', { name: 'Stoklar' })).toBeVisible();
  await expect(page.getByText('12,00 Adet')).toBeVisible();
  // After going back the search has to be focused again, since the next scan is to be read there.
  await page.keyboard.press('Escape');
  await expect(search).toBeFocused();
  // The first product's answer arrives after the second product was scanned.
  const release = app.server.hold('scf_barkod_okut', 1);
  await app.scan(barcode(4));
  await expect(search).toBeFocused();
  await app.scan(barcode(21));
  await expect(page.getByText('40 Adet · Çay 5 kg')).toBeVisible();
  // The wait is set up before the release, because an answer that came in between would be missed.
  // A request without a body has null as its data, which counts as no match.
  const late = page.waitForResponse(one => !!one.request().postData()?.includes('rafyeri_stok_miktar'));
  release();
  await (await late).finished();
  // The text below was on screen already, so checking at once would prove nothing. A late answer
  // needs time to be drawn before it can be seen to replace the tea.
  await waitForRender(app);
  await expect(page.getByText('40 Adet · Çay 5 kg')).toBeVisible();
});

test('the shelf can be scanned while the product’s quantity still stands on the large keys', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('depo');
  await app.openScreen('Scf7100');
  await add(app, 'Raf Giriş Fişi', 'Belgesiz');
  await page.getByTestId('baslat').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  await app.scan(barcode(4));
  await page.getByTestId('miktar').click();
  // The number isn't confirmed. The scan of the shelf has to end the entry without mixing its
  // characters with the 12.
  await app.press('1', '2');
  await app.scan('A-01-01');
  await expect(page.getByTestId('rafyeri')).toHaveValue('A-01-01');
  await app.scan('A-01-01');
  const booked = () => server.calls('scf_rafyeri_fisi_guncelle').map(call => (call.args.kart as any).miktar);
  // The quantity is sent as a string, and one entry shows that the two scans of the shelf recorded
  // one movement.
  await expect.poll(booked).toEqual(['12']);
});

test('no product is put on a shelf while another shelf’s code is being looked up', async ({ app }) => {
  const { page, server } = app;
  await app.login('depo');
  await app.openScreen('Scf7100');
  await add(app, 'Raf Giriş Fişi', 'Belgesiz');
  await page.getByTestId('baslat').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  await app.scan(barcode(4), `A-01-01`);
  const shelf = page.getByTestId('rafyeri');
  await expect(shelf).toHaveValue('A-01-01');
  // The lookup of the new shelf can't finish, while A-01-01 is still the last shelf that was
  // recognised.
  const release = server.hold('scf_rafyeri_listele');
  await shelf.fill('B-02-03');
  // Pressed during the lookup, the button must record neither on the old shelf nor on the new one.
  // The alert says so.
  await page.getByTestId('isleme-ekle').click();
  await expect(page.getByRole('alert')).toBeVisible();
  release();
  // The button names the quantity and the shelf that the next press will use, which shows that the
  // lookup is done.
  await expect(page.getByTestId('isleme-ekle')).toContainText('1 → B-02-03');
  await expect(page.getByRole('alert')).toBeHidden();
  expect(server.calls('scf_rafyeri_fisi_guncelle')).toEqual([]);
  // The first press was dropped and not kept for later, so the user presses again.
  await page.getByTestId('isleme-ekle').click();
  await expect(page.getByRole('button', { name: '1 Adet' })).toBeVisible();
  await expect(page.getByText('B-02-03', { exact: true })).toBeVisible();

  // The same for a shelf that was scanned just before the button is pressed.
  await app.scan(barcode(5));
  const button = page.getByTestId('isleme-ekle');
  // The new product is offered with the shelf used last. The scan below has to replace that shelf
  // before anything is recorded.
  await expect(button).toContainText('1 → B-02-03');
  const answer = server.hold('scf_rafyeri_fisi_islem');
  await app.scan('A-01-02');
  await button.click();
  await expect(button).toContainText('Ekleniyor');
  answer();
  await expect(page.getByText('A-01-02', { exact: true })).toBeVisible();
  // The plain label, without a quantity and shelf, shows that no product is waiting any more.
  await expect(button).toHaveText('İşleme Ekle');
  // One movement from each half of the test.
  expect(server.calls('scf_rafyeri_fisi_guncelle')).toHaveLength(2);
});

test('two workers who were proposed the same slip number can both start', async ({ app }) => {
  const { page, server } = app;
  await app.login('depo');
  // Opens the screen of a new slip twice, one above the other. Both have fetched their number
  // before either slip is started, so both are proposed the same one.
  for (let worker = 0; worker < 2; worker++) {
    await app.openScreen('Scf7101', { mod: 'New', data: { surec: '1', turu: '3' } });
    await expect(page.getByTestId('baslat').last()).toBeVisible();
    await expect.poll(() => server.calls('sis_numara_getir').length).toBe(worker + 1);
  }
  await page.getByTestId('baslat').last().click();
  await expect(page.getByText('RF000003', { exact: true })).toBeVisible();
  await page.keyboard.press('Escape');
  // The upper screen is gone, so a single start button is left. Its number was taken in the
  // meantime, and it has to get the next one.
  await page.getByTestId('baslat').click();
  await expect(page.getByText('RF000004', { exact: true })).toBeVisible();
});

test('labels are printed with the design chosen last, and for the account typed last', async ({ app }) => {
  const { page, server } = app;
  await app.login('depo');
  await app.openScreen('Etk1202');
  for (const design of ['Termal 50x30', 'Raf Etiketi 3x8']) {
    await page.getByRole('button', { name: 'Etiket Tasarımı: Ara' }).click();
    await page.getByTestId(design).click();
    await expect(page.getByTestId('tasarim')).toHaveValue(design);
  }
  // Two designs were chosen, but one call is enough to store the preference, and it has to carry
  // the later design.
  await expect.poll(() => server.calls('sis_kullanici_tercihi_guncelle').length).toBe(1);
  await page.keyboard.press('Escape');
  await expect(page.getByTestId('tasarim')).toBeHidden();
  await app.openScreen('Etk1202');
  await expect(page.getByTestId('tasarim')).toHaveValue('Raf Etiketi 3x8');
  // The same product is scanned twice and gives two labels.
  for (let n = 0; n < 2; n++) await app.scan(barcode(4));
  await expect(page.getByText('Basılacak Etiket Sayısı: 2')).toBeVisible();
  // Leaving asks before the labels are lost.
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toContainText('2 etiket basılmadı');
  await app.press('Vazgeç');
  // An account typed right before printing counts, also if it is found late.
  await app.press('Diğer');
  const account = page.getByRole('textbox', { name: 'Cari Kodu' });
  // The code has the letter O in place of a zero, so no account matches and the list of accounts
  // opens.
  await account.fill('120.0O3');
  await account.press('Enter');
  await expect(page.getByRole('heading', { name: 'Cari Kart Listesi' })).toBeVisible();
  await page.keyboard.press('Escape');
  // The panel is closed over an unknown code. Printing opens it again and shows the code.
  await app.press('Diğer');
  await expect(account).toBeHidden();
  await page.getByTestId('Kaydet').click();
  await expect(account).toHaveValue('120.0O3');
  await account.fill('120.003');
  await account.press('Enter');
  await expect(page.getByText('Dağserpen Turizm')).toBeVisible();
  // The lookup of the next code is held, so printing is pressed while the account is still
  // unknown.
  const release = server.hold('scf_carikart_listele');
  await account.fill('120.008');
  await page.getByTestId('Kaydet').click();
  release();
  // One answered request with the new account is expected. An entry with 120.003 would mean that
  // printing hadn't waited for the lookup.
  await expect
    .poll(() =>
      server
        .calls('etk_etiket_hazirla')
        .map(({ code, args }: any) => [code, args.params.malzemeler[0].carikartkodu]),
    )
    .toEqual([[200, '120.008']]);
});
