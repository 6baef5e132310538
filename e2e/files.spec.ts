/*
 * Tests viewing, adding and restoring files attached to a record, and finally the links in an
 * attached HTML page. Most tests go through openFiles, which leaves a file's options open, so they
 * close these before adding something new. Uploads run against faults set on the test server, and
 * the checks compare the previews and rows on screen with the arguments of the recorded calls.
 * Drafts are tested by signing in again before everything has been sent.
 */
import { statSync } from 'node:fs';
import { type App, expect, test } from './app.ts';
import { createCameraPhotos, waitForDraftAfter } from './commonSteps.ts';

/**
 * The last click opens the options for 'Sözleşme.pdf'. A caller that wants to add a file must
 * first press 'Kapat'.
 */
async function openFiles(app: App): Promise<void> {
  await app.openScreen('Scf1100', { screenName: 'Scf1100' });
  await app.page.getByText('Kavakönlü Gıda').first().click({ delay: 900 });
  await app.press('Ek Dosyalar');
  await app.page.getByText('Sözleşme.pdf').click();
}

test('a user without the right to delete files can only view them', async ({ app, page }) => {
  await app.login('depo');
  await openFiles(app);
  // This check comes first because the count of zero below would also hold on a page that hasn't
  // drawn the options yet.
  await expect(page.getByRole('button', { name: 'İncele' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Sil', exact: true })).toHaveCount(0);
});

test('an upload that got no answer is searched only among the files of its record', async ({
  app,
  page,
  server,
}) => {
  await app.login();
  await openFiles(app);
  await page.getByText('Önizleme').click();
  await expect(page.getByRole('heading', { name: 'Sözleşme.pdf' })).toBeVisible();
  await page.goBack();
  await page.getByText('Fiyat listesi.xls').click();
  // The wait starts before the click and is awaited after it, since an event fired in between
  // would be missed. The file chooser below is handled the same way.
  const download = page.waitForEvent('download');
  await page.getByText('Önizleme').click();
  expect((await download).suggestedFilename()).toBe('Fiyat listesi.xls');
  await app.press('Dosya Ekle');
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('radio', { name: 'Kütüphaneden Seç' }).click();
  await (await chooser).setFiles('assets/icon.png');
  await expect(page.getByRole('textbox', { name: 'Dosya Adı' })).toHaveValue('icon.png');

  // Two calls fail here: the upload loses its answer, and the request for the system time gets
  // HTML. The app must still find the file without either answer.
  server.set({ fault: { method: 'sis_dosya_ekle', kind: 'cut' } });
  server.set({ fault: { method: 'sis_sistem_zamani_getir', kind: 'html' } });
  await app.press('Kaydet');
  await app.press('Tamam');
  await app.press('Listeyi Aç');
  await expect(page.getByText('icon.png').last()).toBeVisible();
  // The one-element array demands that '_key_list' is the sole filter, while objectContaining
  // leaves its other properties open.
  for (const { args } of server.calls('sis_dosya_listele'))
    expect(args.filters).toEqual([expect.objectContaining({ field: '_key_list' })]);
});

test('large photos and their description are restored after the page was closed', async ({ app, page }) => {
  // Photos as large as a camera's take long on a busy machine.
  test.slow();
  const add = async () => {
    await openFiles(app);
    await page.getByRole('button', { name: 'Kapat' }).click();
    await app.press('Dosya Ekle');
  };
  await app.login();
  const names = ['palet.jpg', 'koli.jpg'];
  const files = await createCameraPhotos(app, ...names);
  await add();
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('radio', { name: 'Kütüphaneden Seç' }).click();
  await (await chooser).setFiles(files);
  await expect(page.getByRole('textbox', { name: 'Dosya Adı' })).toHaveValue('palet.jpg', {
    timeout: 60_000,
  });
  const note = page.getByRole('textbox', { name: 'Açıklama' });
  // Each text is saved as a draft before the next step. The second must replace the first, or
  // 'Ezik' would be restored below.
  for (const text of ['Ezik', 'Ezik palet']) await waitForDraftAfter(app, () => note.fill(text));
  // Joins all keys and values to measure the storage in characters. Each photo is later sent with
  // more than 100,000 characters, so two of them stored here in that form would break the limit of
  // 200,000.
  const size = await page.evaluate(() => Object.entries(localStorage).join().length);
  expect(size).toBeLessThan(200_000);

  // Nothing was saved before this second login, so what the form offers afterwards has to come
  // from the draft.
  await app.login();
  await add();
  await expect(page.getByRole('dialog')).toContainText('getirilsin mi?');
  await app.press('Tamam');
  await expect(note).toHaveValue('Ezik palet');
  await expect(page.getByRole('img', { name: /^Fotoğraf \d/ })).toHaveCount(2);
  await app.press('Kaydet', 'Tamam');
  // Reads the recorded calls anew each time, which the poll below needs in order to see uploads
  // that arrive late.
  const sent = () => app.server.calls('sis_dosya_ekle').map(({ args }: any) => args.kart);
  // Waits for both uploads and checks their order. The plain checks that follow don't retry and
  // rely on this.
  await expect.poll(() => sent().map(kart => kart.dosyaadi)).toEqual(names);
  for (const kart of sent()) expect(kart.data.length).toBeGreaterThan(100_000);
  // Gathers the field names of all cards sent. None starting with '$' may reach the server.
  expect(
    sent()
      .flatMap(Object.keys)
      .filter(name => name.startsWith('$')),
  ).toEqual([]);
});

test('photos are made smaller, stored once each on a slow connection, and named after the day', async ({
  app,
  page,
  server,
}) => {
  test.slow();
  // A fixed clock makes the file names predictable: 14:05 gives 'Foto 12.03.2026 14.05', and the
  // pattern at the end accepts 14.00 to 14.09.
  server.set({ clock: '2026-03-12 14:05', resetData: true });
  await app.login();
  await openFiles(app);
  await page.getByRole('button', { name: 'Kapat' }).click();
  const files = await createCameraPhotos(app, '1000012345.jpg', '1000012346.jpg', '1000012347.jpg');
  await app.press('Dosya Ekle');
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('radio', { name: 'Kütüphaneden Seç' }).click();
  await (await chooser).setFiles(files);
  const photos = page.getByRole('img', { name: /^Fotoğraf \d/ });
  await expect(photos).toHaveCount(3, { timeout: 60_000 });
  // A photo can be removed before saving.
  await photos.first().click();
  await page.getByRole('radio', { name: 'Çıkar' }).click();
  await expect(photos).toHaveCount(2);
  await page.getByRole('textbox', { name: 'Açıklama' }).fill('Kira sözleşmesi');

  // The DevTools session works only in Chromium. Rates are in bytes per second, so 500,000 is
  // about half a megabyte of upload. The limit is set after the photos were chosen, so it affects
  // only what follows.
  const line = await page.context().newCDPSession(page);
  const speed = { offline: false, latency: 100, downloadThroughput: 1_000_000, uploadThroughput: 500_000 };
  await line.send('Network.emulateNetworkConditions', speed);
  await app.press('Kaydet');
  // Faults for one method are used in the order they were set. The first upload gets the 1 ms
  // delay and goes through, and the second one is cut.
  server.set({ fault: { method: 'sis_dosya_ekle', kind: 'slow', ms: 1 } });
  server.set({ fault: { method: 'sis_dosya_ekle', kind: 'cut' } });
  await app.press('Tamam');
  await expect(page.getByRole('progressbar', { name: 'Gönderiliyor' })).toBeVisible();
  // The second photo's answer was lost: the app finds the photo, and doesn't store it twice.
  const rows = page.getByRole('button', { name: /^Foto .*Kira sözleşmesi/ });
  // Three photos were chosen and one was removed, so two rows are right. A photo stored twice
  // would make three.
  await expect(rows).toHaveCount(2, { timeout: 30_000 });
  await expect(rows.first().locator('img')).toBeVisible({ timeout: 20_000 });
  for (const { args } of server.calls('sis_dosya_ekle')) {
    const { dosyaadi, data } = args.kart as Record<string, string>;
    expect(dosyaadi).toMatch(/^Foto 12\.03\.2026 14\.0\d/);
    // The first created file is the measure for every upload. If it has 3,000,000 bytes, the data
    // sent must stay below 1,000,000 characters.
    expect(data!.length).toBeLessThan(statSync(files[0]!).size / 3);
  }
});

/** Opens the form for new files with these pictures from assets/. */
async function addPhotos(app: App, ...names: string[]): Promise<void> {
  await app.press('Dosya Ekle');
  const chooser = app.page.waitForEvent('filechooser');
  await app.page.getByRole('radio', { name: 'Kütüphaneden Seç' }).click();
  await (await chooser).setFiles(names.map(name => `assets/${name}`));
  // Waits for all previews, since a caller that saved earlier could do so with some of the
  // pictures missing.
  await expect(app.page.getByRole('img', { name: /^Fotoğraf \d/ })).toHaveCount(names.length);
}

test('waiting for an upload can be stopped, and the photos not yet sent are restored after the page was closed', async ({
  app,
  page,
  server,
}) => {
  await app.login();
  await openFiles(app);
  await app.press('Kapat');
  await addPhotos(app, 'icon.png', 'favicon.png', 'adaptive-icon.png');
  await page.getByRole('textbox', { name: 'Açıklama' }).fill('Vergi levhası');
  // The first upload passes after 1 ms and the second gets no answer. Of three photos, icon.png is
  // therefore sent and two remain in the form.
  server.set({ fault: { method: 'sis_dosya_ekle', kind: 'slow', ms: 1 } });
  server.set({ fault: { method: 'sis_dosya_ekle', kind: 'silent' } });
  await app.press('Kaydet', 'Tamam', 'Beklemeyi Bırak');
  await expect(page.getByRole('img', { name: /^Fotoğraf \d/ })).toHaveCount(2);
  await app.closeTab();
  await app.login();
  await openFiles(app);
  // 'Tamam' accepts the offer to restore the draft, after 'Kapat' has closed the options left open
  // by openFiles.
  await app.press('Kapat', 'Dosya Ekle', 'Tamam');
  await expect(page.getByRole('img', { name: /^Fotoğraf \d/ })).toHaveCount(2);
  // The name shown belongs to the first photo not yet sent, so favicon.png proves that icon.png
  // isn't offered again.
  await expect(page.getByRole('textbox', { name: 'Dosya Adı' })).toHaveValue('favicon.png');
  await expect(page.getByRole('textbox', { name: 'Açıklama' })).toHaveValue('Vergi levhası');
});

test('a link in an attached HTML page opens a new tab or scrolls to its target', async ({
  app,
  page,
  server,
}) => {
  await app.login();
  // The paragraph of 2000 px pushes the target out of view. Without it the last check could pass
  // although nothing scrolled.
  const content = `<a href="${server.url}/x">Siteye git</a> <a href="#son">Sona git</a><p style="height:2000px"><p id="son">Son söz`;
  await app.openScreen('Rpr1305', { pageTitle: 'Teklif', content });
  const shown = page.frameLocator('iframe[title=Teklif]');
  const tab = page.waitForEvent('popup');
  await shown.getByText('Siteye git').click();
  expect((await tab).url()).toBe(`${server.url}/x`);
  await shown.getByText('Sona git').click();
  await expect(shown.getByText('Son söz')).toBeInViewport();
});
