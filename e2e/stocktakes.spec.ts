import { barcode } from '../demo-server/inventedNames.ts';
import { type App, expect, test, waitUntilTouchable } from './app.ts';
import { waitForDraftAfter } from './commonSteps.ts';

/** A weighed label: so many grams of figs. */
const figsBarcode = (grams: number) => `2700042${String(grams).padStart(5, '0')}0`;
/** What is scanned in turn, and how much of it a code is. */
const GOODS: [code: (many: number) => string, amount?: number][] = [
  [() => barcode(1), 1],
  [() => barcode(4, 21), 1],
  [() => '10042', 1],
  [() => figsBarcode(1234), 1.234],
  [many => `${many} ${barcode(2)}`],
];
const LOTS = ['240115', '240116', '240117'];

const CODES = 25;

/** A count that others have begun, as the warehouse's worker goes on with it. */
async function openStocktake(app: App): Promise<void> {
  await app.login('depo');
  await app.openScreen('Scf2350');
  await app.page.getByTestId('SY000002').click();
}

test('a count by scanner: every code once and in order, and none twice when an answer is lost', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await page.getByText('Depo', { exact: true }).first().click();
  await page.getByText('Depo Sayımları').click();
  await page.getByRole('button', { name: 'Sayım Fişi Ekle' }).click();
  await expect(page.getByTestId('fisno')).toHaveValue('SY000004');
  await page.getByTestId('aciklama').fill('Koridor B');
  await page.getByTestId('Kaydet').click();
  await page.getByTestId('SY000004').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();

  const adds = () =>
    server.calls('scf_sayimfisi_kalemi_ekle').map(call => (call.args.kart as any).sayimmiktari);
  server.set({ fault: { method: 'scf_*', kind: 'slow', ms: 300, times: 0 } });
  for (let n = 1; n <= CODES; n++) {
    await app.scan(`${n} ${barcode(1 + (n % 20))}`);
    // Five a second, as people scan.
    await page.waitForTimeout(200);
  }
  await expect.poll(() => adds().length, { timeout: CODES * 400 + 5000 }).toBe(CODES);
  expect(adds()).toEqual(Array.from({ length: CODES }, (_, at) => String(at + 1)));
  await expect(page.getByText('Gönderiliyor')).toBeHidden();

  server.set({ clearSettings: true });
  server.set({ fault: { method: 'scf_sayimfisi_kalemi_ekle', kind: 'cut' } });
  await app.scan(`60 ${barcode(29)}`);
  // The count itself tells that it is in.
  await expect(page.getByRole('button', { name: /^60\s*Adet/ })).toBeVisible();

  server.set({ fault: { method: 'scf_sayimfisi_kalemi_ekle', kind: 'cut' } });
  server.set({ fault: { method: 'scf_sayimfisi_kalemi_listele', kind: 'failed', times: 0 } });
  await app.scan(`7 ${barcode(30)}`);
  const look = page.getByRole('button', { name: /Sayıldı mı, bak/ });
  await expect(look).toBeVisible();
  expect(adds()).toEqual(['60', '7']);
  server.set({ clearSettings: true });
  await look.click();
  await expect(page.getByText('bu fişte şu an 7 sayılmış')).toBeVisible();
  await page.getByText('Eklenmiş', { exact: true }).click();
  await expect(page.getByRole('alert')).toHaveCount(0);
  expect(adds()).toEqual([]);
});

