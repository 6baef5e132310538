import { expect, test } from './app.ts';
import { waitForRender } from './commonSteps.ts';

test('an SMS says why it was refused, and one without an answer is not sent twice unasked', async ({
  app,
  page,
  server,
}) => {
  const method = 'sis_sms_gonder';
  await app.login();
  await app.openScreen('Sms1001', { cepTelNo: '0500 000 01 00' });
  await page.getByRole('textbox', { name: 'Mesaj' }).fill('Siparişiniz hazır, bekleriz.');

  server.set({ fault: { method, kind: 'refused', text: 'Kontör yetersiz.' } });
  await app.press('Gönder');
  await expect(page.getByText('Kontör yetersiz.')).toBeVisible();
  await app.press('Tamam');

  server.set({ fault: { method, kind: 'cut' } });
  await app.press('Gönder');
  await expect(page.getByText(/^Sunucudan cevap gelmedi/)).toBeVisible();
  await app.press('Tamam');
  await app.press('Gönder');
  await expect(page.getByText(/^Önceki mesaj gönderilmiş olabilir/)).toBeVisible();
  await app.press('Vazgeç');
  await expect(page.getByRole('textbox', { name: 'Mesaj' })).toHaveValue('Siparişiniz hazır, bekleriz.');

  // The phone has ended the app meanwhile: neither the message nor the doubt is gone.
  await app.closeTab();
  await app.login();
  await app.openScreen('Sms1001', { cepTelNo: '0500 000 01 00' });
  await expect(page.getByRole('textbox', { name: 'Mesaj' })).toHaveValue('Siparişiniz hazır, bekleriz.');
  await app.press('Gönder');
  await expect(page.getByText(/^Önceki mesaj gönderilmiş olabilir/)).toBeVisible();
  await app.press('Vazgeç');

  // It isn't offered to the next customer, whose number is as unknown, or who has the same bookkeeper.
  await app.openScreen('Sms1001', { cepTelNo: '0500 000 01 00', firmaAdi: 'Dağserpen Turizm' });
  await expect(page.getByRole('textbox', { name: 'Firma' })).toHaveValue('Dağserpen Turizm');
  await waitForRender(app);
  await expect(page.getByRole('textbox', { name: 'Mesaj' }).last()).toHaveValue('');
  await app.press('Geri');

  // Nor does the doubt end with a message that is given up and written once more.
  await app.press('Vazgeç');
  await expect(page.getByText(/^Mesajınızın gönderildiği kesin değil/)).toBeVisible();
  await app.press('Çık');
  await app.openScreen('Sms1001', { cepTelNo: '0500 000 01 00' });
  await page.getByRole('textbox', { name: 'Mesaj' }).fill('Siparişiniz hazır.');
  await app.press('Gönder');
  await expect(page.getByText(/^Önceki mesaj gönderilmiş olabilir/)).toBeVisible();
  expect(server.calls(method)).toHaveLength(2);

  // Nobody is told that it wasn't sent while it is on its way.
  const go = server.hold(method);
  await app.press('Tekrar Gönder', 'Geri');
  await expect(page.getByText('Favoriler')).toBeVisible();
  go();
  await expect(page.getByText('SMS Gönderildi')).toBeVisible();
});
