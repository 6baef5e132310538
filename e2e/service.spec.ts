/*
 * Plays work on service forms through the page and compares what the screen shows with the calls
 * that reached the server. Each test logs in and walks to its form with `app`, while `server`
 * holds back or spoils answers and lists the calls made. A hold or fault is set before the press
 * that triggers its call, and a hold is released after the app was seen, or closed, in the state
 * between. Calls are polled where they may still be on their way.
 */
import { type App, expect, test } from './app.ts';
import { selectOption, waitForDraftAfter } from './commonSteps.ts';

/**
 * Draws one slanted stroke with the raw mouse, at fixed distances from the paper's corner. With
 * the paper at (10, 300) it runs from (70, 420) to (210, 360), so the paper has to be more than
 * 200 pixels wide and 120 high.
 */
async function drawSignature(app: App) {
  const { page } = app;
  const paper = page.getByTestId('signature');
  // A trial click waits until the paper is visible, stands still and can be hit, but doesn't press
  // it. The raw mouse below waits for nothing, so a box measured too early would give wrong
  // coordinates.
  await paper.click({ trial: true });
  const { x, y } = (await paper.boundingBox())!;
  await page.mouse.move(x + 60, y + 120);
  await page.mouse.down();
  // The moves in between give the stroke points between its two ends.
  await page.mouse.move(x + 200, y + 60, { steps: 6 });
  await page.mouse.up();
}

async function typeCode({ page }: App, field: string, code: string) {
  // Filling fails if two fields match, so a field of the same name that isn't on view has to be
  // left out.
  const input = page.getByRole('textbox', { name: field, exact: true }).filter({ visible: true });
  await input.fill(code);
  await input.press('Enter');
}

test('a service form is signed and saved once though the network fails, the phone is turned and answers are lost', async ({
  app,
  server,
}) => {
  const { page } = app;
  await app.login('teknisyen');
  await page.getByText('Servis', { exact: true }).click();
  await page.getByText('Servis Formları').click();
  await page.getByTestId('SRV000010').click();
  await page.getByRole('combobox', { name: 'Süreç' }).click();
  await page.getByText('Müşteriye Teslim').last().click();
  await page.getByRole('tab', { name: 'Yapılan İşlemler' }).click();
  await app.press('YENİ EKLE');
  await typeCode(app, 'Çözüm Kodu', 'C002');
  await app.press('Kaydet');
  await expect(page.getByText('Conta yenilendi')).toBeVisible();
  await expect.poll(() => server.calls('shy_degistir').length).toBeGreaterThan(1);
  // Nothing may be on its way when the network goes, or the failure would hit an earlier request
  // instead of the save below.
  await page.waitForLoadState('networkidle');

  await page.context().setOffline(true);
  await page.getByRole('tab', { name: 'Bildirimler' }).click();
  await app.press('YENİ EKLE');
  await expect(page.getByRole('textbox', { name: 'Sorun Kodu' })).toBeVisible();
  await app.press('Geri', 'Kaydet', 'Tamam');
  const turned = { width: 844, height: 390 };
  // The array is built before the first pass, so its second entry is still the original size. The
  // first pass draws at that size and turns the phone, the second draws on the turned paper and
  // turns it back.
  for (const size of [turned, page.viewportSize()!]) {
    await drawSignature(app);
    await page.setViewportSize(size);
    const strokes = page.getByTestId('signature').locator('path');
    // The layout may still be changing after a turn, and the boxes are read one after the other,
    // so the whole block is repeated until one reading fits.
    await expect(async () => {
      const paper = (await page.getByTestId('signature').boundingBox())!;
      for (const stroke of await strokes.all()) {
        const { x, y, width, height } = (await stroke.boundingBox())!;
        // Checks the left and the top edge together: with the paper at (20, 100) and a stroke at
        // (80, 160) the smaller distance is 60. A stroke that touches the edge gives 0 and fails.
        expect(Math.min(x - paper.x, y - paper.y)).toBeGreaterThan(0);
        expect(x + width).toBeLessThan(paper.x + paper.width);
        expect(y + height).toBeLessThan(paper.y + paper.height);
      }
    }).toPass();
  }
  await app.press('Kaydet');
  await expect(page.getByText('Girdikleriniz ve imza duruyor', { exact: false })).toBeVisible();

  await page.context().setOffline(false);
  // `code` tells how a call ended, here by the kind of fault.
  const signed = () => server.calls('shy_servisformu_imza_ekle').map(call => String(call.code));
  server.set({ fault: { kind: 'html', method: 'shy_servisformu_imza_ekle' } });
  await app.press('Kaydet', 'Tamam');
  await expect.poll(signed).toEqual(['html']);
  // Now the signature is stored, but the answer is lost: the app finds it without asking the user.
  server.set({ fault: { kind: 'cut', method: 'shy_servisformu_imza_ekle' } });
  await app.press('Kaydet', 'Tamam');
  await expect(page.getByTestId('SRV000010')).toContainText('Müşteriye Teslim');
  // The form is back in the list, so the count needs no poll. A third entry would mean that the
  // stored signature was sent again.
  expect(signed()).toEqual(['html', 'cut']);
});