test('quantities typed after each scan are counted on a slow line as they were typed, also the last one, before leaving', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  server.set({ fault: { method: 'scf_*', kind: 'slow', ms: 1000, times: 0 } });
  const type = async (digits: string) => {
    for (const digit of digits) {
      await page.getByTestId(digit).click();
      // As fast as a thumb is.
      await page.waitForTimeout(150);
    }
  };
  const counted = () =>
    Map.groupBy(
      server.calls('scf_sayimfisi_kalemi_ekle').map(call => call.args.kart as any),
      kart => String(kart._key_scf_stokkart),
    );
  const typed = ['12', '34', '56', '78'];
  for (const [at, digits] of typed.entries()) {
    await app.scan(barcode(11 + at));
    await type(digits[0]!);
    // The goods before get in between the two digits. On a busy machine the first one may be counted by itself, too.
    await expect.poll(() => counted().size).toBeGreaterThanOrEqual(at);
    await type(digits[1]!);
  }
  // What stands there counts by itself, and goes on with the next digit.
  await expect(page.getByRole('status').getByText('Adet')).toBeVisible({ timeout: 15_000 });
  await expect(page.getByText('Gönderiliyor')).toBeHidden({ timeout: 15_000 });
  await type('9');
  await page.getByRole('button', { name: 'Geri' }).first().click();
  await expect(page.getByTestId('SY000003')).toBeVisible();
  expect(
    [...counted().values()].map(own => own.reduce((sum, kart) => sum + Number(kart.sayimmiktari), 0)),
  ).toEqual([12, 34, 56, 789]);
});

test('the keys stay under the thumb that types a quantity while a code is refused and the connection goes', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await app.scan(barcode(11));
  await expect(page.getByText('Fotokopi Kağıdı A3')).toBeVisible();
  await waitUntilTouchable(page);
  const keys = await Promise.all(['3', '4', '5'].map(key => page.getByTestId(key).boundingBox()));
  const press = (at: number) => page.mouse.click(keys[at]!.x + 20, keys[at]!.y + 20);

  server.set({ fault: { method: 'scf_*', kind: 'slow', ms: 500, times: 0 } });
  await app.scan('8690000000017', barcode(12));
  await press(0);
  await expect(page.getByRole('alert')).toContainText('bulunamadı');
  await press(1);
  await page.context().setOffline(true);
  await app.scan(barcode(13));
  await press(0);
  await expect(page.getByText(/^Bağlantı yok/)).toBeVisible();
  await press(2);
  await expect(page.getByRole('status').getByText('35')).toBeVisible();
  await page.context().setOffline(false);
  await expect(page.getByRole('button', { name: /A5.*34/ })).toBeVisible({ timeout: 20_000 });
});

for (const [width, height] of [
  [360, 568],
  [960, 600],
] as const)
  test(`${width} × ${height}: after a refused code each quantity is typed as before, also when one comes back`, async ({
    app,
  }) => {
    const { page, server } = app;
    await page.setViewportSize({ width, height });
    await openStocktake(app);
    await app.scan(barcode(11));
    const place = await page.getByTestId('1').boundingBox();
    const typeTwelve = async (code: string, name: string) => {
      await app.scan(code);
      await expect(page.getByRole('status').getByText(name)).toBeVisible();
      // The runner would scroll to get its own taps through.
      await waitUntilTouchable(page);
      await app.press('1', '2');
      expect(await page.getByTestId('1').boundingBox()).toEqual(place);
      await expect(page.getByText('8690000000017 × 1')).toBeInViewport({ ratio: 1 });
    };
    await app.scan('8690000000017');
    await typeTwelve(barcode(12), 'A5');
    await app.press('Geri');
    await page.getByText('Yine de Çık').click();
    await page.getByTestId('SY000002').click();
    await typeTwelve(barcode(13), 'Stick');
    const adds = () =>
      server.calls('scf_sayimfisi_kalemi_ekle').map(call => Number((call.args.kart as any).sayimmiktari));
    await expect.poll(adds, { timeout: 15_000 }).toEqual([1, 1, 11, 1, 11]);
  });

