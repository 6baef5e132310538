/*
 * Checks the controls that depend on the server or the device: lookups by code, lists with ticks,
 * camera, map and the photos of a record. Browser features are replaced by init scripts, which
 * must be added before `open` loads the app. The photo tests create their pictures in the page or
 * put records on the server directly, then lose or hold answers to see that nothing is added,
 * moved or deleted twice. Faults are set just before the action that should meet them, and slow
 * results are polled.
 */
import { type App, expect, test } from './app.ts';
import { waitForRender } from './commonSteps.ts';

/** Opens the page that shows all controls after a login: lookups, camera and map need the server. */
async function open(app: App) {
  await app.login();
  // `openKit` is a global that the page itself provides, so the login has to come first. Waiting
  // for the brand field makes sure that callers find the controls in place.
  await app.page.evaluate(() => (globalThis as any).openKit());
  await expect(app.page.getByRole('textbox', { name: 'Marka', exact: true })).toBeVisible();
}
const message = ({ page }: App) => page.getByTestId('info-panel');

test('a typed code finds its record or offers several, and stays if nothing is found or the server fails', async ({
  app,
}) => {
  const { page, server } = app;
  await open(app);
  const brand = page.getByRole('textbox', { name: 'Marka', exact: true });
  // A code that fits one record is resolved at once, without a choice.
  await brand.fill('GOKSER');
  await brand.press('Enter');
  await expect(page.getByText('Gökserpin')).toBeVisible();

  // "ER" fits several brands, so the user has to pick one. The field then holds the code of the
  // picked brand, not the letters typed.
  await brand.fill('ER');
  await brand.press('Tab');
  await page.getByText('Dağserpen').click();
  await expect(brand).toHaveValue('SERPEN');

  server.set({ fault: { method: 'scf_marka_listele', kind: 'failed', text: 'Sunucu meşgul' } });
  await brand.fill('CINAR');
  await brand.press('Tab');
  await expect(message(app)).toHaveText('Sunucu meşgul');
  // The failure must not cost the user his input: he can send the same code again.
  await expect(brand).toHaveValue('CINAR');

  await brand.fill('YOK');
  await brand.press('Tab');
  await expect(page.getByText('“YOK” bulunamadı.')).toBeVisible();
  // Going back closes the message and not the page: the field is still there with its text.
  await page.goBack();
  await expect(brand).toHaveValue('YOK');
});

test('records ticked in a list come back in the order in which they were ticked', async ({ app }) => {
  const { page } = app;
  await open(app);
  const brands = page.getByRole('combobox', { name: 'Markalar' });
  await brands.click();
  await page.getByText('Üzümbağı').click();
  await page.getByText('Ilgınlı').click();
  // Only the beginning of the label is compared, since more text may follow it on the button.
  await page.getByRole('button', { name: /^Tamam/ }).click();
  // The codes stand in the order of the ticks. Sorted by alphabet, ILGIN would come first.
  await expect(brands).toHaveText('UZUMLU,ILGIN');
});

test('where the camera can’t be used, the reason is shown and barcodes can be typed', async ({ app }) => {
  const { page } = app;
  // Browsers offer the camera only in a secure context. The value is overridden before the app's
  // scripts run, so the app sees an insecure page from the start.
  await page.addInitScript(() => Object.defineProperty(globalThis, 'isSecureContext', { value: false }));
  await open(app);
  await page.getByRole('button', { name: 'Kamera Aç' }).click();
  await expect(page.getByText('Kamera yalnızca https:// ile açılan sayfada çalışır.')).toBeVisible();
  await expect(page.getByRole('textbox', { name: 'Barkod' })).toBeFocused();
  // Each line break presses Enter, so this enters two barcodes in a row. The second is found only
  // if the field was ready again after the first.
  await page.keyboard.type('2012345678901\n2098765432109\n');
  await expect(page.getByRole('button', { name: '2098765432109' })).toBeVisible();
});

