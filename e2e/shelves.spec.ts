import { barcode } from '../demo-server/names.ts';
import { expect, test } from './app.ts';

test('goods that leave their shelf are invoiced once, also when the answer is lost', async ({ app }) => {
  const { page, server } = app;
  await app.login('depo');
  await app.open('Scf2210');
  await page.getByTestId('IR000001').click({ delay: 900 });
  await page.getByTestId('Raf Yeri Fişi Oluştur').click();
  await page.getByTestId('baslat').click();

  await page.getByTestId('barkod-input').waitFor();
  await page.keyboard.type(`${barcode(21)}\n`);
  await expect(page.getByText('Çay 5 kg')).toBeVisible();
  // The shelf is read like the goods.
  await page.keyboard.type('B-02-01\n');
  await expect(page.getByTestId('rafyeri')).toHaveValue('B-02-01');
  await page.getByTestId('isleme-ekle').click();
  await expect(page.getByText('Çay 5 kg x 5 x B-02-01')).toBeVisible();

  const close = page.getByRole('button', { name: 'Fişi Kapat' });
  server.set({ fault: { method: 'scf_irsaliye_faturalandir', kind: 'cut' } });
  await close.click();
  await page.getByTestId('Kaydet').click();
  await expect(page.getByText(/kayıt yapılmış olabilir/).first()).toBeVisible();
  await page.keyboard.press('Escape');

  await close.click();
  await expect(page.getByText(/belgesi daha önce oluşturulmuş/)).toBeVisible();
  await page.getByText('Kapat', { exact: true }).click();
  await page.getByText('Hayır', { exact: true }).click();
  await expect(page.getByTestId('IR000001')).toBeVisible();
  expect(server.calls('scf_irsaliye_faturalandir')).toHaveLength(1);
});

test('goods onto shelves at five codes a second: each is booked once, in order, on its own shelf', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('depo');
  await app.open('Scf7100');
  await page.getByTestId('action-button').click();
  await page.getByTestId('Raf Giriş Fişi').click();
  await page.getByRole('combobox', { name: 'Belge Türü' }).click();
  await page.getByText('Belgesiz', { exact: true }).click();
  await page.getByTestId('baslat').click();
  await expect(page.getByTestId('barkod-input')).toBeFocused();

  server.set({ fault: { method: 'scf_*', kind: 'slow', ms: 300, times: 0 } });
  const shelves = ['A-01-01', 'B-02-03'];
  for (let n = 1; n <= 9; n++)
    for (const code of [barcode(n), shelves[n % 2], shelves[n % 2]]) {
      await page.keyboard.type(`${code}\n`);
      await page.waitForTimeout(200);
    }
  const booked = () => server.calls('scf_rafyeri_fisi_guncelle').map(call => call.args.kart as any);
  await expect.poll(() => booked().length, { timeout: 30_000 }).toBe(9);
  expect(booked().map(kart => kart.serilot)).toEqual(Array.from({ length: 9 }, (_, n) => barcode(n + 1)));
  const [second, first] = new Set(booked().map(kart => kart._key_scf_rafyeri));
  expect(booked().map(kart => kart._key_scf_rafyeri)).toEqual(
    Array.from({ length: 9 }, (_, n) => (n % 2 ? first : second)),
  );
  await expect(page.getByText(/Gönderiliyor|Sırada/)).toBeHidden();
});

test('labels: the design that was chosen last is there again', async ({ app }) => {
  const { page, server } = app;
  await app.login('depo');
  await app.open('Etk1202');
  for (const design of ['Termal 50x30', 'Raf Etiketi 3x8']) {
    await page.getByRole('button', { name: 'Etiket Tasarımı: Ara' }).click();
    await page.getByTestId(design).click();
    await expect(page.getByTestId('tasarim')).toHaveValue(design);
  }
  await expect.poll(() => server.calls('sis_kullanici_tercihi_guncelle').length).toBe(1);
  await page.keyboard.press('Escape');
  await expect(page.getByTestId('tasarim')).toBeHidden();
  await app.open('Etk1202');
  await expect(page.getByTestId('tasarim')).toHaveValue('Raf Etiketi 3x8');
  for (let n = 0; n < 2; n++) await page.keyboard.type(`${barcode(4)}\n`);
  await expect(page.getByText('Basılacak Etiket Sayısı: 2')).toBeVisible();
  await page.getByTestId('Kaydet').click();
  await expect.poll(() => server.calls('etk_etiket_hazirla').map(call => call.code)).toEqual([200]);
});