test('lines taken over from another count are seen at once, and come twice only if somebody wants that', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await page.getByText('Depo', { exact: true }).first().click();
  await page.getByText('Depo Sayımları').click();
  await page.getByTestId('SY000002').click();
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await expect(page.getByTestId('KRT-009')).toBeVisible();
  const takeOver = async () => {
    await page.getByRole('button', { name: 'Başka Sayımdan Aktar' }).click();
    await page.getByRole('checkbox', { name: /SY000003/ }).click();
    await page.getByRole('button', { name: /^Tamam/ }).click();
    await expect(page.getByRole('dialog')).toContainText('SY000003 · Mağaza');
    await page.getByText('Yine de Aktar', { exact: true }).click();
  };
  await takeOver();
  await expect(page.getByTestId('KRT-011')).toBeVisible();
  // A second time would double them.
  await takeOver();
  await expect(page.getByRole('dialog')).toContainText('Kalemler Zaten Var');
  await page.getByText('Vazgeç', { exact: true }).click();
  expect(server.calls('scf_sayimfisi_depo_sayimi_aktar')).toHaveLength(1);
});

test('codes that wait when the app is killed are counted at the next visit, each once', async ({ app }) => {
  const { page, server } = app;
  const openStocktake = async () => {
    await app.login('depo');
    await page.getByText('Depo', { exact: true }).first().click();
    await page.getByText('Depo Sayımları').click();
    await page.getByTestId('SY000002').click();
    await expect(page.getByTestId('barkod-input')).toBeFocused();
  };
  await openStocktake();
  server.set({ fault: { method: 'scf_sayimfisi_kalemi_ekle', kind: 'silent' } });
  for (const many of [2, 3, 4]) await waitForDraftAfter(app, () => app.scan(`${many} ${barcode(many)}`));
  await expect.poll(() => server.calls('scf_sayimfisi_kalemi_ekle').length).toBe(1);
  await expect(page.getByText('+2')).toBeVisible();
  await openStocktake();
  // The first one was on its way: the count tells that it isn't in.
  await expect(page.getByRole('button', { name: /Tekrar gönder/ })).toBeVisible();
  await expect
    .poll(() => server.calls('scf_sayimfisi_kalemi_ekle').map(call => (call.args.kart as any).sayimmiktari))
    .toEqual(['2', '3', '4']);
});

test('codes that were being collected, and goods that were being picked, when the app was killed are there again with their count', async ({
  app,
}) => {
  const { page, server } = app;
  const openStocktake = async () => {
    await app.login('depo');
    await app.openScreen('Scf2350');
    await page.getByTestId('SY000002').click();
  };
  await openStocktake();
  await app.press('Diğer');
  await page
    .getByTestId('Toplu Barkod')
    .or(page.getByText('Toplu Barkod', { exact: true }))
    .last()
    .click();
  await expect(page.getByTestId('toplu-input')).toBeFocused();
  for (const code of [barcode(1), `5 ${barcode(2)}`]) await waitForDraftAfter(app, () => app.scan(code));
  await expect(page.getByText(barcode(2))).toBeVisible();
  await openStocktake();
  await page.getByText(barcode(2)).click();
  await page.getByText('Miktar', { exact: true }).last().click();
  await app.press('7', 'Tamam');
  await page.getByTestId('Kaydet').click();
  const added = () =>
    server.calls('scf_sayimfisi_kalemi_ekle').map(call => (call.args.kart as any).sayimmiktari);
  await expect.poll(added).toEqual(['1', '7']);

  await app.press('Stok Listesi');
  await page.getByText('KRT-005', { exact: true }).click();
  await waitForDraftAfter(app, () => page.getByRole('textbox', { name: 'Miktar' }).fill('77'));
  await openStocktake();
  await expect(page.getByRole('textbox', { name: 'Miktar' })).toHaveValue('77,00');
  await app.press('Tamam (1)');
  await expect.poll(added).toEqual(['1', '7', '77']);
});

