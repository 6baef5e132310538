/*
 * Follows a report from the customer list through its parameters to the preview, the printer or
 * the mail. Tests start with `openReport`, or use `chooseReport` when the list is already open,
 * and check both the screen and the arguments of the latest server call. Delays come from
 * `server.hold`, which returns the function that lets the answer go, so a test decides what the
 * user does before an answer arrives. A hold or fault has to be set before the tap that sends the
 * request.
 */
import { type App, expect, test } from './app.ts';
import { selectOption, swipeRow } from './commonSteps.ts';

/**
 * The `!` merely satisfies the type checker: if the method was not called yet, reading `args`
 * throws and the test fails. Callers therefore first wait for something on the screen that follows
 * the call.
 */
const lastCall = ({ server }: App, method: string): any => server.calls(method).at(-1)!.args;

/** Opens a list, and a report from the button that swiping a row uncovers. */
async function openReport(app: App, list: string, row: string, report: string) {
  await app.openScreen(list, { screenName: list });
  await chooseReport(app, row, report);
}

async function chooseReport(app: App, row: string, report: string) {
  const { page } = app;
  // Swiping uncovers the row's buttons. The last button with the report's name is taken, as the
  // same name can occur further up in the page, and the preview button shows that the parameters
  // are ready.
  await swipeRow(app, row, 'left');
  await page.getByRole('button', { name: 'Raporlar' }).first().click();
  await page.getByRole('button', { name: report, exact: true }).last().click();
  await expect(page.getByRole('button', { name: 'Önizle' })).toBeVisible();
}

test('saved report parameters can be used for another customer, and a report is printed on a Bluetooth printer', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  // The parameters are saved while the report belongs to 120.003 and used later for 120.001, so a
  // customer stored along with them would show.
  await openReport(app, 'Scf1100', '120.003', 'Cari Hesap Ekstresi');
  await selectOption(app, 'Hareketler', 'Hayır');
  await selectOption(app, 'Tasarım', 'Karakter Tasarım');
  await page.getByRole('button', { name: 'Şubeler' }).click();
  await page.getByRole('checkbox', { name: 'Merkez' }).click();
  await app.press('Parametreleri Kaydet');
  await page.getByRole('textbox', { name: 'Parametre Adı' }).fill('Haftalık');
  await app.press('Kaydet');
  await expect(page.getByText('Parametreler kaydedildi.')).toBeVisible();
  // Saved sets are kept under their name, here "Haftalık". The branch list is compared again
  // further down with the one that the report was requested with.
  const first = lastCall(app, 'rpr_rapor_parametresi_kaydet_yukle').params.tercih.Haftalık;
  expect(first.parameters.subeler).toHaveLength(1);

  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await openReport(app, 'Scf1100', '120.001', 'Cari Hesap Ekstresi');
  await page.getByRole('button', { name: 'Kayıtlı P. ...' }).click();
  await page.getByRole('radio', { name: 'Haftalık' }).click();
  await app.press('Önizle');
  // The parameters were saved with another customer, who must not be used here.
  await expect(page.getByText(/120\.001 Kavakönlü/)).toBeVisible();
  const { param, format_type } = lastCall(app, 'rpr_raporsonuc_getir');
  expect(format_type).toBe('nuv');
  // The branch and the answer "Hayır" come from the saved set, the latter sent as the text
  // 'False'.
  expect(param).toMatchObject({ subeler: first.parameters.subeler, hareketler: 'False', yazdir: true });

  await app.press('Yazdır');
  await page.getByRole('radio', { name: 'Bluetooth Printer' }).click();
  await app.press('Cihaz Bul');
  // A small buffer splits the print into packets, which is why the test has to wait for the end of
  // printing below.
  await selectOption(app, 'Ön Bellek Boyutu, (Byte)', '512');
  await app.press('Yazdır');
  await expect(page.getByLabel('Tarayıcı Yazıcısı', { exact: true })).toContainText('Kavakönlü Gıda');
  // Wait: the simulated printer's window opens again with each packet.
  await expect(page.getByText(/^Yazdırılıyor/)).toBeHidden();
  // Back leads to the parameters, not to the report.
  await app.press('Tarayıcı Yazıcısı: Kapat');
  await app.press('Geri');
  await expect(page.getByRole('button', { name: 'Önizle' })).toBeVisible();

  // The question's button is called "Sil", too.
  await app.press('Sil', 'Sil');
  await expect(page.getByRole('button', { name: 'Kayıtlı P. ...' })).toBeVisible();
  // Deleting stores the whole collection again without the set, so the last call carries an empty
  // object.
  expect(lastCall(app, 'rpr_rapor_parametresi_kaydet_yukle').params.tercih).toEqual({});
});

