import { type App, expect, test } from './app.ts';
import { selectOption, swipeRow } from './commonSteps.ts';

const lastCall = ({ server }: App, method: string): any => server.calls(method).at(-1)!.args;

/** Through the row's own report button, which a swipe uncovers. */
async function openReport(app: App, list: string, row: string, report: string) {
  await app.openScreen(list, { screenName: list });
  await chooseReport(app, row, report);
}

async function chooseReport(app: App, row: string, report: string) {
  const { page } = app;
  await swipeRow(app, row, 'left');
  await page.getByRole('button', { name: 'Raporlar' }).first().click();
  await page.getByRole('button', { name: report, exact: true }).last().click();
  await expect(page.getByRole('button', { name: 'Önizle' })).toBeVisible();
}

test('a statement is run as it was last week, read, and printed on the printer at the belt', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await openReport(app, 'Scf1100', '120.003', 'Cari Hesap Ekstresi');
  await selectOption(app, 'Hareketler', 'Hayır');
  await selectOption(app, 'Tasarım', 'Karakter Tasarım');
  await page.getByRole('button', { name: 'Şubeler' }).click();
  await page.getByRole('checkbox', { name: 'Merkez' }).click();
  await app.press('Parametreleri Kaydet');
  await page.getByRole('textbox', { name: 'Parametre Adı' }).fill('Haftalık');
  await app.press('Kaydet');
  await expect(page.getByText('Parametreler kaydedildi.')).toBeVisible();
  const first = lastCall(app, 'rpr_rapor_parametresi_kaydet_yukle').params.tercih.Haftalık;
  expect(first.parameters.subeler).toHaveLength(1);

  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await openReport(app, 'Scf1100', '120.001', 'Cari Hesap Ekstresi');
  await page.getByRole('button', { name: 'Kayıtlı P. ...' }).click();
  await page.getByRole('radio', { name: 'Haftalık' }).click();
  await app.press('Önizle');
  // The set was saved with another customer.
  await expect(page.getByText(/120\.001 Kavakönlü/)).toBeVisible();
  const { param, format_type } = lastCall(app, 'rpr_raporsonuc_getir');
  expect(format_type).toBe('nuv');
  expect(param).toMatchObject({ subeler: first.parameters.subeler, hareketler: 'False', yazdir: true });

  await app.press('Yazdır');
  await page.getByRole('radio', { name: 'Bluetooth Printer' }).click();
  await app.press('Cihaz Bul');
  await selectOption(app, 'Ön Bellek Boyutu, (Byte)', '512');
  await app.press('Yazdır');
  await expect(page.getByLabel('Tarayıcı Yazıcısı', { exact: true })).toContainText('Kavakönlü Gıda');
  // The printout opens again with each packet that is still to come.
  await expect(page.getByText(/^Yazdırılıyor/)).toBeHidden();
  // The viewer has done its work.
  await app.press('Tarayıcı Yazıcısı: Kapat');
  await app.press('Geri');
  await expect(page.getByRole('button', { name: 'Önizle' })).toBeVisible();

  // The button of the question says what it does, too.
  await app.press('Sil', 'Sil');
  await expect(page.getByRole('button', { name: 'Kayıtlı P. ...' })).toBeVisible();
  expect(lastCall(app, 'rpr_rapor_parametresi_kaydet_yukle').params.tercih).toEqual({});
});

test('a statement goes to the customer as a PDF; a refused mail keeps what was written, and one that may have arrived goes out again only when asked', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await openReport(app, 'Scf1100', '120.003', 'Cari Hesap Ekstresi');
  app.server.set({ fault: { method: 'sis_eposta_kayitliepostaadresleri', kind: 'silent' } });
  await app.press('E-Posta');
  const tellTemplate = app.server.hold('msj_mailsablonu_getir');
  await app.press('Tekrar Dene');
  // Nobody writes a message that the template then hides.
  await expect(page.getByText('Şablon Yükleniyor')).toBeVisible();
  await expect(page.getByRole('textbox', { name: 'Mesaj' })).toHaveCount(0);
  tellTemplate();
  const to = page.getByRole('textbox', { name: 'Kime' });
  await expect(to).toHaveValue(/@/);
  const customer = await to.inputValue();
  await expect(page.getByRole('textbox', { name: 'Başlık' })).toHaveValue('Cari Hesap Ekstresi 120.003');
  await page.getByRole('button', { name: 'Rehber' }).first().click();
  await page.getByText('Iraz Gülbükmez').click();
  await app.press('Tamam (1)');
  await expect(to).toHaveValue(`${customer}, rehber2@yelduran.example`);
  await to.fill('reddet@cari.example');
  await selectOption(app, 'Şablon', '-');
  await page.getByRole('textbox', { name: 'Mesaj' }).fill('Borç < 100 ₺');
  await app.press('Gönder');
  await expect(page.getByRole('dialog')).toContainText(/reddet@cari\.example.*reddedildi/s);
  await app.press('Tamam');
  await expect(page.getByRole('textbox', { name: 'Mesaj' })).toHaveValue('Borç < 100 ₺');
  await to.fill(customer);
  app.server.set({ fault: { method: 'sis_eposta_gonder', kind: 'cut' } });
  await app.press('Gönder', 'Tamam');
  // One more reader is no new mail for the first one.
  await to.fill(`${customer}, rehber2@yelduran.example`);
  await app.press('Gönder');
  await expect(page.getByText(`${customer}\nBu mail alıcıya gitmiş olabilir`)).toBeVisible();
  // It takes its time, and its user goes on.
  const send = app.server.hold('sis_eposta_gonder');
  await app.press('Evet');
  // Whoever were added now would get none.
  await expect(to).not.toBeEditable();
  await app.press('Geri');
  await expect(page.getByRole('button', { name: 'Önizle' })).toBeVisible();
  send();
  await expect(page.getByText('Mail gönderildi.')).toBeVisible();
  const { cc, body, attachments } = lastCall(app, 'sis_eposta_gonder');
  expect([cc, body]).toEqual([
    `${customer},rehber2@yelduran.example`,
    expect.stringContaining('Bor&ccedil; &lt; 100'),
  ]);
  expect(attachments[0]).toMatchObject({ mime: 'application/pdf', name: 'CariHesapEkstresi120.003' });
  expect(atob(attachments[0].base64data).slice(0, 5)).toBe('%PDF-');
});