test('whoever looks at the lines and scans on counts on, in the way that was chosen before', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByTestId('barkod-turu-degistir').click();
  await page.getByText('Seri-Lot').click();
  await page.getByTestId('seri-lot-selection').click();
  await app.scan('240115');
  await expect(page.getByText('Beyaz Peynir')).toBeVisible();
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await expect(page.getByTestId('OZL-LOT')).toBeVisible();
  await app.scan('240116');
  await expect(page.getByText('Beyaz Peynir')).toHaveCount(2);
  // It is named before it is in.
  const counted = () =>
    server
      .calls('scf_sayimfisi_kalemi_serilot_ekle')
      .map(({ args: { kart } }: any) => [kart.islemturu, kart.serino1]);
  await expect.poll(counted).toEqual([
    ['LOT', '240115'],
    ['LOT', '240116'],
  ]);
});

test('the lines also show what was still on its way when they were opened', async ({ app }) => {
  const { page, server } = app;
  await openStocktake(app);
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  const go = server.hold('scf_sayimfisi_kalemi_ekle');
  await app.scan(barcode(34));
  await app.press('5');
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await expect(page.getByText('Yüklendi').last()).toBeVisible();
  go();
  // They stay in front when the quantity goes out: the keys would lie under the next tap.
  await expect(page.getByTestId('GDA-034')).toContainText('5,00');
});

test('a quantity is corrected on a keyboard, too; what is scanned meanwhile is a code of its own', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  const adds = () =>
    server.calls('scf_sayimfisi_kalemi_ekle').map(call => Number((call.args.kart as any).sayimmiktari));
  await app.scan(barcode(11));
  await page.getByRole('button', { name: /^1\s*Adet/ }).click();
  const number = page.getByTestId('numarator');
  await page.keyboard.type('2,5', { delay: 120 });
  await expect(number).toHaveText('2,5');
  await app.scan(barcode(12));
  await expect.poll(adds).toEqual([1, 1]);
  await expect(number).toHaveText('2,5');
  // By hand: Return comes after a while.
  await page.waitForTimeout(200);
  await page.keyboard.press('Enter');
  await expect.poll(adds).toEqual([1, 1, 1.5]);
  await expect(page.getByRole('dialog')).toBeHidden();
});

test('two taps count the stock that is shown, and not the next one, which moves under the finger', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByRole('switch', { name: 'Hızlı Say' }).click();
  await app.scan(barcode(11), barcode(12));
  await expect(page.getByTestId('depo-sayim-ekle-btn')).toHaveCount(2);
  await page.getByTestId('depo-sayim-ekle-btn').first().dblclick();
  await expect(page.getByText('KRT-012', { exact: true })).toBeVisible();
  await expect(page.getByText('KRT-011 - Fotokopi Kağıdı A3')).toBeVisible();
  expect(server.calls('scf_sayimfisi_kalemi_ekle')).toHaveLength(1);
  // However many goods stand there, a code that is none is seen.
  await app.scan(barcode(13), `8690000000017`);
  await expect(page.getByRole('alert')).toBeInViewport({ ratio: 1 });
});

test('a line that is mended keeps what a colleague counts there meanwhile, unless somebody wants that', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await page.getByTestId('KRT-004').click();
  await app.press('Düzenle');
  await page.getByTestId('deposayim-kalem-miktar').click();
  await app.press('1', '5', '0', 'Tamam');

  const session_id = server.answerCall('login', { username: 'demo', password: 'demo' }).msg;
  const ask = (method: string, args: object) =>
    server.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args }).result as any;
  const filters = [{ field: 'stokkodu', operator: '=', value: 'KRT-004' }];
  const line = ask('scf_sayimfisi_kalemi_listele', { filters }).at(-1);
  ask('scf_sayimfisi_kalemi_ekle', { kart: { ...line, sayimmiktari: '3' } });

  await page.getByTestId('Kaydet').click();
  await expect(page.getByText('şu anki miktar: 143')).toBeVisible();
  await app.press('Düzenlemeye Dön');
  expect(server.calls('scf_sayimfisi_kalemi_guncelle')).toEqual([]);
});

