/*
 * Sends an SMS through refused, lost and held answers, to check when the app may send it again
 * without asking. A refused message was surely not sent, but after a lost answer nobody knows, so
 * the doubt has to outlast cancelling, a restart and giving up the text. The steps build on each
 * other within one test, and the calls are counted across all of them.
 */
import { expect, test } from './app.ts';
import { waitForRender } from './commonSteps.ts';

test('an SMS that may have been sent is sent again only after a question, also after a restart', async ({
  app,
  page,
  server,
}) => {
  const method = 'sis_sms_gonder';
  await app.login();
  await app.openScreen('Sms1001', { cepTelNo: '0500 000 01 00' });
  await page.getByRole('textbox', { name: 'Mesaj' }).fill('Siparişiniz hazır, bekleriz.');

  // A clear refusal leaves no doubt, so the next press sends without a question.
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

  // After the app was killed, both the message and the warning are still there.
  await app.closeTab();
  await app.login();
  await app.openScreen('Sms1001', { cepTelNo: '0500 000 01 00' });
  await expect(page.getByRole('textbox', { name: 'Mesaj' })).toHaveValue('Siparişiniz hazır, bekleriz.');
  await app.press('Gönder');
  await expect(page.getByText(/^Önceki mesaj gönderilmiş olabilir/)).toBeVisible();
  await app.press('Vazgeç');

  // The message isn't offered for another customer with the same phone number.
  await app.openScreen('Sms1001', { cepTelNo: '0500 000 01 00', firmaAdi: 'Dağserpen Turizm' });
  await expect(page.getByRole('textbox', { name: 'Firma' })).toHaveValue('Dağserpen Turizm');
  // An empty field would also be seen before a stored message is filled in, so the check waits for
  // the page to be drawn.
  await waitForRender(app);
  await expect(page.getByRole('textbox', { name: 'Mesaj' }).last()).toHaveValue('');
  await app.press('Geri');

  // The warning also appears if the message is given up and written again.
  await app.press('Vazgeç');
  await expect(page.getByText(/^Mesajınızın gönderildiği kesin değil/)).toBeVisible();
  await app.press('Çık');
  await app.openScreen('Sms1001', { cepTelNo: '0500 000 01 00' });
  await page.getByRole('textbox', { name: 'Mesaj' }).fill('Siparişiniz hazır.');
  await app.press('Gönder');
  await expect(page.getByText(/^Önceki mesaj gönderilmiş olabilir/)).toBeVisible();
  // The refused and the lost attempt. None of the questions answered with "Vazgeç" sent anything.
  expect(server.calls(method)).toHaveLength(2);

  // Leaving while the SMS is being sent opens no warning.
  const release = server.hold(method);
  await app.press('Tekrar Gönder', 'Geri');
  await expect(page.getByText('Favoriler')).toBeVisible();
  release();
  await expect(page.getByText('SMS Gönderildi')).toBeVisible();
});
