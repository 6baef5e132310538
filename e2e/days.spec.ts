import { type App, expect, test } from './app.ts';
import { chooseEntry, codes, openDocuments, saveDocument, scan } from './roads.ts';

test.slow();
test.use({ permissions: ['geolocation'], geolocation: { latitude: 40.99, longitude: 29.03 } });

/** A person with the app in hand; a bad day makes trouble where it says so. */
function person({ page, server }: App, isBad: boolean) {
  const button = (name: string | RegExp) =>
    page.getByRole('button', { name, exact: true }).filter({ visible: true }).last();
  const tap = async (...names: (string | RegExp)[]) => {
    for (const name of names) {
      // What has just opened takes no touch for a moment.
      await page.waitForTimeout(320);
      await button(name).click();
    }
  };
  return {
    tap,
    write: (name: string, text: string) =>
      page.getByRole('textbox', { name, exact: true }).filter({ visible: true }).fill(text),
    async pick(name: string, choice: string) {
      await page.getByRole('combobox', { name, exact: true }).filter({ visible: true }).click();
      await page.getByRole('radio', { name: choice, exact: true }).click();
    },
    /** On a bad day the login is lost at this call: the app says so, and it is done again. */
    async book(method: string, ...names: string[]) {
      if (isBad) {
        server.set({ fault: { method, kind: 'lost' } });
        await tap(...names);
        await expect(page.getByText('lütfen tekrar deneyiniz').first()).toBeVisible();
        if (await button('Tekrar Dene').isVisible()) return tap('Tekrar Dene');
      }
      await tap(...names);
    },
    /** On a bad day the answer to this call comes late. */
    wait(method: string) {
      if (isBad) server.set({ fault: { method, kind: 'slow', ms: 1500 } });
    },
    stored: (method: string) => server.calls(method).filter(({ code }) => Number(code) === 200),
    async leave() {
      await page.getByTestId('info-panel').click();
      await tap('Çıkış');
      await expect(page.getByLabel('Üye Kodu')).toBeVisible();
    },
  };
}

/** A day from life, from the login to the logout; then the same with a bad network: it ends no differently. */
function day(name: string, walk: (app: App, me: ReturnType<typeof person>) => Promise<void>) {
  test(name, ({ app }) => walk(app, person(app, false)));
  test(`${name}, on a bad day`, ({ app }) => walk(app, person(app, true)));
}

day('a salesperson visits a customer, sells, is paid and keeps a note', async (app, me) => {
  const { page } = app;
  const { tap, write, pick, book, wait, stored } = me;
  const visit = async () => {
    await page.getByText('Cari Hesaplar').click();
    await page.getByText('Günlük Rota').click();
  };
  await app.login('satis');
  await visit();
  await tap('Güne Başla');
  await book('dag_rota_ziyaret_ekle', 'Tamam');
  await tap(/Arka kapıdan teslim/, 'Ziyarete Başla');
  await book('dag_rota_ziyaret_ekle', 'Evet');
  await tap('Teklif Ver');
  wait('tsifm_barkod_islem');
  await scan(app, codes(2));
  await expect(page.getByRole('button', { name: /^2\. .*Yaprak$/ })).toBeVisible();
  wait('tsifm_islem');
  const offer = await saveDocument(app);

  await openDocuments(app, 'Teklifler');
  await chooseEntry(app, offer, 'Onay Durumu Değiştir');
  await page.getByRole('radio', { name: 'Kabul Edildi' }).click();
  await chooseEntry(app, offer, 'Siparişe Aktar');
  const order = await saveDocument(app);
  await openDocuments(app, 'Siparişler');
  await chooseEntry(app, order, 'Faturala');
  await tap('T. Satış');
  wait('tsifm_islem');
  const invoice = await saveDocument(app);
  await page.getByTestId('info-panel').click();
  await page.getByText('Ana Menüye Dön').click();

  await visit();
  await tap(/Arka kapıdan teslim/, 'Tahsilat');
  await write('Tutar', '102,6');
  await book('scf_kasaislemleri_ekle', 'Kaydet', 'Tamam');
  await tap('Tamam');
  await pick('Tasarım', 'Karakter Tasarım');
  await tap('Önizle');
  await expect(page.getByText(/120\.001 Kavakönlü[\s\S]*Toplam +102,60 TL/)).toBeVisible();
  await tap('Geri', 'Geri', 'Görüşme Notu');
  await write('Konu', 'Defterler');
  await write('Görüşme Notu', 'Cuma günü yenileri için aranacak');
  await book('gts_notlar_ekle', 'Kaydet', 'Tamam');
  await tap('Görev Ekle');
  await write('Görev Tipi', 'SAT');
  await page.keyboard.press('Enter');
  await write('Not', 'Yeni defterler için ara');
  await pick('Planlama', 'Planlanmadı');
  await book('gts_gorev_ekle', 'Kaydet', 'Tamam');

  // What was sold and what was paid stand on the customer's account.
  await tap('Cari Hesap Hareketleri');
  for (const record of [invoice, 'Cari Hesap Tahsilat'])
    await expect(page.getByText(record).first()).toBeVisible();
  await tap('Geri', 'Ziyareti Bitir', 'Evet', 'Günü Bitir', 'Tamam', 'Tamam');
  await expect(page.getByText('Gün Bitti')).toBeVisible();
  await me.leave();
  // Day, visit, offer, money, note, task, and both ended.
  const visits = ['7', '8', '12', '3', '5', '4', '10', '11'];
  expect(stored('dag_rota_ziyaret_ekle').map(({ args }: any) => args.kart.islemturu)).toEqual(visits);
  for (const once of ['scf_kasaislemleri_ekle', 'gts_notlar_ekle', 'gts_gorev_ekle'])
    expect(stored(once), once).toHaveLength(1);
});
