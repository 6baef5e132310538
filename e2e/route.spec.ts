/*
 * Plays a salesperson's day of customer visits in the browser and checks that lost answers,
 * refusals, late answers and a closed app neither lose nor double a record. The tests reach the
 * route through `openRoute`, press buttons as a user would, and steer the demo server with
 * `server.set` and `server.hold`. A fault or hold has to be in place before the press that causes
 * the call. Most results are read from `server.calls`, whose order shows what reached the server
 * and when; the rest from what the page shows.
 */
import { type App, expect, test } from './app.ts';
import { enterBarcodes, productBarcodes, waitForDraftAfter, waitForRender } from './commonSteps.ts';

// With the permission granted and a fixed position, the browser locates the device at once and
// asks nothing.
test.use({ permissions: ['geolocation'], geolocation: { latitude: 40.99, longitude: 29.03 } });

/**
 * Some tests call this again midway: it logs in anew and stands for the user coming back to the
 * app.
 */
async function openRoute(app: App) {
  await app.login();
  await app.page.getByText('Cari Hesaplar').click();
  await app.page.getByText('Günlük Rota').click();
}

test('all records of a day of customer visits are stored once, with their notes, though the network fails', async ({
  app,
  context,
}) => {
  const { page, server } = app;
  // `last()` takes the latest match in the document. Without it, Playwright refuses to click when
  // a dialog and the screen beneath have buttons of the same name.
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  // Refused calls are listed too, so a record that was refused once and then sent again appears
  // twice.
  const sent = () =>
    server.calls('dag_rota_ziyaret_ekle').map(({ args }: any) => [args.kart.islemturu, args.kart.note]);
  const note = page.getByLabel('Ziyaret Notu');

  await openRoute(app);
  await tap('Güne Başla');
  await note.fill('Yedek lastik yok');
  server.set({ fault: { method: 'dag_rota_ziyaret_ekle', kind: 'cut' } });
  await tap('Tamam');
  // The answer was lost: the app searches the record at once.
  await expect(page.getByText('Gün Başladı')).toBeVisible();

  await page.getByRole('button', { name: /Arka kapıdan teslim/ }).click();
  await tap('Ziyarete Başla');
  await tap('Evet');
  await tap('Tahsilat');
  await page.getByLabel('Tutar').fill('250');
  server.set({ fault: { method: 'dag_rota_ziyaret_ekle', kind: 'refused', text: 'Sunucu meşgul.' } });
  await tap('Kaydet');
  await tap('Tamam');
  await tap('Vazgeç');
  await expect(page.getByRole('alert')).toContainText('Gönderilmeyen ziyaret kaydı: 1');

  await tap('Ziyareti Bitir');
  await note.fill('Stokları dolu');
  // The note is typed before the network goes, because the test also checks that it outlives the
  // failed attempt.
  await context.setOffline(true);
  await tap('Evet');
  await expect(page.getByRole('alert').last()).toContainText('Kayıt gönderilmedi');
  await tap('Hayır');
  await expect(page.getByRole('button', { name: 'Ziyareti Bitir' })).toBeVisible();
  await context.setOffline(false);
  await tap('Ziyareti Bitir');
  // The note is not filled in a second time: the app itself has to have kept it from the failed
  // attempt.
  await expect(note).toHaveValue('Stokları dolu');
  await tap('Evet');
  await expect(page.getByText(/Ziyaret bitti/)).toBeVisible();

  await tap('Günü Bitir');
  await tap('Tamam');
  await tap('Tamam');
  await expect(page.getByText('Gün Bitti')).toBeVisible();
  // '7' carries the note from the start of the day and stands here once, so the lost answer led to
  // no second record. '3' stands twice: refused, then sent again ahead of '10'. '10' stands once,
  // since the attempt made offline never reached the server.
  expect(sent()).toEqual([
    ['7', 'Yedek lastik yok'],
    ['8', ''],
    ['3', ''],
    ['3', ''],
    ['10', 'Stokları dolu'],
    ['11', ''],
  ]);
});