test('goods that are scanned while a mended line is still being stored are counted', async ({ app }) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await page.getByTestId('KRT-004').click();
  await app.press('Düzenle');
  await page.getByTestId('deposayim-kalem-miktar').click();
  await app.press('1', '5', '0', 'Tamam');
  const go = server.hold('scf_sayimfisi_kalemi_guncelle');
  await page.getByTestId('Kaydet').click();
  await expect(page.getByTestId('form-saving')).toBeVisible();
  await app.scan(`3 ${barcode(12)}`);
  go();
  await expect
    .poll(() => server.calls('scf_sayimfisi_kalemi_ekle').map(call => (call.args.kart as any).sayimmiktari))
    .toEqual(['3']);
});

test('a counted line is removed with what is there by now, after a question that says so', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await expect(page.getByTestId('KRT-004')).toContainText('140');
  const session_id = server.answerCall('login', { username: 'demo', password: 'demo' }).msg;
  const ask = (method: string, args: object) =>
    server.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args }).result as any;
  const filters = [{ field: 'stokkodu', operator: '=', value: 'KRT-004' }];
  const line = ask('scf_sayimfisi_kalemi_listele', { filters }).at(-1);
  ask('scf_sayimfisi_kalemi_ekle', { kart: { ...line, sayimmiktari: '40' } });

  await page.getByTestId('KRT-004').click();
  await app.press('Sil');
  await expect(page.getByRole('dialog')).toContainText('180');
  await app.press('Vazgeç');
  await expect(page.getByTestId('KRT-004')).toContainText('180');
  expect(server.calls('scf_sayimfisi_kalemi_sil')).toEqual([]);
});

test('a code that a scanner inserts at once while a question stands is counted, and its return key is no answer', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await page.getByTestId('KRT-004').click();
  await app.press('Sil');
  await expect(page.getByRole('dialog')).toContainText('140');
  const insert = async (code: string) => {
    await page.keyboard.insertText(code);
    await page.keyboard.press('Enter');
  };
  await insert(barcode(12));
  await insert(barcode(13));
  await expect.poll(() => server.calls('scf_sayimfisi_kalemi_ekle').length).toBe(2);
  await expect(page.getByRole('dialog')).toContainText('140');
  expect(server.calls('scf_sayimfisi_kalemi_sil')).toEqual([]);
  // By itself, and after a moment, it is one.
  await page.waitForTimeout(700);
  await page.keyboard.press('Enter');
  await expect.poll(() => server.calls('scf_sayimfisi_kalemi_sil').length).toBe(1);
});

test('what was read into a line goes with it: a correction would make less than nothing of it', async ({
  app,
}) => {
  const { page } = app;
  await openStocktake(app);
  await app.scan(barcode(12), barcode(11));
  await expect(page.getByText('Fotokopi Kağıdı A3')).toBeVisible();
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await page.getByTestId('KRT-011').click();
  await app.press('Sil');
  await page.getByRole('dialog').getByText('Sil', { exact: true }).last().click();
  await expect(page.getByTestId('KRT-011')).toBeHidden();
  await page.getByRole('tab', { name: 'GENEL' }).click();
  await expect(page.getByText('Fotokopi Kağıdı A5')).toBeVisible();
  await expect(page.getByText('Fotokopi Kağıdı A3')).toBeHidden();
});

test('a count that opens slowly gets all that was read meanwhile', async ({ app }) => {
  const { page, server } = app;
  await app.login('depo');
  await app.openScreen('Scf2350');
  const go = server.hold('scf_sayimfisi_getir');
  await page.getByTestId('SY000002').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  for (const many of [2, 3, 4]) await app.scan(`${many} ${barcode(many)}`);
  await expect(page.getByText('+2')).toBeVisible();
  expect(server.calls('scf_sayimfisi_kalemi_ekle')).toEqual([]);
  go();
  await expect
    .poll(() => server.calls('scf_sayimfisi_kalemi_ekle').map(call => (call.args.kart as any).sayimmiktari))
    .toEqual(['2', '3', '4']);
});

