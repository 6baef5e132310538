import { type App, expect, test } from './app.ts';

/** The row's menu, as whoever finds no swipe opens it. */
const choose = async (app: App, row: string, entry: string) => {
  await app.page.getByTestId(row).filter({ visible: true }).click({ button: 'right' });
  await app.press(entry);
};

test('a guest comes, gets a room that is free, pays in dollars and leaves, though answers are lost', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login('onburo');
  await page.getByText('Otel', { exact: true }).click();
  await page.getByText('Rezervasyon Listesi').click();
  await choose(app, '10023', 'Check-in Yap');
  await app.press('Evet');
  await expect(page.getByTestId('10023')).toBeHidden();

  await app.press('Geri');
  await page.getByText('Konaklama Listesi').click();
  server.set({ fault: { method: 'ote_rezervasyonkarti_guncelle_basit', kind: 'cut', times: 1 } });
  await app.press('Oda Değiştir');
  await page.getByTestId('10003').filter({ visible: true }).click();
  await page.getByTestId('506').click();
  await expect(page.getByLabel('Yeni Oda')).toHaveValue('506');
  await app.press('Kaydet', 'Tamam');
  await expect(page.getByTestId('10003')).toContainText('506');

  await choose(app, '10003', 'Check Out Yap');
  await app.press('Check Out Yap');
  await expect(page.getByRole('alert')).toContainText('Kalan bakiye 0 olmadan');
  await page.getByText('Ödemeler', { exact: true }).last().click();
  await app.press('YENİ EKLE');
  await page.getByLabel('Döviz').click();
  await page.getByText('USD', { exact: true }).click();
  await page.getByLabel('Ödeme Planı').click();
  await page.getByText('03 (NAKIT)').click();
  await app.press('Kaydet');
  // What the guest has paid is no longer open; the rest is the agency's.
  await expect(page.getByText('500,00 TL', { exact: true }).first()).toBeVisible();
  await app.press('Bakiyeleri Kapat', 'Tamam');
  await expect(page.getByText('0,00 TL', { exact: true })).toBeVisible();

  server.set({ fault: { method: 'ote_cout_yap', kind: 'cut', times: 1 } });
  await app.press('Check Out Yap', 'Evet', 'Vazgeç');
  await expect(page.getByTestId('10003')).toBeHidden();
  const [sent, ...again] = server.calls('ote_cout_yap');
  expect(again).toEqual([]);
  const { __hareketler } = sent!.args.kart as { __hareketler: Record<string, string>[] };
  const received = __hareketler.filter(move => move.fisturu === 'OTAH');
  expect(received.map(move => Number(move.yereltutar))).toEqual([880, 0]);
});
