/*
 * Drives the account form in a browser, from the list of accounts to the saved card, against a
 * demo server that the tests can change while they run. The helpers at the top find visible
 * controls by their exact names and wait for the page, so that each test starts from a loaded list
 * or card. The tests cover a save that fails and is repeated, a copied account, and a new account
 * with fetched data and confirmed consent.
 */
import { type App, expect, test } from './app.ts';
import { swipeRow } from './commonSteps.ts';

/**
 * Only visible buttons count, because a card and the form opened from it both have a button named
 * Kaydet.
 */
const button = ({ page }: App, name: string) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true });
const field = ({ page }: App, name: string) =>
  page.getByRole('textbox', { name, exact: true }).filter({ visible: true });
const tab = ({ page }: App, name: string) => page.getByRole('tab', { name, exact: true });
const info = ({ page }: App) => page.getByTestId('info-panel');

async function openList(app: App) {
  await app.login();
  await app.page.getByText('Cari Hesaplar', { exact: true }).click();
  await app.page.getByText('Cari Kartlar', { exact: true }).click();
  // Waits for a known row, so that the list is loaded before a test swipes or clicks in it.
  await expect(app.page.getByTestId('120.003')).toBeVisible();
}

/** Opens an account's card from the buttons that swiping its row uncovers. */
async function edit(app: App, code: string) {
  await swipeRow(app, code, 'right');
  await app.page.getByTestId('liste-degistir-btn').click();
  // The code in the field shows that the card has arrived. Typing earlier could be lost when it
  // loads.
  await expect(field(app, 'Cari Kart Kodu')).toHaveValue(code);
}

/**
 * Saves the whole card, which asks for confirmation. Address and contact forms have a Kaydet
 * without that question, so the tests click it directly.
 */
async function save(app: App) {
  await button(app, 'Kaydet').click();
  await app.page.getByRole('dialog').getByRole('button', { name: 'Tamam' }).click();
}

test('a changed phone number stays in the form without a network, and is saved once the network is back', async ({
  app,
}) => {
  const { page, server } = app;
  await openList(app);
  await edit(app, '120.003');
  await tab(app, 'Adresler').click();
  // The network goes only after the card is open, since loading it needs the server.
  await page.context().setOffline(true);
  await button(app, 'Adres 1').click();
  await field(app, 'Cep Telefonu').fill('0 (532) 111 22 33');
  await button(app, 'Kaydet').click();
  await save(app);
  const problem = page.getByRole('alert');
  await expect(problem).toContainText('kayıt gönderilmedi');
  await expect(page.getByText('0 (532) 111 22 33')).toBeVisible();

  await page.context().setOffline(false);
  // The fault is expected to hit one save: the next one below succeeds without the fault being
  // removed.
  server.set({ fault: { method: 'scf_carikart_guncelle', kind: 'refused', text: 'Kart kilitli.' } });
  await save(app);
  await expect(problem).toHaveText('Kart kilitli.');
  await save(app);
  await expect(info(app)).toHaveText(/^Kaydedildi: 120.003/);

  // Opens the card anew, so the number is checked as it was stored and not as the form still held
  // it.
  await edit(app, '120.003');
  await tab(app, 'Adresler').click();
  await expect(page.getByText('0 (532) 111 22 33')).toBeVisible();
});

test('a copied account is saved as a new account, with the contact person that was added', async ({
  app,
}) => {
  const { page, server } = app;
  await openList(app);
  await page.getByTestId('120.003').click({ button: 'right' });
  await page.getByRole('dialog').getByText('Kopyala').click();
  // A copy starts without a code, so this first attempt must be stopped with a message until a
  // number is drawn.
  await button(app, 'Kaydet').click();
  await expect(page.getByRole('alert').last()).toHaveText('Cari Kart Kodu alanlarını doldurunuz!');
  await button(app, 'Cari Kart Kodu: Numara Al').click();
  await expect(field(app, 'Cari Kart Kodu')).toHaveValue('120.060');
  await tab(app, 'Yetkililer').click();
  await button(app, 'YENİ EKLE').click();
  await field(app, 'Adı Soyadı').fill('Ayşe Çınar');
  await button(app, 'Kaydet').click();
  await save(app);
  await expect(info(app)).toHaveText(/^Kaydedildi: 120.060/);
  const [added] = server.calls('scf_carikart_ekle');
  // Two contacts: the one copied with the account and the one added here.
  expect((added!.args as any).kart.m_yetkililer).toHaveLength(2);
});

test('a new customer’s data is fetched from the tax office, and his consent to messages is confirmed by an SMS code', async ({
  app,
}, run) => {
  const { page, server } = app;
  server.set({ parameters: { 'sms.sms.cari_yenialici': 'E' } });
  await openList(app);
  await button(app, 'Ekle').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Şahıs' }).click();
  await field(app, 'TC Kimlik No').fill('12345678901');
  await button(app, 'Mükellef Sorgula').click();
  await expect(field(app, 'Ünvanı')).toHaveValue('Şirin Çınarsezen');
  await tab(app, 'Adresler').click();
  await button(app, 'Adres 1').click();
  // Nobody typed the district: it came with the answer to the query, like the name.
  await expect(field(app, 'İlçe')).toHaveValue('Üsküdar');
  await field(app, 'Cep Telefonu').fill('532 111 22 33');
  await button(app, 'Kaydet').click();

  await button(app, 'İYS: İleti onayı al').click();
  const dialog = page.getByRole('dialog');
  const answer = async (code: string) => {
    await dialog.getByRole('textbox').fill(code);
    await dialog.getByRole('button', { name: 'Tamam' }).click();
  };
  // A wrong code must leave the dialog open, because the right one goes into the same box.
  await answer('1');
  await expect(dialog.getByRole('alert')).toHaveText('Girdiğiniz kod yanlış.');
  await run.attach('consent', { body: await page.screenshot(), contentType: 'image/png' });
  await answer('123456');
  await expect(dialog).toContainText('120.060 için ileti onayı alındı.');
  // This dialog has to be closed first, since `save` looks for a dialog with the same button.
  await dialog.getByRole('button', { name: 'Tamam' }).click();
  await save(app);
  await expect(info(app)).toHaveText(/^Kaydedildi: 120.060/);
});
