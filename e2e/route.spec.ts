import { expect, test } from './app.ts';

test.use({ permissions: ['geolocation'], geolocation: { latitude: 40.99, longitude: 29.03 } });

test('a route day through dead spots: every record once, no note lost', async ({ app, context }) => {
  const { page, server } = app;
  const tap = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  const sent = () =>
    server.calls('dag_rota_ziyaret_ekle').map(({ args }: any) => [args.kart.islemturu, args.kart.note]);
  const note = page.getByLabel('Ziyaret Notu');

  await app.login();
  await page.getByText('Cari Hesaplar').click();
  await page.getByText('Günlük Rota').click();
  await tap('Güne Başla');
  await note.fill('Yedek lastik yok');
  server.set({ fault: { method: 'dag_rota_ziyaret_ekle', kind: 'cut' } });
  await tap('Tamam');
  // The answer was lost: it is looked for at once.
  await expect(page.getByText('Gün Başladı')).toBeVisible();

  await page.getByRole('button', { name: /Arka kapıdan teslim/ }).click();
  await tap('Ziyarete Başla');
  await tap('Evet');
  await tap('Tahsilat');
  await page.getByLabel('Tutar').fill('250');
  server.set({ fault: { method: 'dag_rota_ziyaret_ekle', kind: 'refused', text: 'Sunucu meşgul.' } });
  await tap('Kaydet');
  await tap('Tamam');
  await tap('Vazgeç');
  await expect(page.getByRole('alert')).toContainText('Gönderilmeyen ziyaret kaydı: 1');

  await tap('Ziyareti Bitir');
  await note.fill('Stokları dolu');
  await context.setOffline(true);
  await tap('Evet');
  await expect(page.getByRole('alert').last()).toContainText('Kayıt gönderilmedi');
  await tap('Hayır');
  await expect(page.getByRole('button', { name: 'Ziyareti Bitir' })).toBeVisible();
  await context.setOffline(false);
  await tap('Ziyareti Bitir');
  await expect(note).toHaveValue('Stokları dolu');
  await tap('Evet');
  await expect(page.getByText(/Ziyaret bitti/)).toBeVisible();

  await tap('Günü Bitir');
  await tap('Tamam');
  await tap('Tamam');
  await expect(page.getByText('Gün Bitti')).toBeVisible();
  expect(sent()).toEqual([
    ['7', 'Yedek lastik yok'],
    ['8', ''],
    ['3', ''],
    ['3', ''],
    ['10', 'Stokları dolu'],
    ['11', ''],
  ]);
});