test('the camera reads a barcode, also in a browser without a barcode reader of its own', async ({ app }) => {
  const { page } = app;
  await page.addInitScript(() => {
    // Without the browser's own reader the app has to decode the picture itself.
    Reflect.deleteProperty(globalThis, 'BarcodeDetector');
    // The bars of 8690123456789.
    const bars = `101 0101111 0010111 0001101 0110011 0011011 0111101
      01010 1011100 1001110 1010000 1000100 1001000 1110100 101`;
    // Stands in for the camera: whatever is asked for, the page gets a stream of a drawn canvas,
    // 640 by 480 pixels.
    navigator.mediaDevices.getUserMedia = async () => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 480 });
      const context = canvas.getContext('2d')!;
      // Drawn again and again because the stream delivers a new picture when the canvas is
      // painted. A single drawing could be over before the video element is watching.
      setInterval(() => {
        context.fillStyle = 'white';
        context.fillRect(0, 0, 640, 480);
        context.fillStyle = 'black';
        [...bars.replace(/\s/g, '')].forEach((bar, at) => {
          // The pattern has 95 modules of 4 pixels, 380 in all. From 130 they reach to 510, which
          // leaves the same white margin of 130 pixels on both sides.
          if (bar === '1') context.fillRect(130 + at * 4, 140, 4, 200);
        });
      }, 50);
      return canvas.captureStream();
    };
  });
  await open(app);
  await page.getByRole('button', { name: 'Kamera Aç' }).click();
  // The whole camera picture is shown, so that a label in the frame is in its middle.
  const [video, frame] = await page
    .locator('video')
    .evaluate(one =>
      [one, one.parentElement!].map(({ clientWidth, clientHeight }) => [clientWidth, clientHeight]),
    );
  expect(video).toEqual(frame);
  await expect(page.getByRole('button', { name: '8690123456789' })).toBeVisible();
});

test('a place chosen on the map is kept though the device’s own position arrives later', async ({ app }) => {
  const { page } = app;
  await page.addInitScript(() => {
    // Requests for the position are collected instead of answered. `findDevice` answers them
    // later, at the moment the test chooses, with a place that differs from the one picked on the
    // map.
    const asked: PositionCallback[] = [];
    navigator.geolocation.getCurrentPosition = done => void asked.push(done);
    const here = { coords: { latitude: 41.1, longitude: 29.1 } } as GeolocationPosition;
    Object.assign(globalThis, { findDevice: () => asked.forEach(done => void done(here)) });
  });
  await open(app);
  await page.getByRole('button', { name: 'Konum: Harita' }).click();
  await app.press('Konumum');
  await page.getByLabel('Konum ara').fill('ank');
  await page.getByRole('button', { name: 'Ankara' }).click();
  await expect(page.getByText('39.9334,32.8597')).toBeVisible();
  await page.evaluate(() => (globalThis as any).findDevice());
  // The late position has to get its chance to change the page before the place is saved;
  // otherwise the test could pass too early.
  await waitForRender(app);
  // More than one button can have this label, as the page beneath may have its own. The last one
  // belongs to the map.
  await page.getByRole('button', { name: 'Kaydet' }).last().click();
  // Latitude of the chosen place, written with a decimal comma. The device's position would have
  // given 41,1.
  await expect(page.getByLabel('X:')).toHaveValue('39,9334');
});

/** Adds a picture of one colour from the page of a record's photos. */
async function addPhoto({ page }: App, color: string) {
  const picture = await page.evaluate(fill => {
    const canvas = document.createElement('canvas');
    canvas.width = 1200;
    canvas.height = 800;
    const context = canvas.getContext('2d')!;
    context.fillStyle = fill;
    context.fillRect(0, 0, 1200, 800);
    return canvas.toDataURL().split(',')[1]!;
  }, color);
  await page.getByRole('button', { name: 'Fotoğraf Ekle' }).click();
  // The event is awaited before the click that causes it, so the file chooser can't be missed.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('button', { name: 'Kütüphaneden Seç' }).click(),
  ]);
  await chooser.setFiles({ name: 'a.png', mimeType: 'image/png', buffer: Buffer.from(picture, 'base64') });
}

