import { expect, test } from './app.ts';
import { untilKept } from './roads.ts';

test("a member's server is stopped and started, one thing at a time, and then seen as it is", async ({
  app,
  page,
  server,
}) => {
  await app.login();
  await app.press('Bayi', 'Üyeler');
  await page.getByRole('button', { name: /^uye005/ }).click();
  await app.press('Durdur', 'Hayır');
  expect(server.calls('nuv_sunucu_*')).toHaveLength(0);

  server.set({ fault: { method: 'nuv_sunucu_durdur', kind: 'slow', ms: 1500 } });
  await app.press('Durdur', 'Evet');
  await expect(page.getByText(/^Sunucu durdurma işlemi/)).toBeVisible();
  await expect(page.getByRole('button', { name: 'Başlat', exact: true })).toHaveCount(0);
  await app.press('Sunucu Durumu');
  await expect(page.getByText('Durduruldu')).toBeVisible();
  await app.press('Geri');

  server.set({ fault: { method: 'nuv_sunucu_durdur', kind: 'refused', text: 'Sunucu zaten durmuş.' } });
  await app.press('Durdur & Başlat', 'Evet');
  await expect(page.getByText('Sunucu zaten durmuş.')).toBeVisible();
  await app.press('Tamam', 'Sunucu Durumu');
  await expect(page.getByText('Çalışıyor')).toBeVisible();
});

test('whoever leaves during a restart finds it going on, and starts the server at the next login', async ({
  app,
  page,
  server,
}) => {
  await app.login();
  await app.press('Bayi', 'Üyeler');
  const member = page.getByRole('button', { name: /^uye003/ });
  await member.click();
  server.set({ fault: { method: 'nuv_sunucu_durdur', kind: 'slow', ms: 8000 } });
  await app.press('Durdur & Başlat', 'Evet', 'Geri');
  await member.click();
  await expect(page.getByText(/^Sunucu durdurma işlemi/)).toBeVisible();
  await expect(page.getByRole('button', { name: 'Durdur & Başlat' })).toHaveCount(0);

  await app.login();
  await expect(page.getByText(/Şimdi başlatılsın mı/)).toBeVisible();
  server.set({ clear: true });
  // When the server has started, the device strikes it out.
  await untilKept(app, () => app.press('Evet'));
  expect(server.calls('nuv_sunucu_baslat')).toHaveLength(1);
  await app.login();
  await app.press('Bayi', 'Üyeler');
  await expect(member).toBeVisible();
  await expect(page.getByText(/Şimdi başlatılsın mı/)).toHaveCount(0);
});
