/*
 * Drives the bank screens in a browser against a demo server that the tests steer. The first test
 * follows one incoming transfer in dollars from its entry, through a refused save, to the
 * account's movements and the question asked before deletion; the slip number BF000015 links these
 * steps, so they must run in this order. The second test works through the overview of online
 * accounts: it makes calls fail or holds an answer back, and then reads the recorded calls to see
 * which parameters the app sent.
 */
import { expect, test } from './app.ts';

test('an incoming transfer in dollars is saved, and shown among the movements of its bank account', async ({
  app,
}) => {
  const { page, server } = app;
  const field = (name: string) => page.getByRole('textbox', { name, exact: true }).filter({ visible: true });
  await app.login();
  await page.getByText('Banka', { exact: true }).click();
  await page.getByText('Banka Fişleri').click();
  await page.getByTestId('action-button').click();
  await page.getByTestId('Gelen Havale').click();
  await expect(page.getByRole('heading', { name: 'Gelen Havale' })).toBeVisible();
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await app.press('YENİ EKLE');
  await field('Banka Hesabı').fill('B03');
  await field('Banka Hesabı').press('Enter');
  await expect(page.getByText('Dolar Hesabı Çarşı Şubesi')).toBeVisible();
  // Wait until the rate is no longer 1,0000 before typing one: a rate that arrives later could
  // overwrite the 40.
  await expect(field('Döviz Kuru')).not.toHaveValue('1,0000');
  await field('Döviz Kuru').fill('40');
  await field('Cari Kart Kodu').fill('120.003');
  await field('Cari Kart Kodu').press('Enter');
  await field('Borç').fill('250');
  // Leave the field before the next step: text followed by Return at once would be taken for a scanned
  // barcode.
  await field('Borç').blur();
  // 250 dollars at the rate of 40 make 10 000,00.
  await expect(field('Tutar (Cari)')).toHaveValue('10 000,00');
  await app.press('Kaydet');
  await expect(page.getByText('Dolar Hesabı / Çarşı Şubesi')).toBeVisible();

  // The first 'Kaydet' only put the line into the slip; the next one saves the slip itself, after
  // a question. The refusal must leave the line on the screen, so that the same slip can be saved
  // again. Nothing lifts the fault in between: without `times` it hits a single call.
  server.set({ fault: { method: 'bcs_banka_fisi_ekle', kind: 'refused', text: 'Dönem kapalı.' } });
  await app.press('Kaydet');
  await expect(page.getByRole('dialog')).toContainText('Dağserpen Turizm İşletmeleri A.Ş.: 250,00 $');
  await app.press('Tamam');
  await expect(page.getByRole('alert').filter({ hasText: 'Dönem kapalı.' })).toBeVisible();
  await expect(page.getByText('Dolar Hesabı / Çarşı Şubesi')).toBeVisible();
  await app.press('Kaydet');
  await app.press('Tamam');
  await expect(page.getByTestId('BF000015')).toContainText('Gelen Havale');

  await app.openScreen('Bcs1000');
  await page.getByTestId('B03').click();
  const movement = page.getByTestId('BF000015').last();
  await expect(movement).toContainText('250,00 $ (B)');
  await movement.click();
  await expect(page.getByRole('heading', { name: 'Banka Fişi Bilgileri' })).toBeVisible();
  await expect(field('Fiş No')).toHaveValue('BF000015');

  // Deleting one line's movement deletes the whole slip, and the question says so.
  await app.openScreen('Bcs1110');
  await page.getByText('Gelen Havale (Banka)').filter({ visible: true }).first().click({ button: 'right' });
  await page.getByText('Sil', { exact: true }).last().click();
  await expect(page.getByRole('dialog')).toContainText('Tüm satırlarıyla banka fişi: BF000015');
});

test('the overview of online bank accounts can be reloaded after a failure, filtered by branch, and leads to an account’s movements', async ({
  app,
}) => {
  const { page, server } = app;
  await app.login();
  // Set before the screen opens, so that its first load is the one refused and 'Tekrar Dene' has
  // something to repeat.
  server.set({ fault: { method: 'bcs_ebanka_hesabi_listele', kind: 'refused', text: 'Bakım var.' } });
  await app.openScreen('Bcs5000', { title: 'E-Banka' });
  await expect(page.getByText('Bakım var.').first()).toBeVisible();
  await page.getByRole('button', { name: 'Tekrar Dene' }).click();
  await expect(page.getByText('Gökserpin Bankası')).toBeVisible();
  server.set({ fault: { method: 'bcs_ebanka_guncel_verileri_al', kind: 'refused', text: 'Banka kapalı.' } });
  await page.getByRole('button', { name: 'Güncel verileri al' }).click();
  await expect(page.getByText('Banka kapalı.')).toBeVisible();
  // A late answer of the banks must not undo the branch chosen meanwhile.
  const release = server.hold('bcs_ebanka_guncel_verileri_al');
  await page.getByRole('button', { name: 'Güncel verileri al' }).click();
  await page.getByRole('button', { name: 'Diğer' }).click();
  await page.getByText('Sahil', { exact: true }).click();
  await expect(page.getByText('Şube: Sahil')).toBeVisible();
  release();
  // The branch keys sent with the listing calls, in the order of the calls, as numbers.
  const branches = () =>
    server.calls('bcs_ebanka_hesabi_listele').map(({ args }: any) => Number(args.params._key_sis_sube));
  // Neither of the last two listings may have gone out with branch 0, as would happen if the
  // released answer started a reload with the earlier filter.
  await expect.poll(() => branches().slice(-2)).not.toContain(0);
  await expect(page.getByText('Gökserpin Bankası')).toBeHidden();
  // Typed without Turkish letters, 'SISLI' still has to find 'Şişli Şubesi'.
  await page.getByRole('textbox', { name: 'Arama' }).fill('SISLI');
  await page.getByRole('button', { name: 'Dağserpen Katılım: Hesaplar' }).click();
  await page.getByRole('button', { name: 'Şişli Şubesi' }).click();
  await expect(page.getByRole('heading', { name: 'Hesap Hareketleri' })).toBeVisible();
  await expect.poll(() => server.calls('bcs_ebanka_hareket_listele').length).toBeGreaterThan(0);
  const { params } = server.calls('bcs_ebanka_hareket_listele').at(-1)!.args as any;
  // The account's key has to be the only parameter: a filter carried over from the overview would
  // add a name here and fail the comparison.
  expect(Object.keys(params)).toEqual(['_key_bcs_ebanka_hesaplar']);
});