test('a row of serials is read with a scanner alone, end by end, and counted by one touch', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByTestId('barkod-turu-degistir').click();
  await page.getByText('Seri Aralık').click();
  await expect(page.getByRole('textbox', { name: 'Seri Aralık İlk' })).toBeFocused();
  // The trigger was pulled twice on the first one.
  await app.scan('BO20261001', 'BO20261001', 'BO20261003');
  await app.press('Ekle');
  await expect(page.getByText('BO20261001 - BO20261003', { exact: true })).toBeVisible();
  expect(server.calls('scf_sayimfisi_kalemi_serilot_ekle').map(call => call.args.kart)).toMatchObject([
    { serino1: 'BO20261001', serino2: 'BO20261003' },
  ]);
  await expect(page.getByRole('textbox', { name: 'Seri Aralık İlk' })).toBeFocused();
});

test('300 codes of all kinds at five a second through two dead spots: each once, with its own quantity', async ({
  app,
}) => {
  test.setTimeout(300_000);
  const { page, server } = app;
  await app.login('depo');
  await app.openScreen('Scf2350');
  await page.getByTestId('SY000003').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();
  server.set({ fault: { method: 'scf_*', kind: 'slow', ms: 300, times: 0 } });

  const plan: string[] = [];
  async function scan(text: string, amount: number, lot = '') {
    // Five a second.
    const next = page.waitForTimeout(200);
    plan.push(`${lot} ${amount}`);
    await app.scan(text);
    await next;
  }
  async function walk(from: number, to: number, one: (n: number) => Promise<void>) {
    for (let n = from; n < to; n++) {
      // Behind the steel racks there is no network.
      if (n === from + 40) await page.context().setOffline(true);
      if (n === from + 60) await page.context().setOffline(false);
      await one(n);
    }
  }
  await walk(0, 200, async n => {
    const [code, amount] = GOODS[n % GOODS.length]!;
    const many = (n % 80) + 2;
    await scan(code(many), amount ?? many);
  });
  /** What was cut off on its way to the server isn't in: the app says so, and one touch sends it again. */
  async function idle() {
    const again = page.getByRole('button', { name: /Tekrar gönder/ });
    do {
      await expect(page.getByText(/^(Gönderiliyor|Bekliyor)/)).toHaveCount(0, { timeout: 120_000 });
      if (await again.count()) await again.first().click();
    } while (await again.count());
  }
  await idle();
  await page.getByTestId('barkod-turu-degistir').click();
  await page.getByText('Seri-Lot').click();
  await page.getByTestId('seri-lot-selection').click();
  await walk(200, 300, async n => {
    const lot = LOTS[n % LOTS.length]!;
    const many = n % 4 ? 1 : n;
    await scan(many === 1 ? lot : `${many} ${lot}`, many, lot);
  });
  await idle();

  // What was on its way when the network went has been found: nobody is asked.
  await expect(page.getByRole('alert')).toHaveCount(0);
  const sent = server
    .calls('scf_sayimfisi_kalemi_*ekle')
    .map(({ args }) => args.kart as any)
    .map(kart => `${kart.serino1 ?? ''} ${Number(kart.sayimmiktari)}`);
  expect(sent.sort()).toEqual(plan.sort());
});

test('where nobody answers a line opens at once, and so does the choice of what is scanned', async ({
  app,
}) => {
  const { page, server } = app;
  await openStocktake(app);
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await expect(page.getByTestId('KRT-004')).toBeVisible();
  server.set({ fault: { kind: 'silent', times: 0 } });
  await page.getByTestId('KRT-004').click();
  await app.press('Düzenle');
  await expect(page.getByTestId('deposayim-kalem-miktar')).toContainText('140');
  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: 'GENEL' }).click();
  await page.getByTestId('barkod-turu-degistir').click();
  await expect(page.getByText('Seri Aralık')).toBeVisible();
});