test('a report is mailed as a PDF, a refused mail keeps its text, and one that may have arrived is sent again only after a question', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await openReport(app, 'Scf1100', '120.003', 'Cari Hesap Ekstresi');
  // The request for the stored addresses gets no answer, so the mail form has to offer another
  // try.
  app.server.set({ fault: { method: 'sis_eposta_kayitliepostaadresleri', kind: 'silent' } });
  await app.press('E-Posta');
  // Held before the retry, which then leads on to loading the template.
  const tellTemplate = app.server.hold('msj_mailsablonu_getir');
  await app.press('Tekrar Dene');
  // The message can't be typed before the template is there, which would replace it.
  await expect(page.getByText('Şablon Yükleniyor')).toBeVisible();
  await expect(page.getByRole('textbox', { name: 'Mesaj' })).toHaveCount(0);
  tellTemplate();
  const to = page.getByRole('textbox', { name: 'Kime' });
  await expect(to).toHaveValue(/@/);
  // The address is kept, because the tests below put it back after the refused one and expect it
  // in the question.
  const customer = await to.inputValue();
  await expect(page.getByRole('textbox', { name: 'Başlık' })).toHaveValue('Cari Hesap Ekstresi 120.003');
  await page.getByRole('button', { name: 'Rehber' }).first().click();
  await page.getByText('Iraz Gülbükmez').click();
  await app.press('Tamam (1)');
  await expect(to).toHaveValue(`${customer}, rehber2@yelduran.example`);
  await to.fill('reddet@cari.example');
  // Without a template the message is the typed text alone. Its "<" and "ç" show later whether the
  // text was turned into HTML correctly.
  await selectOption(app, 'Şablon', '-');
  await page.getByRole('textbox', { name: 'Mesaj' }).fill('Borç < 100 ₺');
  await app.press('Gönder');
  // The `s` flag lets the dot also match line breaks between the address and the reason.
  await expect(page.getByRole('dialog')).toContainText(/reddet@cari\.example.*reddedildi/s);
  await app.press('Tamam');
  await expect(page.getByRole('textbox', { name: 'Mesaj' })).toHaveValue('Borç < 100 ₺');
  await to.fill(customer);
  // The connection is cut while the mail is sent, so the app can't know whether it arrived. Unlike
  // the refusal above, this must lead to a question before the mail is sent again.
  app.server.set({ fault: { method: 'sis_eposta_gonder', kind: 'cut' } });
  await app.press('Gönder', 'Tamam');
  // With another recipient added, the first one still may have got the mail already.
  await to.fill(`${customer}, rehber2@yelduran.example`);
  await app.press('Gönder');
  // The question names the first recipient alone, since the one added afterwards can't have got
  // anything.
  await expect(page.getByText(`${customer}\nBu mail alıcıya gitmiş olabilir`)).toBeVisible();
  // The user can leave while the mail is being sent.
  const send = app.server.hold('sis_eposta_gonder');
  await app.press('Evet');
  // Recipients can't be added any more.
  await expect(to).not.toBeEditable();
  await app.press('Geri');
  await expect(page.getByRole('button', { name: 'Önizle' })).toBeVisible();
  send();
  await expect(page.getByText('Mail gönderildi.')).toBeVisible();
  const { cc, body, attachments } = lastCall(app, 'sis_eposta_gonder');
  // The field separates the addresses by a comma and a space, the call by a comma alone. The body
  // has "ç" and "<" as HTML entities.
  expect([cc, body]).toEqual([
    `${customer},rehber2@yelduran.example`,
    expect.stringContaining('Bor&ccedil; &lt; 100'),
  ]);
  expect(attachments[0]).toMatchObject({ mime: 'application/pdf', name: 'CariHesapEkstresi120.003' });
  // A PDF begins with these five characters, so the attachment is a real document and not an error
  // text under that name.
  expect(atob(attachments[0].base64data).slice(0, 5)).toBe('%PDF-');
});

