/*
 * Checks how appointments are made, shared, changed, deleted and reminded of. Where dates matter,
 * a test sets the server's clock and the browser's to the same moment before the login, because
 * what the app shows and when it reminds depend on both. Changes by a colleague are made by
 * calling the server directly with a session of his own, while the page still shows the earlier
 * state. Results are read from the screen, from the recorded calls, or from the server's data.
 */
import { type App, expect, test } from './app.ts';
import { selectDay, waitForDraftAfter } from './commonSteps.ts';

/**
 * Opens a choice field and clicks the given names in turn. The field is opened once, so with
 * several names its list has to stay open between the clicks. `or` covers fields with a single
 * choice (radio) and with several (checkbox); for the latter the caller closes the list himself,
 * as with 'TAMAM' below.
 */
const pick = async ({ page }: App, field: string, ...names: string[]) => {
  await page.getByRole('combobox', { name: field }).click();
  for (const name of names)
    await page.getByRole('radio', { name }).or(page.getByRole('checkbox', { name })).click();
};

test('an appointment whose save got no answer is searched on its own day', async ({ app }) => {
  const { page, server } = app;
  // Both clocks must name the same moment: the server's is written as local time, the browser's as
  // the same hour at +03:00.
  server.set({ clock: '2026-03-05 10:00', resetData: true });
  await page.clock.install({ time: new Date('2026-03-05T10:00:00+03:00') });
  await app.login();
  // Going on twice before 'Yeni' leaves today's date, so that a search for the lost appointment on
  // today alone would miss it.
  await app.press(/^Takvim/, 'Sonraki', 'Sonraki', 'Yeni');
  await page.getByRole('textbox', { name: 'Açıklama' }).fill('Bakım sözleşmesi');
  await pick(app, 'Takvim', 'Toplantılar');
  // The appointment is saved but its answer never arrives. The app has to find out by itself that
  // the save succeeded, which is what the message below says.
  server.set({ fault: { kind: 'cut', method: 'sis_takvim_girdi_ekle' } });
  await app.press('Kaydet');
  await expect(page.getByText(/ama kayıt yapılmış/)).toBeVisible();
  const entry = page.getByRole('button', { name: /Bakım sözleşmesi/ }).first();
  await expect(entry).toBeVisible();
  // In landscape the month fills the phone's height: the appointments have to stand beside it.
  await app.press('Ay görünümü');
  await page.setViewportSize({ width: 844, height: 390 });
  await expect(entry).toBeInViewport();
});

test('the draft of an appointment is offered after the next login, whichever screen was open before it', async ({
  app,
}) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Scf2190');
  await app.press('Geri', /^Takvim/, 'Yeni');
  // The typing is handed over as a function, so that the helper can wait for the draft it causes.
  // A login before the draft is stored would leave nothing to offer.
  await waitForDraftAfter(app, () =>
    page.getByRole('textbox', { name: 'Açıklama' }).fill('Bakım sözleşmesi'),
  );
  await app.login();
  await app.press(/^Takvim/, 'Yeni');
  await expect(page.getByRole('dialog')).toContainText('Kaydedilmemiş veriler getirilsin mi?');
});

test('an appointment just after midnight, shared with two colleagues, reminds the user the evening before', async ({
  app,
}) => {
  const { page, server } = app;
  // Chosen so that midnight lies between reminder and appointment: 00:10 on the 6th less 30
  // minutes is 23:40 on the 5th.
  server.set({ clock: '2026-03-05 23:05', resetData: true });
  await page.clock.install({ time: new Date('2026-03-05T23:05:00+03:00') });
  await app.login();
  await app.press(/^Takvim/);
  // Appointments of the user's own team are shown without choosing its calendar.
  await page.getByText('Ekip kahvaltısı').click();
  await expect(page.getByRole('combobox', { name: 'Takvim' })).toContainText('Satış ekibi');
  await app.press('Geri');
  await page.getByRole('button', { name: /^06.03.2026/ }).click();
  await app.press('Yeni');
  await page.getByRole('textbox', { name: 'Açıklama' }).fill('Gece sayımı, depo');
  await page.getByRole('combobox', { name: 'Başlangıç Saati' }).click();
  await page.getByRole('textbox', { name: 'Zaman' }).fill('00:10');
  await app.press('Tamam');
  await pick(app, 'Hatırlatma', 'Popup Pencere');
  await page.getByRole('textbox', { name: 'Ne Kadar Önce' }).fill('30');
  await pick(app, 'Paylaş', 'satis', 'depo');
  await app.press('TAMAM');
  // After a refusal the form keeps all that was typed.
  server.set({ fault: { kind: 'refused', method: 'sis_takvim_girdi_ekle', text: 'Takvim kilitli.' } });
  await app.press('Kaydet');
  await expect(page.getByRole('alert').filter({ hasText: 'Takvim kilitli.' }).first()).toBeVisible();
  await app.press('Kaydet');
  await expect(page.getByText('Gece sayımı, depo').last()).toBeVisible();
  // With 'Kaydet' gone the form has closed, so the last recorded call is that of the second
  // attempt, not of the refused one.
  await expect(page.getByRole('button', { name: 'Kaydet' })).toHaveCount(0);
  const [{ kart }] = server
    .calls('sis_takvim_girdi_ekle')
    .slice(-1)
    .map(call => call.args as any);
  // `baslangic` counts minutes from midnight, so 00:10 becomes 10. The reminder's number stays
  // text, as typed.
  expect(kart).toMatchObject({ tarih: '2026-03-06', baslangic: 10, hatirlatmazamani1: '30' });
  expect(kart.kullanicikeys).toHaveLength(3);

  const reminder = page.getByText('Takvim Hatırlatma Mesajı');
  const asked = () => server.calls('sis_takvim_girdi_hatirla').length;
  // `fastForward`, not `runFor`: with every timer fired at once, calls would time out before their answers
  // can arrive.
  const later = async (minutes: number) => {
    // Moves the clock, then waits until the app has asked for reminders once more. Without this
    // wait, the check that no reminder is shown would pass before the app had even asked.
    const before = asked();
    await page.clock.fastForward(minutes * 60_000);
    await expect.poll(asked, { timeout: 15_000 }).toBeGreaterThan(before);
  };
  // 23:05 and 30 minutes make 23:35, still too early for the reminder due at 23:40; 6 more make
  // 23:41.
  await later(30);
  await expect(reminder).toHaveCount(0);
  await later(6);
  await expect(reminder).toBeVisible();
  await expect(page.getByText(/06\.03\.2026.*0:10-/)).toBeVisible();
});