test('work is recorded when a service form moves to its next step, and without moving it', async ({
  app,
  server,
}) => {
  const { page } = app;
  await app.login('teknisyen');
  await page.getByText('Servis', { exact: true }).click();
  await page.getByText('Servis Formları').click();
  const row = page.getByTestId('SRV000010');
  const choose = async (entry: string) => {
    await row.click({ button: 'right' });
    await page.getByText(entry, { exact: true }).click();
  };
  await choose('Süreç Değiştir');
  await page.getByRole('radio', { name: 'Onarım' }).click();
  await selectOption(app, 'Tanımlı Çözümler', 'Conta yenilendi');
  await page.getByRole('textbox', { name: 'Harcanan Zaman' }).fill('1,5');
  await app.press('Tamam');
  await expect(row).toContainText('Onarım');

  await choose('Zaman-İşlem Kaydı Gir');
  await selectOption(app, 'Tanımlı Çözümler', 'Fan temizlendi');
  await page.getByRole('textbox', { name: 'Harcanan Zaman' }).fill('20');
  await selectOption(app, 'Zaman Türü', 'Dakika');
  await app.press('Tamam');
  // One call comes from the change of step and one from the record without it. Both have to be
  // through before the form is opened to look at them.
  await expect.poll(() => server.calls('shy_servisformu_guncelle')).toHaveLength(2);

  await row.click();
  await page.getByRole('tab', { name: 'Yapılan İşlemler' }).click();
  await app.press('Yapılan İşlem 1');
  // The time typed as 1,5 comes back with two decimal places.
  await expect(page.getByRole('textbox', { name: 'Harcanan Zaman' })).toHaveValue('1,50');
  await app.press('Geri');
  await expect(page.getByText('Fan temizlendi')).toBeVisible();
});

test('barcodes are added to a service form, also the one typed last and one scanned while a line is being saved', async ({
  app,
  server,
}) => {
  const { page } = app;
  await app.login('teknisyen');
  await page.getByText('Servis', { exact: true }).click();
  await page.getByText('Servis Formları').click();
  await page.getByTestId('SRV000012').click();
  await page.getByRole('tab', { name: 'Malzeme ve Hizmetler' }).click();
  await app.press('Diğer', 'Toplu Barkod');
  const code = page.getByPlaceholder('Barkod').filter({ visible: true });
  await code.fill('2000042000011');
  await code.press('Enter');
  // No Return follows: the code just stands in the field when saving, and has to be added all the
  // same.
  await code.fill('2000042000042');
  await app.press('Kaydet');
  await expect(page.getByText('Defter Çizgili 60 Yaprak').last()).toBeVisible();
  await expect(page.getByText('Kurşun Kalem HB').last()).toBeVisible();

  // Scan while a changed line is still being saved.
  const line = page.getByRole('button', { name: /Defter Çizgili 60 Yaprak$/ });
  await line.click();
  await page.getByRole('textbox', { name: 'Miktar', exact: true }).fill('12');
  // With every call held, the save can't finish before the scan. Released earlier, the test would
  // miss the moment it is about.
  const release = server.hold('*');
  await app.press('Kaydet');
  await expect(page.getByTestId('form-saving')).toBeVisible();
  await app.scan('2000042000059');
  release();
  await expect(line).toContainText('12,00 Adet');
  await expect(page.getByText('Kurşun Kalem 2B').last()).toBeVisible();
});