test('on an iPhone a report can be opened as a file, as the page would show only its first sheet', {
  tag: '@pdf',
}, async ({ app }) => {
  const { page } = app;
  const userAgent = 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_5 like Mac OS X)';
  // `navigator.userAgent` has no setter, so the property is defined anew on the object, before the
  // page's own code reads it.
  await page.addInitScript(value => Object.defineProperty(navigator, 'userAgent', { value }), userAgent);
  await app.login();
  await openReport(app, 'Scf1100', '120.003', 'Cari Hesap Ekstresi');
  await app.press('Önizle');
  // The new tab may open during the tap, so the waiting starts first.
  const opened = page.waitForEvent('popup');
  await app.press('Dosyayı aç');
  expect((await opened).url()).toMatch(/^blob:/);
});

test('waiting for a slow report can be stopped, and its parameters stay', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await openReport(app, 'Scf1100', '120.003', 'Cari Hesap Ekstresi');
  await selectOption(app, 'Hareketler', 'Hayır');
  let release = server.hold('rpr_raporsonuc_getir');
  await page.getByRole('button', { name: 'Önizle' }).click();
  await expect(page.getByText('Rapor hazırlanıyor ...')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByText('Rapor hazırlanıyor ...')).toHaveCount(0);
  // The answer arrives after the user has stopped waiting. The form must stay as it was, with
  // "Hayır" still chosen.
  release();
  await expect(page.getByRole('combobox', { name: 'Hareketler' })).toContainText('Hayır');
  await page.getByRole('button', { name: 'Önizle' }).click();
  await expect(page.getByRole('button', { name: 'Paylaş' })).toBeVisible();
  // A report that is ready after its form was left doesn't open.
  await page.getByRole('button', { name: 'Geri' }).last().click();
  release = server.hold('rpr_raporsonuc_getir');
  await page.getByRole('button', { name: 'Önizle' }).click();
  await page.getByRole('button', { name: 'Geri' }).last().click();
  release();
  // Three requests: the stopped one, the one that was shown, and the one whose form was left.
  await expect.poll(() => server.calls('rpr_raporsonuc_getir').length).toBe(3);
  // Works only if the list is in front, so it also proves that the late report didn't open over
  // it.
  await chooseReport(app, '120.001', 'Cari Hesap Ekstresi');
});

test('a report’s title names the customer in it, and a finished report doesn’t open over a chat', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await openReport(app, 'Scf1100', '120.001', 'Cari Hesap Ekstresi');
  // The report was opened from 120.001, but its parameter now names another customer. The mail's
  // title must follow the parameter.
  await page.getByRole('textbox', { name: 'Cari Kart' }).fill('120.003');
  await app.press('E-Posta');
  await expect(page.getByRole('textbox', { name: 'Başlık' })).toHaveValue('Cari Hesap Ekstresi 120.003');
  await app.press('Geri');

  // The lookup of the customer is held, so the preview is requested while the typed code is still
  // unresolved.
  const tellName = server.hold('scf_carikart_listele');
  await page.getByRole('textbox', { name: 'Cari Kart' }).fill('120.001');
  await app.press('Önizle');
  // The notice must not say that something is being saved.
  await expect(page.getByText('Yanıt bekleniyor ...')).toBeVisible();
  tellName();
  await expect(page.getByRole('heading', { name: 'Cari Hesap Ekstresi 120.001' })).toBeVisible();
  await app.press('Geri');

  const bring = server.hold('rpr_raporsonuc_getir');
  // The user goes to the chat while the report is being made. When it arrives, a notice must be
  // enough.
  await app.press('Önizle', 'Sohbet');
  await page.getByRole('button', { name: /depo.*Çay kolileri geldi/ }).click();
  const message = page.getByLabel('Mesaj', { exact: true });
  await message.fill('Üç palet');
  bring();
  await expect(page.getByText('Rapor getirildi.')).toBeVisible();
  // These keys go to whatever has the focus. That they end up in the message shows that the
  // finished report didn't take it away.
  await page.keyboard.type(' çay');
  await expect(message).toHaveValue('Üç palet çay');
  // Leaving the chat leads to the report that arrived meanwhile, without another request by the
  // user.
  await app.press('Geri', 'Geri');
  await expect(page.getByRole('heading', { name: 'Cari Hesap Ekstresi 120.001' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Paylaş' })).toBeVisible();

  // Changed report parameters aren't unsaved data: the menu opens without a question.
  await app.press('Geri');
  await selectOption(app, 'Hareketler', 'Hayır');
  await app.press('Ayarlar', 'Ana Menüye Dön');
  await expect(page.getByText('Favoriler')).toBeVisible();
});
