import { expect, test } from './app.ts';
import { waitForDraftAfter } from './commonSteps.ts';

test('a member’s server is stopped and restarted, one action at a time, and its state is shown', async ({
  app,
  page,
  server,
}) => {
  await app.login();
  await app.press('Bayi', 'Üyeler');
  await page.getByRole('button', { name: /^uye005/ }).click();
  await app.press('Durdur', 'Hayır');
  expect(server.calls('nuv_sunucu_*')).toHaveLength(0);

  const release = server.hold('nuv_sunucu_durdur');
  await app.press('Durdur', 'Evet');
  await expect(page.getByText(/^Sunucu durdurma işlemi/)).toBeVisible();
  await expect(page.getByRole('button', { name: 'Başlat', exact: true })).toHaveCount(0);
  release();
  await app.press('Sunucu Durumu');
  await expect(page.getByText('Durduruldu')).toBeVisible();
  await app.press('Geri');

  server.set({ fault: { method: 'nuv_sunucu_durdur', kind: 'refused', text: 'Sunucu zaten durmuş.' } });
  await app.press('Durdur & Başlat', 'Evet');
  await expect(page.getByText('Sunucu zaten durmuş.')).toBeVisible();
  await app.press('Tamam', 'Sunucu Durumu');
  await expect(page.getByText('Çalışıyor')).toBeVisible();
});

test('no server is stopped while another member’s code is being looked up, or if the code is unknown', async ({
  app,
  page,
  server,
}) => {
  await app.login();
  await app.press('Bayi', 'Üyeler');
  await page.getByRole('button', { name: /^uye005/ }).click();
  const code = page.getByRole('textbox', { name: 'Üye Kodu' });
  const release = server.hold('nuv_uye_listele');
  await code.fill('uye003');
  await app.press('Durdur');
  await expect(page.getByText('Üye seçilmelidir.')).toBeVisible();
  release();
  await expect(page.getByRole('button', { name: /^Söğütpınarı/ })).toBeVisible();
  await app.press('Durdur');
  await expect(page.getByRole('dialog')).toContainText('uye003 - Söğütpınarı');
  await app.press('Evet');
  await expect
    .poll(() => server.calls('nuv_sunucu_durdur').map(({ args }: any) => args.kart.uyekodlari))
    .toEqual([['uye003']]);
  // After an unknown code the member chosen before must not be used.
  await code.fill('uye0005');
  await code.press('Enter');
  await expect(page.getByText('“uye0005” bulunamadı')).toBeVisible();
  await app.press('Geri', 'Durdur');
  await expect(page.getByText('Üye seçilmelidir.')).toBeVisible();
  await expect(page.getByRole('dialog')).toHaveCount(0);
});

test('a restart goes on if its page is left, and after a new login the app offers to start the server', async ({
  app,
  page,
  server,
}) => {
  await app.login();
  await app.press('Bayi', 'Üyeler');
  const member = page.getByRole('button', { name: /^uye003/ });
  await member.click();
  const release = server.hold('nuv_sunucu_durdur');
  await app.press('Durdur & Başlat', 'Evet', 'Geri');
  await member.click();
  await expect(page.getByText(/^Sunucu durdurma işlemi/)).toBeVisible();
  await expect(page.getByRole('button', { name: 'Durdur & Başlat' })).toHaveCount(0);

  await app.login();
  await expect(page.getByText(/Şimdi başlatılsın mı/)).toBeVisible();
  release();
  // Once the server has started, the app deletes its note about the restart.
  await waitForDraftAfter(app, () => app.press('Evet'));
  await expect
    .poll(() => server.calls('nuv_sunucu_*').map(({ method }) => method))
    .toEqual(['nuv_sunucu_durdur', 'nuv_sunucu_baslat']);
  await app.login();
  await app.press('Bayi', 'Üyeler');
  await expect(member).toBeVisible();
  await expect(page.getByText(/Şimdi başlatılsın mı/)).toHaveCount(0);
});
