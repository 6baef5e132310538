import { barcode } from '../demo-server/names.ts';
import { expect, test } from './app.ts';

const CODES = 25;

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
    await page.keyboard.type(`${n} ${barcode(1 + (n % 20))}\n`);
    await page.waitForTimeout(200);
  }
  await expect.poll(() => adds().length, { timeout: CODES * 400 + 5000 }).toBe(CODES);
  expect(adds()).toEqual(Array.from({ length: CODES }, (_, at) => String(at + 1)));
  await expect(page.getByText('Gönderiliyor')).toBeHidden();

  server.set({ clear: true });
  server.set({ fault: { method: 'scf_sayimfisi_kalemi_ekle', kind: 'cut' } });
  await page.keyboard.type(`7 ${barcode(30)}\n`);
  await page.getByRole('button', { name: /Sayıldı mı, bak/ }).click();
  await expect(page.getByText('bu fişte şu an 7 sayılmış')).toBeVisible();
  await page.getByText('Eklenmiş', { exact: true }).click();
  await expect(page.getByRole('alert')).toHaveCount(0);
  expect(adds()).toEqual(['7']);
});

test('lines taken over from another count are seen at once', async ({ app }) => {
  const { page } = app;
  await app.login();
  await page.getByText('Depo', { exact: true }).first().click();
  await page.getByText('Depo Sayımları').click();
  await page.getByTestId('SY000002').click();
  await page.getByRole('tab', { name: 'KALEMLER' }).click();
  await expect(page.getByTestId('KRT-009')).toBeVisible();
  await page.getByRole('button', { name: 'Başka Sayımdan Aktar' }).click();
  await page.getByRole('checkbox', { name: /SY000003/ }).click();
  await page.getByRole('button', { name: /^Tamam/ }).click();
  await expect(page.getByTestId('KRT-011')).toBeVisible();
});

test('codes that wait when the app is killed are counted at the next visit, each once', async ({ app }) => {
  const { page, server } = app;
  const openCount = async () => {
    await app.login('depo');
    await page.getByText('Depo', { exact: true }).first().click();
    await page.getByText('Depo Sayımları').click();
    await page.getByTestId('SY000002').click();
    await expect(page.getByTestId('barkod-input')).toBeFocused();
  };
  await openCount();
  server.set({ fault: { method: 'scf_sayimfisi_kalemi_ekle', kind: 'silent' } });
  for (const many of [2, 3, 4]) await page.keyboard.type(`${many} ${barcode(many)}\n`);
  await expect.poll(() => server.calls('scf_sayimfisi_kalemi_ekle').length).toBe(1);
  await expect(page.getByText('+2')).toBeVisible();
  await openCount();
  // The first one was on its way: only a look can tell whether it got in.
  await expect(page.getByRole('button', { name: /Sayıldı mı, bak/ })).toBeVisible();
  await expect
    .poll(() => server.calls('scf_sayimfisi_kalemi_ekle').map(call => (call.args.kart as any).sayimmiktari))
    .toEqual(['2', '3', '4']);
});

test('a row of serials is read with a scanner alone, end by end, and counted by one touch', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('depo');
  await app.open('Scf2350');
  await page.getByTestId('SY000002').click();
  await page.getByTestId('barkod-turu-degistir').click();
  await page.getByText('Seri Aralık').click();
  await expect(page.getByRole('textbox', { name: 'Seri Aralık İlk' })).toBeFocused();
  // The trigger was pulled twice on the first one.
  await page.keyboard.type('BO20261001\nBO20261001\nBO20261003\n');
  await app.press('Ekle');
  await expect(page.getByText('BO20261001 - BO20261003', { exact: true })).toBeVisible();
  expect(server.calls('scf_sayimfisi_kalemi_serilot_ekle').map(call => call.args.kart)).toMatchObject([
    { serino1: 'BO20261001', serino2: 'BO20261003' },
  ]);
  await expect(page.getByRole('textbox', { name: 'Seri Aralık İlk' })).toBeFocused();
});