test('with slow answers no day or visit is started twice, and a refused record doesn’t block the next ones', async ({
  app,
}) => {
  const { page, server } = app;
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  const customer = page.getByRole('button', { name: /Arka kapıdan teslim/ });
  const kinds = () => server.calls('dag_rota_ziyaret_ekle').map(({ args }: any) => args.kart.islemturu);

  await openRoute(app);
  await tap('Güne Başla');
  // Opening the route reads dag_rota_listele itself, so the hold may only follow once the route is
  // there. It is never released, so what the route shows from then on can't come from a new
  // reading.
  await expect(page.getByLabel('Araç KM')).toBeVisible();
  // The route's new state isn't answered during this test.
  server.hold('dag_rota_listele');
  await tap('Tamam');
  await expect(page.getByText('Gün Başladı')).toBeVisible();
  await customer.click();
  await tap('Ziyarete Başla');
  // `hold` returns the function that lets the answer go. It is called only after the user has left
  // the customer, and the route must still show the visit as begun.
  const begin = server.hold('dag_rota_ziyaret_ekle');
  await tap('Evet');
  // Leave the customer before the answer has arrived.
  await tap('Geri');
  begin();
  await expect(customer).toContainText('Ziyarettesiniz');
  await customer.click();
  await expect(page.getByRole('button', { name: 'Ziyareti Bitir' })).toBeVisible();

  await tap('Tahsilat');
  await page.getByLabel('Tutar').fill('250');
  // The three refusals are used up by 'Kaydet', the first 'Tekrar Gönder' and the attempt made
  // when the visit ends. '10' is then the fourth call and passes, and the last 'Tekrar Gönder'
  // delivers the payment: 3, 3, 3, 10, 3.
  server.set({
    fault: { method: 'dag_rota_ziyaret_ekle', kind: 'refused', text: 'Dönem kapalı.', times: 3 },
  });
  await tap('Kaydet');
  await tap('Tamam');
  await tap('Vazgeç');
  await tap('Tekrar Gönder');
  await expect(page.getByRole('dialog')).toContainText('Dönem kapalı.');
  await tap('Tamam');
  await tap('Ziyareti Bitir');
  await tap('Evet');
  await expect(page.getByText(/Ziyaret bitti/)).toBeVisible();
  await tap('Tekrar Gönder');
  await expect.poll(kinds).toEqual(['7', '8', '3', '3', '3', '10', '3']);
  await expect(page.getByText('Gönderilmeyen ziyaret kaydı')).toBeHidden();
});

test('a day of visits left open overnight isn’t ended as part of the new day', async ({ app }) => {
  const { page, server } = app;
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  server.set({ clock: '2026-03-02 17:00' });
  await openRoute(app);
  await tap('Güne Başla');
  await tap('Tamam');
  await expect(page.getByText('Gün Başladı')).toBeVisible();
  // The app reads the route again after starting the day.
  await expect.poll(() => server.calls('dag_rota_listele').length).toBe(2);

  // The clock moves only after the second reading of the route. Moved earlier, that reading could
  // already tell the app of the new day.
  server.set({ clock: '2026-03-03 08:30' });
  await tap('Günü Bitir');
  await tap('Tamam');
  await tap('Tamam');
  await expect(page.getByRole('alert')).toContainText('Yeni bir gün başladı');
  await tap('Vazgeç');
  await expect(page.getByRole('button', { name: 'Güne Başla' })).toBeEnabled();
  // The one call is the start of the first day: no end was sent.
  expect(server.calls('dag_rota_ziyaret_ekle')).toHaveLength(1);
});

test('a payment taken during a visit is recorded, also if the app was closed while it was locating the device', async ({
  app,
}) => {
  const { page, server } = app;
  await openRoute(app);
  await app.press('Güne Başla');
  // With a digit too many, later readings would all be too low: the app asks.
  const km = page.getByLabel('Araç KM');
  const last = await km.inputValue();
  // Appending a zero makes the reading ten times as high, such as 12000 for 1200.
  await km.fill(`${last}0`);
  await app.press('Tamam');
  await expect(page.getByText('Kilometre doğru mu?')).toBeVisible();
  await app.press('Hayır');
  await km.fill(last);
  await app.press('Tamam', /Arka kapıdan teslim/, 'Ziyarete Başla', 'Evet', 'Tahsilat');
  await page.getByLabel('Tutar').fill('250');
  // This replacement never calls back, so the payment's record stays stuck at locating. It comes
  // after the visit has begun, to leave the earlier steps undisturbed.
  await page.evaluate(() => {
    navigator.geolocation.getCurrentPosition = () => {};
  });
  await app.press('Kaydet', 'Tamam', 'Vazgeç');
  await expect(page.getByRole('button', { name: 'Ziyareti Bitir' })).toBeVisible();

  await openRoute(app);
  await app.press('Tekrar Gönder');
  const kinds = () => server.calls('dag_rota_ziyaret_ekle').map(({ args }: any) => args.kart.islemturu);
  await expect.poll(kinds).toEqual(['7', '8', '3']);
});

test('a payment that was stored while the app was closed is added to its visit once it is found', async ({
  app,
}) => {
  const { page, server } = app;
  await openRoute(app);
  await app.press('Güne Başla', 'Tamam', /Arka kapıdan teslim/, 'Ziyarete Başla', 'Evet', 'Tahsilat');
  await page.getByLabel('Tutar').fill('250');
  const stored = () => server.calls('scf_kasaislemleri_ekle').length;
  const release = server.hold('scf_kasaislemleri_ekle', 1);
  await app.press('Kaydet', 'Tamam');
  // Closing the tab before the server has taken the call could drop the payment altogether, and
  // there would be nothing to find later.
  await expect.poll(server.faults, 'the server is at it').toEqual([]);
  await app.closeTab();
  release();
  await expect.poll(stored).toBe(1);

  await openRoute(app);
  await app.press(/Arka kapıdan teslim/, 'Tahsilat');
  await expect(page.getByRole('dialog')).toContainText('ama kayıt yapılmış');
  await app.press('Tamam');
  const visits = () => server.calls('dag_rota_ziyaret_ekle').map(({ args }: any) => args.kart);
  await expect.poll(() => visits().map(kart => kart.islemturu)).toEqual(['7', '8', '3']);
  // Index 2 is the '3', as the poll above has made sure. A missing key would give NaN and fail
  // here too.
  expect(Number(visits()[2]._key_islem)).toBeGreaterThan(0);
  // A new, empty slip is open, and nothing was printed.
  await expect(page.getByLabel('Tutar')).toHaveValue('');
  expect(server.calls('rpr_raporsonuc_getir')).toEqual([]);
});

