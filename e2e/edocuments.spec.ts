/*
 * Drives e-invoice flows through the app's screens against a test server that can cut, refuse or
 * hold back a call. The tests sign in first, reach their list by menu or screen name, and set the
 * fault or hold just before the press that triggers the call. Rows are found by test id. The
 * results are read from the screen and, for sending, also from the calls that the server recorded.
 */
import { type App, expect, test } from './app.ts';
import { pressButtonOrTab } from './commonSteps.ts';

/**
 * Takes the last match because a text may be in the page more than once, and the assertion fails
 * on a locator with several matches. Callers must await the returned promise.
 */
const shown = ({ page }: App, text: string | RegExp) => expect(page.getByText(text).last()).toBeVisible();

test('an e-invoice is sent once though the answer was lost, and a returned one can be sent to another mailbox', {
  tag: '@pdf',
}, async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await page.getByText('E-Belgeler', { exact: true }).click();
  await page.getByText('E-Fatura Giden Kutusu').click();
  await shown(app, '124 e-fatura');

  await pressButtonOrTab(app, 'E-Fatura Taslakları');
  // The two digits after 20 are left open, so YLD2026000000008 matches. The locator is evaluated
  // anew at each use, which lets the same constant check later that the row is gone.
  const draft = page.getByTestId(/^YLD20\d\d000000008$/);
  await draft.click();
  await pressButtonOrTab(app, 'E-Fatura Gönder');
  await expect(page.getByRole('dialog')).toContainText('Dağserpen Kırtasiye');
  // The server sends the invoice, but its answer is lost.
  server.set({ fault: { kind: 'cut', method: 'efa_efatura_gonder' } });
  await pressButtonOrTab(app, 'Evet');
  await expect(draft).toBeHidden();
  await shown(app, '123 e-fatura');
  // The count isn't retried, so it is read after the screen has settled. A second call would mean
  // that the app sent the same invoice again.
  expect(server.calls('efa_efatura_gonder')).toHaveLength(1);

  await pressButtonOrTab(app, 'Giden Kutusu');
  const back = page.getByTestId(/^YLD20\d\d000000046$/);
  await expect(back).toContainText('Alıcının posta kutusu bulunamadı');
  // A press held for 900 ms is a long press, after which the actions for this row can be chosen.
  await back.click({ delay: 900 });
  await pressButtonOrTab(app, 'Tekrar Zarfla ve Gönder');
  await page.getByRole('combobox', { name: 'Posta Kutusu' }).click();
  await page.getByText('urn:mail:120.003-pk@yelduran.example').click();
  await pressButtonOrTab(app, 'Gönder');
  await expect(back).toContainText('urn:mail:120.003-pk@yelduran.example');
  await expect(back).toContainText('Zarf kuyruğa eklendi');

  await back.click({ delay: 900 });
  await pressButtonOrTab(app, 'Raporlar');
  await pressButtonOrTab(app, 'E-Fatura Görüntüle');
  await expect(page.locator('iframe')).toBeVisible();
});

test('a new e-invoice appears in the list of drafts that was opened before it was created', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await page.getByText('E-Belgeler', { exact: true }).click();
  await page.getByText('E-Fatura Giden Kutusu').click();
  await page.getByText(/^Ft.:\sYLD20\d\d000000001$/).click();
  await pressButtonOrTab(app, 'E-Fatura Oluştur');
  // The hold must be in place before 'Evet' triggers the call. It keeps the creation unfinished
  // while the list of drafts is opened.
  const release = server.hold('efa_efatura_olustur');
  await pressButtonOrTab(app, 'Evet');
  await pressButtonOrTab(app, 'E-Fatura Taslakları');
  // Proves that the list has loaded before the release. Without this wait it might load after the
  // creation, and the test would pass even if an open list didn't update.
  await expect(page.getByTestId(/^YLD20\d\d000000008$/)).toBeVisible();
  release();
  await expect(page.getByTestId(/^YLD20\d\d000000001$/)).toBeVisible();
});

test('an incoming e-invoice is rejected with a reason, which is kept if the rejection is refused', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Efa1010');
  const waiting = page.getByTestId('TED000005311');
  // Ends with the dialog for the reason open. The caller fills or checks the text and presses
  // 'Tamam'.
  const reject = async () => {
    await waiting.click({ delay: 900 });
    await pressButtonOrTab(app, 'Kabul/Ret');
    // A rejection can't be undone, so the question states supplier and amount.
    await expect(page.getByRole('dialog')).toContainText('Gökserpin Market Zinciri A.Ş. · 754,60 TL');
    await pressButtonOrTab(app, 'Reddet');
  };
  await reject();
  const reason = page.getByRole('dialog').getByRole('textbox');
  await reason.fill('İki koli eksik geldi');
  // The fault has to be used up by one call: the second attempt below succeeds without a reset.
  server.set({ fault: { kind: 'refused', method: 'efa_efatura_redkabul' } });
  await pressButtonOrTab(app, 'Tamam');
  await expect(waiting).toContainText('Cevap Bekliyor');
  await reject();
  // Nothing fills the field again after the refusal, so the text can only come from what the app
  // kept.
  await expect(reason).toHaveValue('İki koli eksik geldi');
  await pressButtonOrTab(app, 'Tamam');
  await expect(waiting).toContainText('Reddettik');
  await expect(waiting).toContainText('İki koli eksik geldi');
});