test('photos of a record are added once though the answer was lost, reordered and deleted', async ({
  app,
}) => {
  const { page, server } = app;
  await open(app);
  await page.getByRole('button', { name: 'Fotoğraflar' }).click();
  await expect(page.getByText('Henüz fotoğraf yok.')).toBeVisible();

  const add = (color: string) => addPhoto(app, color);
  // With `exact`, place 1 doesn't also match the names of places from 10 on.
  const photo = (place: number) => page.getByRole('button', { name: `Fotoğraf ${place}`, exact: true });
  const picture = (place: number) => photo(place).locator('img').getAttribute('src');

  // The photo reaches the server but its answer is lost. The app has to find out that it was
  // stored and report success, not send it again.
  server.set({ fault: { method: 'sis_kayit_fotografi_ekle', kind: 'cut' } });
  await add('red');
  await expect(message(app)).toHaveText('Fotoğraf Eklendi');
  // If the photos can't be listed either, the app searches this one later, before sending it again.
  server.set({ fault: { method: 'sis_kayit_fotografi_ekle', kind: 'cut' } });
  server.set({ fault: { method: 'sis_kayit_fotografi_listele', kind: 'html' } });
  await add('green');
  // The app pauses before the next try.
  await expect(photo(2)).toBeVisible({ timeout: 15_000 });
  // A third photo would mean that green was sent twice.
  await expect(photo(3)).toBeHidden();

  const [red, green] = [await picture(1), await picture(2)];
  // The long press of 800 milliseconds picks the photo up, and the click on another one puts it
  // there. Red and green change places, which the comparison of their sources shows.
  await photo(1).click({ delay: 800 });
  await photo(2).click();
  await expect.poll(() => picture(1)).toBe(green);
  expect(await picture(2)).toBe(red);

  const remove = async (place: number) => {
    await photo(place).click();
    await page.getByRole('button', { name: 'Fotoğrafı Sil' }).click();
    // The question has a button with the same label as the one that opened it. The last one is the
    // confirmation.
    await page.getByRole('button', { name: 'Fotoğrafı Sil' }).last().click();
  };
  await remove(1);
  await expect(message(app)).toHaveText('Fotoğraf Silindi');
  expect(await picture(1)).toBe(red);

  // Transparent parts of a picture become white, not black.
  await add('transparent');
  await expect(photo(2)).toBeVisible();
  // Reads one pixel of the stored picture. `decode` waits until the image can be drawn. A new
  // canvas is transparent, so an opaque white pixel must come from the picture itself.
  const ground = await photo(2).evaluate(async button => {
    const image = button.querySelector('img')!;
    await image.decode();
    const context = document.createElement('canvas').getContext('2d')!;
    context.drawImage(image, 0, 0);
    return [...context.getImageData(9, 9, 1, 1).data];
  });
  expect(ground).toEqual([255, 255, 255, 255]);

  // The photo is deleted, but the answer is lost. The app must not say that it failed: the user would delete the next
  // photo.
  server.set({ fault: { method: 'sis_kayit_fotografi_sil', kind: 'cut' } });
  await remove(2);
  await expect(photo(2)).toBeHidden();
  await expect(message(app)).toHaveText('Fotoğraf Silindi');
});