test('a service form’s draft is restored with a half-typed text, collected barcodes and an open line', async ({
  app,
}) => {
  const { page } = app;
  // Logging in again stands for a restart. From the second time on, the row has to announce the
  // entries that weren't saved.
  const open = async (isLeft = true) => {
    await app.login('teknisyen');
    await page.getByText('Servis', { exact: true }).click();
    await page.getByText('Servis Formları').click();
    const row = page.getByTestId('SRV000012');
    if (isLeft) await expect(row).toContainText('Kaydedilmemiş girdileriniz var');
    await row.click();
  };
  await open(false);
  const person = page.getByRole('textbox', { name: 'İlgili Kişi' });
  // Without waiting for the stored draft, the restart could come first and the text would be lost
  // by chance.
  await waitForDraftAfter(app, () => person.fill('Kapıcı Hasan B'));
  await open();
  await app.press('Tamam');
  await expect(person).toHaveValue('Kapıcı Hasan B');

  await page.getByRole('tab', { name: 'Malzeme ve Hizmetler' }).click();
  // Opening this page changes the draft, too: wait for that first.
  await waitForDraftAfter(app, () => app.press('Diğer', 'Toplu Barkod'));
  await waitForDraftAfter(app, () => typeCode(app, 'Barkod', '2000042000011'));
  await open();
  await app.press('Tamam');
  await expect(page.getByText('2000042000011')).toBeVisible();
  await app.press('Kaydet');
  await page.getByRole('tab', { name: 'Malzeme ve Hizmetler' }).click();
  const line = page.getByRole('button', { name: /Defter Çizgili 60 Yaprak$/ });
  await line.click();
  // The line is left open and unsaved, so the 12 has to come back from the draft.
  await waitForDraftAfter(app, () => page.getByRole('textbox', { name: 'Miktar', exact: true }).fill('12'));
  await open();
  await app.press('Tamam');
  await page.getByRole('tab', { name: 'Malzeme ve Hizmetler' }).click();
  await expect(line).toContainText('12,00 Adet');
});

test('a service form that was being saved when the app was closed isn’t saved again', async ({
  app,
  server,
}) => {
  const { page } = app;
  const open = async () => {
    await app.login('teknisyen');
    await page.getByText('Servis', { exact: true }).click();
    await page.getByText('Servis Formları').click();
    await page.getByTestId('action-button').click();
  };
  await open();
  await typeCode(app, 'Cari Kart', '120.003');
  await typeCode(app, 'Servis Form Tipi', 'ARZ');
  await expect(page.getByText('Kayıt Alındı').last()).toBeVisible();
  const release = server.hold('shy_islem', 1);
  await app.press('Kaydet', 'Tamam');
  // The list of faults is empty once the call has taken up the hold. If the tab were closed
  // earlier, perhaps nothing would have been sent at all.
  await expect.poll(server.faults, 'the server is at it').toEqual([]);
  await app.closeTab();
  // Released after the tab is closed, the answer no longer finds the app that asked. The form is
  // saved without the app having heard of it.
  release();
  await expect.poll(() => server.calls('shy_islem')).toHaveLength(1);

  await open();
  // The saved form isn't offered as a draft: a new, empty one is open.
  await expect(page.getByText(/ama servis formu kaydedilmiş: SRV/)).toBeVisible();
  await app.press('Tamam');
  await expect(page.getByRole('textbox', { name: 'Cari Kart', exact: true })).toHaveValue('');
});

test('a service form made from a conversation note has its text, and is made only once', async ({
  app,
  server,
}) => {
  const { page } = app;
  await app.login();
  await app.openScreen('Gts2000');
  const call = page.getByTestId('Teklifi beğendi, vade istiyor.').first();
  const make = async () => {
    await call.click({ button: 'right' });
    await page.getByText('Servis Formu Ekle', { exact: true }).click();
  };
  await make();
  await expect(page.getByRole('textbox', { name: 'Açıklama', exact: true })).toHaveValue(
    'Teklif - Teklifi beğendi, vade istiyor.',
  );
  await typeCode(app, 'Servis Form Tipi', 'ARZ');
  await app.press('Kaydet', 'Tamam');
  // The note is updated once the form is saved. The second attempt has to come after that, when
  // the two are linked.
  await expect.poll(() => server.calls('gts_notlar_guncelle')).toHaveLength(1);
  await page.waitForLoadState('networkidle');
  await make();
  // The same menu entry now opens no new form but says that the conversation has one.
  await expect(page.getByTestId('info-panel')).toContainText('Görüşmeye bağlı servis formu mevcut!');
});
