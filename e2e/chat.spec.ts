/*
 * Checks the chat from both ends: the page belongs to one user, while a colleague writes to him
 * through calls sent straight to the demo server. The tests cover messages that are refused or get
 * no answer, the number of unread ones, the scroll position and photos. The app learns of new
 * messages by asking the server at intervals, so several tests install a browser clock, move it
 * forward and then look at the screen or count the recorded calls.
 */
import { statSync } from 'node:fs';
import { readJson, writeJson } from '../demo-server/json.ts';
import { nodeFetch } from '../demo-server/nodeFetch.ts';
import { type DemoServer, expect, test } from './app';
import { createCameraPhotos } from './commonSteps';

/** Logs a colleague in at another device. Returns functions that act for him. */
async function logInColleague(server: DemoServer, username: string) {
  // The method's name is the only key of the request's body, with its arguments as the value. The
  // request leaves from the test's own process, so neither the page's session nor its clock has a
  // part in it.
  const call = async (method: string, args: object) =>
    readJson(
      await (
        await nodeFetch(`${server.url}/api/v3/sis/json`, {
          method: 'POST',
          body: writeJson({ [method]: args }),
        })
      ).text(),
    );
  // The login can't go through `ask`, which needs the session that this call returns in `msg`. The
  // username serves as password too.
  const session_id = (await call('login', { username, password: username })).msg;
  const ask = (method: string, args: object) =>
    call(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args });
  const users: any[] = (await ask('sis_kullanici_listele', { limit: 0, offset: 0 })).result;
  // Looks in the list read once above; a name that isn't in it throws.
  const keyOf = (name: string) => users.find(user => user.kullaniciadi === name)._key;
  return {
    write: (to: string, mesaj: string) =>
      ask('sis_mesaj_gonder', {
        params: {
          tablo: 'sis_chat_mesaj',
          _key_sis_kullanici_gonderici: keyOf(username),
          _key_sis_kullanici_alici: keyOf(to),
          mesaj,
        },
      }),
  };
}

test('a chat message is kept while it isn’t sent, and a refused one can be sent again', async ({
  page,
  app,
  server,
}) => {
  const store = await logInColleague(server, 'depo');
  await page.clock.install();
  await app.login();
  await page.getByRole('button', { name: 'Sohbet' }).click();
  await page.getByRole('button', { name: /depo.*Çay kolileri geldi/ }).click();

  const input = page.getByLabel('Mesaj', { exact: true });
  const send = page.getByRole('button', { name: 'Gönder', exact: true });
  await input.fill('Kaç koli?');
  await page.getByRole('button', { name: 'Geri' }).last().click();
  await page.getByRole('button', { name: /depo.*Çay kolileri geldi/ }).click();
  // Leaving the conversation and opening it again must not lose the text that was typed but not
  // sent.
  await expect(input).toHaveValue('Kaç koli?');

  server.set({ fault: { method: 'sis_mesaj_gonder', kind: 'refused', text: 'Sunucu meşgul' } });
  await send.click();
  await expect(page.getByText('Sunucu meşgul')).toBeVisible();
  // Clicking the refused message sends it again. The fault was good for one call, so this time it
  // goes through.
  await page.getByText('Kaç koli?').click();
  await expect(page.getByRole('img', { name: 'Gönderildi' })).toBeVisible();
  await expect(page.getByText('Sunucu meşgul')).toBeHidden();

  await store.write('demo', 'On iki.');
  // The message shows up only when the app next asks the server, hence the longer timeout.
  await expect(page.getByText('On iki.')).toBeVisible({ timeout: 12_000 });

  // With the chat closed, the app doesn't ask for new messages.
  await page.getByRole('button', { name: 'Geri' }).last().click();
  await page.getByRole('button', { name: 'Geri' }).last().click();
  await expect(page.getByText('Favoriler')).toBeVisible();
  // The count is taken after the chat is closed. `runFor` then fires each timer due within 9
  // seconds, repeats included, and opening another screen gives a stray request time to be
  // recorded.
  const asked = server.calls('sis_chatekran_guncelle').length;
  await page.clock.runFor(9000);
  await app.openScreen('Scf2190');
  await expect(page.getByTestId('SERPEN')).toBeVisible();
  expect(server.calls('sis_chatekran_guncelle')).toHaveLength(asked);
});

test('after a conversation the list of colleagues is still scrolled to the same place', async ({
  page,
  app,
  server,
}) => {
  // Enough users that 'Kişi 50' can be reached only by scrolling.
  server.set({ userCount: 400 });
  await app.login();
  await app.press('Sohbet');
  // The wheel scrolls what lies under the mouse, so the mouse has to be over the list first.
  await page.getByText('İlker Gülbükmez').hover();
  await page.mouse.wheel(0, 3000);
  const one = page.getByRole('button', { name: 'Kişi 50 kisi50' });
  await one.click();
  await expect(page.getByLabel('Mesaj', { exact: true })).toBeVisible();
  await app.press('Geri');
  // An element scrolled out of sight still counts as visible, so only the check of the viewport
  // proves the position.
  await expect(one).toBeInViewport();
});

