/*
 * Runs browser scenarios for tasks, prospects and offers against a server object that the tests
 * control. Each test logs in, opens a screen by its code and then acts through the visible Turkish
 * labels. Faults and holds are set before the click that triggers the call they concern, and the
 * list of calls shows what the app sent. The last test also calls the server directly, to play a
 * colleague working at the same time.
 */
import { type App, expect, test } from './app.ts';
import { swipeRow } from './commonSteps.ts';

/** The dialog that offers a task's next steps. The rows behind it contain names of steps, too. */
const steps = ({ page }: App) => page.getByRole('dialog', { name: 'Süreci Değiştir' });

test('a task’s next step asks for a note, and a new task begins with the first step of its type', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Gts1000');
  await swipeRow(app, 'GRV00002', 'right');
  await page.getByRole('button', { name: 'İşlemler' }).last().click();
  await page.getByText('Süreç Değiştir').click();
  // After the step "Başlandı" a task can be completed, but not go back to waiting.
  await expect(steps(app).getByText('Tamamlandı', { exact: true })).toBeVisible();
  // A hidden check also passes while the dialog is still missing, so it counts only after the
  // visible check above.
  await expect(steps(app).getByText('Bekliyor', { exact: true })).toBeHidden();
  // The step is stored, but the answer is lost: the app still asks for the note.
  server.set({ fault: { kind: 'cut', method: 'gts_toplu_gorev_guncelle' } });
  await steps(app).getByText('Tamamlandı', { exact: true }).click();
  await expect(page.getByRole('heading', { name: 'Görüşme Notu Ekle' })).toBeVisible();
  // A second call here would mean that the app had sent the step again after the lost answer.
  expect(server.calls('gts_toplu_gorev_guncelle')).toHaveLength(1);
  await page.goBack();

  await page.getByTestId('action-button').last().click();
  const type = page.getByRole('textbox', { name: 'Görev Tipi' });
  await type.fill('SAT');
  await type.press('Enter');
  await expect(page.getByLabel('Süreç').last()).toContainText('Bekliyor');
  await page.getByRole('button', { name: 'Kaydet' }).click();
  // The missing field is named, and nothing is sent.
  await expect(page.getByRole('alert').last()).toHaveText('Not alanlarını doldurunuz!');
  expect(server.calls('gts_gorev_ekle')).toHaveLength(0);
  await page.getByRole('textbox', { name: 'Not', exact: true }).fill('Vitrin için ölçü alınacak, 3,5 metre');
  await app.press('Kaydet', 'Tamam');
  // The count below is read once, without retries, so the test first waits for the button to come
  // back.
  await expect(page.getByTestId('action-button')).toBeVisible();
  expect(server.calls('gts_gorev_ekle')).toHaveLength(1);
});

test('a prospect whose save got no answer is shown in the list that is offered, and found by name in a task', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Miy1000');
  await page.getByTestId('action-button').last().click();
  await page.getByRole('textbox', { name: 'Ünvanı' }).fill('Harmankuran Pastanesi');
  server.set({ fault: { kind: 'cut', method: 'scf_carikart_ekle' } });
  server.set({ fault: { kind: 'html', method: 'sis_sistem_zamani_getir' } });
  await app.press('Kaydet', 'Tamam', 'Listeyi Aç');
  // The test never typed P.007, so the code beside the name shows that the record was stored
  // although its answer was lost.
  await expect(page.getByText('P.007 Harmankuran Pastanesi').last()).toBeInViewport();

  await app.openScreen('Gts1001', { mod: 'New' });
  const account = page.getByRole('textbox', { name: 'Cari Kart' });
  // Only a part of "Harmankuran Pastanesi" is typed; the field must end up with the code P.007
  // instead of the search text.
  await account.fill('Pastane');
  await account.press('Enter');
  await page.getByTestId('P.007').last().click();
  await expect(account).toHaveValue('P.007');
});

test('the app waits until a task’s step is changed before it opens the note for it', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Gts1000');
  await page.getByText('GRV00002').click({ button: 'right' });
  await page.getByText('Süreç Değiştir').click();
  // The hold has to be in place before the click, or the call could finish before the waiting
  // state is checked.
  const release = server.hold('gts_toplu_gorev_guncelle');
  await steps(app).getByText('Tamamlandı', { exact: true }).click();
  // This name has "Süreç", while the dialog in steps() has "Süreci", so the dialog the step was
  // picked from cannot satisfy this check.
  await expect(page.getByRole('dialog', { name: 'Süreç Değiştir' })).toBeVisible();
  release();
  await expect(page.getByRole('heading', { name: 'Görüşme Notu Ekle' })).toBeVisible();
});