test('with slow answers no wrong photo is deleted, and two photos moved quickly are both moved', async ({
  app,
}) => {
  const { page, server } = app;
  const colors = ['red', 'green', 'blue', 'black'];
  const record = { kayitturu: 'scf_stokkart', _key_kayit: 1 };
  await app.login();
  // Logs in at the server directly, past the page, to get a session with which the test can
  // prepare and read records.
  const { msg: session_id } = server.answerCall('login', { username: 'demo', password: 'demo' });
  const ask = (method: string, args: object = {}): any =>
    server.answerCall(`sis_kayit_fotografi_${method}`, {
      session_id,
      firma_kodu: 1,
      donem_kodu: 2,
      ...record,
      ...args,
    });
  // The names of the colours are stored in place of pictures. `stored` can then list the photos as
  // plain words, sorted by their order numbers 1 to 4.
  for (const [at, icerik] of colors.entries()) ask('ekle', { order_id: at + 1, icerik, ek_bilgi: '' });
  const stored = (): string[] =>
    ask('listele')
      .result.sort((a: any, b: any) => a.order_id - b.order_id)
      .map(({ aws_url }: any) => aws_url.split(',')[1]);
  const change = server.hold('sis_kayit_fotografi_guncelle');
  const remove = server.hold('sis_kayit_fotografi_sil');

  await app.openScreen('NuvImageManager', record);
  const photo = (place: number) => page.getByRole('button', { name: `Fotoğraf ${place}`, exact: true });
  // Exchanges places 1 and 2, then 3 and 4 while the answer to the first move is still held. From
  // red, green, blue, black this makes green, red, black, blue.
  for (const place of [1, 3]) {
    await photo(place).click({ delay: 800 });
    await photo(place + 1).click();
  }
  change();
  await expect.poll(stored, { timeout: 15_000 }).toEqual(['green', 'red', 'black', 'blue']);

  await app.openScreen('NuvImageManager', { ...record, isVisibleImageModal: true });
  // The first press asks and the second confirms. The deletion of green is now held at the server.
  await app.press('Fotoğrafı Sil', 'Fotoğrafı Sil');
  // The photo is still shown, so the user wants to delete it again.
  await app.press('Fotoğrafı Sil');
  const question = page.getByRole('button', { name: 'Vazgeç' }).filter({ visible: true });
  await expect(question).toBeVisible();
  remove();
  await expect(page.getByText('1 / 3')).toBeVisible();
  // When green is gone, red takes its place in the view. A question left open would now delete
  // red, so it has to disappear.
  await expect(question).toBeHidden();
  expect(stored()).toEqual(['red', 'black', 'blue']);
});

test('photos added without a network are sent after the app was restarted', async ({ app }) => {
  const { page, server } = app;
  // Counts the photos that were added with success. The code is compared as text, whether it
  // arrives as text or as a number.
  const stored = () => server.calls('sis_kayit_fotografi_ekle').filter(({ code }) => String(code) === '200');
  const waiting = page.getByRole('button', { name: /^Bağlantı gelince gönderilecek/ });
  await open(app);
  await page.getByRole('button', { name: 'Fotoğraflar' }).click();
  await expect(page.getByText('Henüz fotoğraf yok.')).toBeVisible();
  await page.context().setOffline(true);
  for (const [at, color] of ['red', 'green', 'blue'].entries()) {
    await addPhoto(app, color);
    await expect(waiting).toHaveCount(at + 1);
  }
  // A waiting photo can be removed.
  await waiting.nth(1).click();
  // Green is removed before it was ever sent, which leaves red and blue.
  await app.press('Sil');
  await expect(waiting).toHaveCount(2);

  await page.context().setOffline(false);
  // One of the two photos is stored without an answer right after the restart, when the app sends
  // what was waiting.
  server.set({ fault: { method: 'sis_kayit_fotografi_ekle', kind: 'cut' } });
  await app.login();
  // One success and not two: the photo whose answer was cut must not need another one. The two
  // photos listed below show that it did arrive.
  await expect.poll(() => stored().length, { timeout: 20_000 }).toBe(1);
  await app.openScreen('NuvImageManager', { _key_kayit: 1, kayitturu: 'scf_stokkart' });
  await expect(page.getByRole('button', { name: /^Fotoğraf \d$/ })).toHaveCount(2);
  await expect(waiting).toHaveCount(0);

  // On a slow connection a waiting photo is shown as being sent, not as if there was no network.
  server.hold('sis_kayit_fotografi_ekle');
  await addPhoto(app, 'black');
  await addPhoto(app, 'white');
  await expect(page.getByRole('button', { name: 'Gönderiliyor' })).toHaveCount(2);
});