test('a report is opened as a file where the page would show its first sheet only', { tag: '@pdf' }, async ({
  app,
}) => {
  const { page } = app;
  const userAgent = 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_5 like Mac OS X)';
  await page.addInitScript(value => Object.defineProperty(navigator, 'userAgent', { value }), userAgent);
  await app.login();
  await openReport(app, 'Scf1100', '120.003', 'Cari Hesap Ekstresi');
  await app.press('Önizle');
  const opened = page.waitForEvent('popup');
  await app.press('Dosyayı aç');
  expect((await opened).url()).toMatch(/^blob:/);
});

test('a report that takes its time is given up without losing its parameters', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await openReport(app, 'Scf1100', '120.003', 'Cari Hesap Ekstresi');
  await selectOption(app, 'Hareketler', 'Hayır');
  let go = server.hold('rpr_raporsonuc_getir');
  await page.getByRole('button', { name: 'Önizle' }).click();
  await expect(page.getByText('Rapor hazırlanıyor ...')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByText('Rapor hazırlanıyor ...')).toHaveCount(0);
  go();
  await expect(page.getByRole('combobox', { name: 'Hareketler' })).toContainText('Hayır');
  await page.getByRole('button', { name: 'Önizle' }).click();
  await expect(page.getByRole('button', { name: 'Paylaş' })).toBeVisible();
  // Whoever leaves the form isn't followed by its report.
  await page.getByRole('button', { name: 'Geri' }).last().click();
  go = server.hold('rpr_raporsonuc_getir');
  await page.getByRole('button', { name: 'Önizle' }).click();
  await page.getByRole('button', { name: 'Geri' }).last().click();
  go();
  await expect.poll(() => server.calls('rpr_raporsonuc_getir').length).toBe(3);
  await chooseReport(app, '120.001', 'Cari Hesap Ekstresi');
});

test('a report is named after the customer who is in it, and doesn’t come up over a conversation', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await openReport(app, 'Scf1100', '120.001', 'Cari Hesap Ekstresi');
  await page.getByRole('textbox', { name: 'Cari Kart' }).fill('120.003');
  await app.press('E-Posta');
  await expect(page.getByRole('textbox', { name: 'Başlık' })).toHaveValue('Cari Hesap Ekstresi 120.003');
  await app.press('Geri');

  const tellName = server.hold('scf_carikart_listele');
  await page.getByRole('textbox', { name: 'Cari Kart' }).fill('120.001');
  await app.press('Önizle');
  // Nothing is stored here, so nobody reads that something is.
  await expect(page.getByText('Yanıt bekleniyor ...')).toBeVisible();
  tellName();
  await expect(page.getByRole('heading', { name: 'Cari Hesap Ekstresi 120.001' })).toBeVisible();
  await app.press('Geri');

  const bring = server.hold('rpr_raporsonuc_getir');
  await app.press('Önizle', 'Sohbet');
  await page.getByRole('button', { name: /depo.*Çay kolileri geldi/ }).click();
  const message = page.getByLabel('Mesaj', { exact: true });
  await message.fill('Üç palet');
  bring();
  await expect(page.getByText('Rapor getirildi.')).toBeVisible();
  await page.keyboard.type(' çay');
  await expect(message).toHaveValue('Üç palet çay');
  await app.press('Geri', 'Geri');
  await expect(page.getByRole('heading', { name: 'Cari Hesap Ekstresi 120.001' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Paylaş' })).toBeVisible();

  // Parameters are no record: nobody is told on his way to the menu that changes of them weren't saved.
  await app.press('Geri');
  await selectOption(app, 'Hareketler', 'Hayır');
  await app.press('Ayarlar', 'Ana Menüye Dön');
  await expect(page.getByText('Favoriler')).toBeVisible();
});
