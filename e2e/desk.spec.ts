/*
 * Drives a wide window without touch through one round trip by keyboard: from a list's search
 * field down to its second row, into that record, and back to the same row after the confirmed
 * save.
 */
import { expect, test } from './app.ts';

test.use({ viewport: { width: 1280, height: 800 }, hasTouch: false });

test('on a desk the keyboard leads through a list into a record and back, and saves it', async ({ app }) => {
  const { page } = app;
  await app.login();
  await app.open('Scf2190');
  const search = page.getByTestId('list-page-search');
  await expect(search).toBeFocused();
  await expect(page.getByRole('button', { name: 'Filtreler' })).toBeVisible();
  // One record per row.
  const rows = page.getByTestId('list-page').getByRole('button');
  const [first, second] = [(await rows.nth(0).boundingBox())!, (await rows.nth(1).boundingBox())!];
  expect(second.x).toBe(first.x);
  expect(second.y).toBeGreaterThan(first.y);

  await page.keyboard.press('ArrowDown');
  await expect(rows.nth(0)).toBeFocused();
  await page.keyboard.press('ArrowDown');
  await expect(rows.nth(1)).toBeFocused();
  // Read before the change, so that the last assertion can show that the brand wasn't in this row
  // from the start. Otherwise finding it in the list would prove little.
  const code = await rows.nth(1).innerText();
  await page.keyboard.press('Enter');

  const brand = page.getByRole('textbox', { name: 'Marka', exact: true });
  await brand.fill('Masadan');
  await page.keyboard.press('Control+s');
  await page.getByRole('button', { name: 'Tamam' }).click();
  await expect(page.getByTestId('list-page').getByText('Masadan')).toBeVisible();
  await expect(rows.filter({ hasText: 'Masadan' })).toBeFocused();
  expect(code).not.toContain('Masadan');
});