test('a changed step that got no answer is searched among the steps of its own task', async ({ app }) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Gts1000');
  // The delay keeps the mouse button down for 900 ms, which makes this a long press.
  await page.getByTestId('GRV00002').click({ delay: 900 });
  await page.getByText('Süreç Detayları').click();
  await page.getByTestId('Bekliyor').last().click();
  await page.getByRole('textbox', { name: 'Not', exact: true }).last().fill('Numune yolda');
  server.set({ fault: { kind: 'cut', method: 'gts_gorev_surec_hareket_guncelle' } });
  await app.press('Kaydet', 'Tamam');
  await expect(page.getByText(/ama kayıt yapılmış/)).toBeVisible();
  await expect(page.getByTestId('Başlandı').last()).toBeInViewport();
  // This would also pass on an empty screen, so the step of the right task is looked for first.
  await expect(page.getByText('GRV00003').last()).not.toBeInViewport();
});

test('the app shows that it looks for earlier offers, and opens no offer if the user cancels that', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  await app.openScreen('Miy1000');
  const giveOffer = async () => {
    await page.getByTestId('Ovakesen Kahvaltı Evi').click({ delay: 900 });
    await page.getByText('Teklif Ver').click();
  };
  const release = server.hold('scf_teklif_listele');
  await giveOffer();
  await expect(page.getByRole('dialog')).toContainText('Teklif Yükleniyor');
  await app.press('Vazgeç');
  // The answer is let go only after the cancel, so it comes when the user has already given up.
  // The next round needs the same row again.
  release();
  await giveOffer();
  await expect(page.getByRole('dialog')).toContainText('TK0000');
  await app.press('Hayır');
  await expect(page.getByRole('heading', { name: 'Teklif - Verilen' })).toBeVisible();
  await expect(page.getByRole('dialog')).toBeHidden();
});

test('following a task or changing its step keeps what a colleague has changed meanwhile', async ({
  app,
  page,
  server,
}) => {
  await app.login();
  await app.openScreen('Gts1000');
  // The app must have loaded its list before the colleague's changes, or it would not hold
  // outdated data.
  await expect(page.getByTestId('GRV00002')).toBeVisible();
  const session_id = server.answerCall('login', { username: 'satis', password: 'satis' }).msg;
  const ask = (method: string, args: object = {}): any =>
    server.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args }).result;
  // Asks the server anew each time, so it gives the stored task and not what the app shows.
  const find = () => ask('gts_gorev_listele').find((task: any) => task.gorevno === 'GRV00002');
  const { _key, _key_gts_gorev_tipi } = find();
  const choose = async (entry: string) => {
    await page.getByTestId('GRV00002').click({ delay: 900 });
    await page.getByText(entry, { exact: true }).last().click();
  };

  ask('gts_gorev_guncelle', { kart: { _key, takipcikullanicikeys: [77] } });
  const lists = server.calls('gts_gorev_listele').length;
  await choose('Takip Et');
  await app.press('Evet');
  // The keys are written as an array but read back as text joined by commas. With a user key of 5,
  // "77,5" passes, while "5" alone would mean that the colleague's follower was overwritten.
  await expect.poll(() => find().takipcikullanicikeys).toMatch(/^77,\d+$/);
  // The reload must be under way before the next change by the colleague; a later one could bring
  // the new step into the app and remove the conflict.
  await expect.poll(() => server.calls('gts_gorev_listele').length).toBeGreaterThan(lists);

  const type = ask('gts_gorev_tipi_sureci_getir').__data.find((one: any) => one._key === _key_gts_gorev_tipi);
  const done = type.__surecler.at(-1);
  // Moves the task to the last step of its type behind the app's back, so the step the app knows
  // is outdated.
  ask('gts_gorev_guncelle', { kart: { _key, _key_gts_gorev_surec: done._key } });
  await choose('Süreç Değiştir');
  await steps(app).getByText('Tamamlandı', { exact: true }).click();
  await expect(page.getByText(/bu arada değişmiş/)).toBeVisible();
  // The message is awaited first because this check does not retry. An empty list shows that the
  // app noticed the change before sending its own.
  expect(server.calls('gts_toplu_gorev_guncelle')).toEqual([]);
});