test('a changed appointment keeps the time to which a colleague has moved it, and a deleted one is reported', async ({
  app,
}) => {
  const { page, server } = app;
  server.set({ clock: '2026-03-05 10:00', resetData: true });
  await page.clock.install({ time: new Date('2026-03-05T10:00:00+03:00') });
  await app.login();
  await app.press(/^Takvim/);
  const entry = page.getByRole('button', { name: /^10:15.*Bayi ziyareti/ }).first();
  await expect(entry).toBeVisible();
  // `answerCall` gives its result at once, without `await`, so each change by the colleague is
  // complete before the page's next step.
  const session_id = server.answerCall('login', { username: 'satis', password: 'satis' }).msg;
  const ask = (method: string, args: object): any =>
    server.answerCall(method, { session_id, firma_kodu: 1, donem_kodu: 2, ...args }).result;
  const filters = [{ field: 'tarih', operator: '=', value: '2026-03-07' }];
  const [{ _key }] = ask('sis_tumtakvim_girdi_listele', { filters });
  // 840 minutes are 14:00. The list still shows 10:15, so the form has to read the appointment
  // afresh when it opens.
  ask('sis_takvim_girdi_guncelle', { kart: { _key, baslangic: 840, sure: 90 } });
  await entry.click();
  await expect(page.getByRole('combobox', { name: 'Başlangıç Saati' })).toContainText('14:00');
  // The colleague moves the appointment again while it is open here.
  ask('sis_takvim_girdi_guncelle', { kart: { _key, baslangic: 900, sure: 90 } });
  await page.getByRole('textbox', { name: 'Açıklama' }).fill('Bayi ziyareti, sözleşmeyle');
  await app.press('Kaydet');
  // 900 minutes are 15:00. The colleague changed the time and the user only the text, so both
  // changes are kept and no question is asked.
  const moved = page.getByRole('button', { name: /^15:00.*Bayi ziyareti, sözleşmeyle/ });
  await expect(moved).toBeVisible();
  // In a conflict, the user's end time keeps its start time, and his "45" minutes keep their unit.
  await moved.click();
  await page.getByRole('combobox', { name: 'Bitiş Saati' }).click();
  await page.getByRole('textbox', { name: 'Zaman' }).fill('17:00');
  await app.press('Tamam');
  await pick(app, 'Hatırlatma', 'Popup Pencere');
  await page.getByRole('textbox', { name: 'Ne Kadar Önce' }).fill('45');
  const reminder = { hatirlatmatipi1: 1, hatirlatmazamani1: '1', hatirlatmazamanicinsi1: 2 };
  ask('sis_takvim_girdi_guncelle', { kart: { _key, baslangic: 1080, sure: 90, ...reminder } });
  // Now both have changed the time and the reminder, so the app asks twice, and both times the
  // user keeps his own.
  await app.press('Kaydet', 'Benimki Kalsın', 'Benimki Kalsın');
  await expect(moved).toBeVisible();
  // From the user's 15:00 to his 17:00 are 120 minutes; with the colleague's start of 1080 (18:00)
  // the end would lie before it. The unit has to be the user's 0 as well: his 45 combined with the
  // colleague's 2 would mean another span of time.
  expect(ask('sis_tumtakvim_girdi_listele', { filters })[0]).toMatchObject({
    baslangic: 900,
    sure: 120,
    hatirlatmazamani1: '45',
    hatirlatmazamanicinsi1: 0,
  });
  ask('sis_takvim_girdi_sil', { key: _key });
  // The list still shows the deleted appointment, so its absence is noticed only on opening it.
  await moved.click();
  await expect(
    page.getByText('Bu etkinlik bu günde artık yok: silinmiş ya da başka bir güne alınmış.'),
  ).toBeVisible();
});

test('an appointment made from a conversation note is saved on the chosen day', async ({ app }) => {
  const { page, server } = app;
  server.set({ clock: '2026-03-05 10:00', resetData: true });
  await page.clock.install({ time: new Date('2026-03-05T10:00:00+03:00') });
  await app.login();
  await app.openScreen('Gts2000', { screenName: 'Gts2000' });
  await page.getByText('Yeni sezon fiyatlarını sordu').first().click({ button: 'right' });
  await app.press('Takvime Ekle');
  await selectDay(app, 'Tarih', '12.03.2026');
  await app.press('Kaydet');
  // Waits for the call to arrive, and fails if the appointment is sent twice.
  await expect.poll(() => server.calls('sis_takvim_girdi_ekle')).toHaveLength(1);
  expect(server.calls('sis_takvim_girdi_ekle')[0]!.args.kart).toMatchObject({ tarih: '2026-03-12' });
});