test('an order that was open when the app was closed is named before the end of its visit and of the day', async ({
  app,
}) => {
  // A locator is evaluated anew at each use, so this one serves for all the dialogs below.
  const unsaved = app.page.getByRole('dialog').getByText(/Yarım kalan sipariş/);
  await openRoute(app);
  await app.press('Güne Başla', 'Tamam', /Arka kapıdan teslim/, 'Ziyarete Başla', 'Evet', 'Sipariş Al');
  // The tab may only be closed once the draft is stored, or there would be no order left to name.
  await waitForDraftAfter(app, () => enterBarcodes(app, productBarcodes(1)));
  await app.closeTab();

  await openRoute(app);
  await app.press(/Kavakönlü Gıda/, 'Ziyarete Başla', 'Evet', 'Ziyareti Bitir');
  // Wait for the dialog first: `toBeHidden` would also pass while nothing has opened yet.
  await expect(app.page.getByLabel('Ziyaret Notu')).toBeVisible();
  await expect(unsaved, 'it is another customer’s').toBeHidden();
  await app.press('Evet', /Arka kapıdan teslim/, 'Ziyareti Bitir');
  await expect(unsaved).toContainText(/Söğütpınarı Hırdavat.*\n1 kalem/);
  await app.press('Evet', 'Günü Bitir', 'Tamam');
  await expect(unsaved).toContainText(/Söğütpınarı Hırdavat/);
});

test('a visit outside the route belongs to the customer chosen last, whichever answer arrives first', async ({
  app,
}) => {
  const { page, server } = app;
  await openRoute(app);
  await app.press('Güne Başla', 'Tamam');
  await expect(page.getByText('Gün Başladı')).toBeVisible();
  await page.getByTestId('action-button').click();
  await page.getByText('Rota Dışı Ziyaret Ekle').click();
  const customer = page.getByRole('textbox', { name: 'Ziyaret edilecek cari' });
  // Holds the answer for the first customer, 120.003, so that the one for 120.008 overtakes it.
  const release = server.hold('scf_carikart_getir', 1);
  for (const [code, name] of [
    ['120.003', 'Dağserpen Turizm'],
    ['120.008', 'Gökserpin İnşaat'],
  ] as const) {
    await customer.fill(code);
    await customer.press('Enter');
    await expect(page.getByText(name).last()).toBeVisible();
  }
  await app.press('Ziyarete Başla', 'Evet');
  await expect(page.getByTestId('info-panel')).toContainText(/Gökserpin İnşaat.*: ziyaret başladı/);
  await app.press('Geri');
  // Listening starts before the release, as the request could otherwise finish unnoticed and the
  // wait would time out.
  const late = page.waitForEvent('requestfinished', one => !!one.postData()?.includes('scf_carikart_getir'));
  release();
  await late;
  // Gives the app time to show the late answer. Without this, the check below could pass before a
  // wrong address appears.
  await waitForRender(app);
  await expect(page.getByRole('button', { name: /Fatura Adresi/ })).toContainText('Ihlamur Mah.');
});

test('a return for one customer doesn’t change the type of the next customer’s invoice', async ({ app }) => {
  const { page } = app;
  // The button's name contains the chosen type, so finding the button also proves the choice. That
  // is why `choose` needs the type selected before.
  const kind = (name: string) =>
    page.getByRole('button', { name: `Fatura Türü Seçimi: ${name}`, exact: true });
  const choose = async (before: string, name: string) => {
    await kind(before).click();
    await page.getByRole('radio', { name, exact: true }).click();
    await expect(kind(name)).toBeVisible();
  };
  await openRoute(app);
  await app.press('Güne Başla', 'Tamam', /Arka kapıdan teslim/);
  // Moving away from the initial type first shows that, after the return, the app goes back to the
  // last choice before it and not to the initial one.
  await choose('Perakende Satış', 'Toptan Satış');
  await choose('Toptan Satış', 'Toptan Satış İade');
  await app.press('Fatura');
  await expect(page.getByRole('heading', { name: 'Fatura - Toptan Satış İade' })).toBeVisible();
  // The app offers the products that this customer has bought: decline.
  await app.press('Vazgeç', 'Geri');
  await expect(kind('Toptan Satış')).toBeVisible();
  await choose('Toptan Satış', 'Verilen Fiyat Farkı');
  await openRoute(app);
  await app.press(/Arka kapıdan teslim/);
  // 'Verilen Fiyat Farkı' was chosen last but isn't kept either: reopening the customer brings
  // back 'Toptan Satış'.
  await expect(kind('Toptan Satış')).toBeVisible();
});