test('the newest chat message is in view, also after sending several long ones', async ({
  page,
  app,
  server,
}) => {
  const store = await logInColleague(server, 'depo');
  // Each message is awaited before the next is sent, so that the 15th is surely the newest.
  for (let number = 1; number <= 15; number++) await store.write('demo', `${number}. palet geldi.`);
  await app.login();
  await app.press('Sohbet');
  await page.getByRole('button', { name: /depo 15/ }).click();
  await expect(page.getByText('15. palet geldi.').last()).toBeInViewport();
  await page.getByLabel('Mesaj', { exact: true }).click();
  for (const text of ['Kolileri saydım, on iki tane var.', 'Paletleri de saydım, üçü eksik görünüyor.']) {
    // The focus stays in the field after sending.
    await page.keyboard.type(text);
    await app.press('Gönder');
    await expect(page.getByText(text).last()).toBeInViewport();
  }
});

test('the menu shows the number of unread chat messages within a minute, until they are read', async ({
  page,
  app,
  server,
}) => {
  const store = await logInColleague(server, 'depo');
  await page.clock.install();
  await app.login();
  const chat = page.getByRole('button', { name: 'Sohbet', exact: true });
  await expect(chat).toHaveText('3');
  await store.write('demo', 'Tır geldi.');
  await page.clock.fastForward(61_000);
  await expect(chat).toHaveText('4');
  await chat.click();
  await page.getByRole('textbox', { name: 'Ara' }).fill('şule');
  await expect(page.getByRole('button', { name: /^Şule Ovakesen depo.*Tır geldi/ })).toBeVisible();
  // Leaving after a mere search must not mark anything as read: the number stays at 4.
  await app.press('Sohbetten Çık');
  await expect(chat).toHaveText('4');
  await chat.click();
  await page.getByRole('button', { name: /Tır geldi/ }).click();
  await expect(page.getByText('Tır geldi.').last()).toBeVisible();
  await app.press('Geri', 'Geri');
  // Opening the colleague's conversation read two of the four messages; the other two belong to
  // conversations not opened.
  await expect(chat).toHaveText('2');
});

test('several photos are sent in a chat at once, made smaller before', async ({ page, app, server }) => {
  await app.login();
  await app.press('Sohbet');
  await page.getByRole('button', { name: /depo.*Çay kolileri geldi/ }).click();
  const photos = await createCameraPhotos(app, 'raf.jpg', 'palet.jpg');
  await app.press('Dosya Ekle');
  // Start waiting before the click and await the result after it: the event comes with the click
  // and would otherwise be missed.
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('radio', { name: 'Galeri' }).click();
  await (await chooser).setFiles(photos);
  await page.getByRole('dialog').getByRole('button', { name: 'Gönder' }).click();
  await expect(page.getByRole('img', { name: 'Gönderildi' })).toHaveCount(2, { timeout: 20_000 });
  // Each photo is sent as text in `data`, which has to be shorter than a third of the first file's
  // size in bytes.
  for (const { args } of server.calls('sis_mesaj_gonder'))
    expect((args.params as { data: string }).data.length).toBeLessThan(statSync(photos[0]!).size / 3);
});

test('chat messages that could not be sent are marked in the list of conversations, and sent after the next login', async ({
  page,
  app,
  server,
}) => {
  await app.login();
  await app.press('Sohbet');
  const row = page.getByRole('button', { name: /depo.*Çay kolileri geldi/ });
  await row.click();
  await page.getByLabel('Mesaj', { exact: true }).fill('Palet eksik');
  const photos = await createCameraPhotos(app, 'palet.jpg');
  // Nine calls instead of one, so that repeated attempts by the app fail too and both messages are
  // still unsent at the next login.
  server.set({ fault: { method: 'sis_mesaj_gonder', kind: 'silent', times: 9 } });
  await app.press('Gönder', 'Dosya Ekle');
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('radio', { name: 'Galeri' }).click();
  await (await chooser).setFiles(photos);
  await page.getByRole('dialog').getByRole('button', { name: 'Gönder' }).click();
  await expect(page.getByRole('button', { name: 'palet.jpg' })).toBeVisible();
  await app.press('Geri');
  const mark = row.getByRole('img', { name: 'Gönderilmeyen mesaj var' });
  await expect(mark).toBeVisible();

  // Lifts the fault, so that the messages can go out after the login below.
  server.set({ clearSettings: true });
  const stored = () =>
    server.calls('sis_mesaj_gonder').map(({ args }: any) => [args.params.mesaj, !!args.params.data]);
  await app.login();
  // Each message must arrive once and in the order of writing, the text before the photo; `!!`
  // reduces the photo's data to whether there is any.
  await expect.poll(stored).toEqual([
    ['Palet eksik', false],
    ['palet.jpg', true],
  ]);
  await app.press('Sohbet');
  await expect(page.getByRole('button', { name: /depo.*palet/ })).toBeVisible();
  await expect(page.getByRole('img', { name: 'Gönderilmeyen mesaj var' })).toBeHidden();
});
