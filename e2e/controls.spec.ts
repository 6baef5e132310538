import { expect, type Page, test, waitUntilTouchable } from './app.ts';
import { openNewInvoice } from './commonSteps.ts';

/** Opens the page that shows all controls. It needs no login. */
const open = async (page: Page, props?: object) => {
  await page.goto('/');
  await page.waitForFunction('window.openKit');
  await expect(page.getByLabel('Üye Kodu')).toBeVisible();
  await page.evaluate(given => (globalThis as any).openKit(given), props);
  await waitUntilTouchable(page);
};

test('a scanned barcode doesn’t answer a question, and Escape closes only the question', async ({
  app: { page },
}) => {
  await open(page);
  const button = page.getByRole('button', { name: 'Warning', exact: true });
  await button.click();
  await page.keyboard.type('8690504012345\n');
  await expect(page.getByRole('dialog')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toBeHidden();
  await expect(page.getByText('Cevapsız')).toBeVisible();
  await expect(button).toBeFocused();
});

test('a long barcode arrives complete, however fast the scanner types', async ({ app: { page } }) => {
  await open(page);
  const field = page.getByLabel('Yetkili', { exact: true });
  await field.fill('');
  // All keys within one task of the page, so that React can't draw in between.
  await field.evaluate((input: HTMLInputElement) => {
    const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!;
    for (let at = 0; at < 120; at++) {
      set!.call(input, input.value + (at % 10));
      input.dispatchEvent(new Event('input', { bubbles: true }));
    }
  });
  await expect(field).toHaveValue('0123456789'.repeat(12));
});

test('switches, option lists and questions can be used with the usual keys', async ({ app: { page } }) => {
  await open(page);
  await page.getByRole('switch', { name: 'Pasif' }).focus();
  await page.keyboard.press('Space');
  await expect(page.getByRole('switch', { name: 'Pasif' })).toBeChecked();

  const branch = page.getByRole('combobox', { name: 'Şube', exact: true });
  await branch.focus();
  await page.keyboard.press('ArrowDown');
  await page.getByRole('radio', { name: 'Merkez' }).focus();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Space');
  await expect(branch).toHaveText('Depo');

  await page.getByRole('button', { name: 'İki soru' }).click();
  await expect(page.getByText('Belge silinsin mi?')).toBeVisible();
  await page.keyboard.press('Enter');
  await expect(page.getByText('Belge silinsin mi?'), 'too early to be an answer').toBeVisible();
  // A question takes no key in its first moments.
  await page.waitForTimeout(600);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Bağlı irsaliyeler de silinsin mi?')).toBeVisible();
});

test('a bottom sheet is closed by dragging it down', async ({ app: { page } }) => {
  await open(page);
  await page.getByRole('button', { name: 'Alttan sayfa aç' }).click();
  const title = page.getByRole('heading', { name: 'Seçenekler' });
  await title.click({ trial: true });
  const { x, y } = (await title.boundingBox())!;
  await page.mouse.move(x + 20, y + 10);
  await page.mouse.down();
  await page.mouse.move(x + 20, y + 20, { steps: 3 });
  await expect(title).toBeVisible();
  await page.mouse.move(x + 20, y + 90, { steps: 5 });
  await page.mouse.up();
  await expect(title).toBeHidden();
});

test('a double tap answers only the first of two questions', async ({ app: { page } }) => {
  await open(page);
  await page.getByRole('button', { name: 'İki soru' }).click();
  const answer = page.getByRole('button', { name: 'Sil', exact: true }).last();
  await answer.click({ trial: true });
  const { x, y, width, height } = (await answer.boundingBox())!;
  const tap = () => page.touchscreen.tap(x + width / 2, y + height / 2);
  await tap();
  await tap();
  await expect(page.getByText('Bağlı irsaliyeler de silinsin mi?')).toBeVisible();
  await answer.click({ trial: true });
  await tap();
  await expect(page.getByText('Bağlı irsaliyeler de silinsin mi?')).toBeHidden();
});

test('dates and amounts are shown in Turkish format, whatever the browser’s language is', async ({
  app: { page },
}, info) => {
  await open(page);
  const day = page.getByRole('combobox', { name: 'Bitiş Tarihi' });
  await day.click();
  await page.getByRole('textbox', { name: 'Tarih' }).fill('1.2.1985');
  await page.getByRole('button', { name: '14.02.1985' }).click();
  await expect(day).toHaveText('14.02.1985');

  const amount = page.getByRole('textbox', { name: 'Tutar', exact: true });
  await amount.click();
  await page.keyboard.type('1.234,5');
  await page.keyboard.press('Tab');
  await expect(amount).toHaveValue('1 234,50');
  await info.attach('kit', { body: await page.screenshot(), contentType: 'image/png' });
});

test('a tap outside takes over the date or time that was typed, and reports an impossible one', async ({
  app: { page },
}) => {
  await open(page);
  const enter = async (field: string, typed: string) => {
    await page.getByRole('textbox', { name: field }).fill(typed);
    await waitUntilTouchable(page);
    await page.mouse.click(5, 5);
  };
  const day = page.getByRole('combobox', { name: 'Bitiş Tarihi' });
  await day.click();
  await enter('Tarih', '3102');
  await expect(page.getByText('Böyle bir gün yok.')).toBeVisible();
  await enter('Tarih', '311226');
  await expect(day).toHaveText('31.12.2026');

  const hour = page.getByRole('combobox', { name: 'Saat', exact: true });
  await hour.click();
  await enter('Zaman', '2515');
  await expect(page.getByText('Böyle bir saat yok.')).toBeVisible();
  await enter('Zaman', '1715');
  await expect(hour).toHaveText('17:15');
});

test('typing into one of 200 fields redraws only that field', async ({ app: { page } }) => {
  await open(page, { fields: 200 });
  const draws = () => page.evaluate(() => ({ ...(globalThis as any).kitDraws }) as Record<string, number>);
  await page.getByRole('textbox', { name: 'Alan 101', exact: true }).click();
  const before = await draws();
  await page.keyboard.type('ışık');
  const after = await draws();
  expect(Object.keys(after).filter(name => after[name] !== before[name])).toEqual(['Alan 101']);
});

test('the first typed digit replaces the content of a number field, and the next ones follow it, also while the page is busy', async ({
  app: { page },
}) => {
  await open(page);
  const field = page.getByRole('textbox', { name: 'Tutar', exact: true });
  await field.fill('1234,5');
  await field.blur();
  // Block the page when the field gets the focus, so that the keys arrive before it has selected its content.
  await field.evaluate(box => {
    const busy = () => {
      for (const until = performance.now() + 200; performance.now() < until; );
    };
    box.addEventListener('focus', busy, { once: true });
  });
  const { x, y, width, height } = (await field.boundingBox())!;
  await Promise.all([page.mouse.click(x + width / 2, y + height / 2), page.keyboard.type('6400')]);
  await expect(field).toHaveValue('6400');
});

test('the first tap into a number field selects its content, and the second one places the cursor', async ({
  app: { page },
}) => {
  await open(page);
  const field = page.getByRole('textbox', { name: 'Tutar', exact: true });
  await field.fill('47,5');
  await field.press('Tab');
  await page.keyboard.press('Shift+Tab');
  await expect(field).toBeFocused();
  await field.click();
  await page.keyboard.type('45');
  await expect(field).toHaveValue('45');
  await field.click();
  await page.keyboard.type('6');
  await expect(field).toHaveValue('456');
});

test('a double tap on a tab opens that tab, though the tab bar scrolls between the taps', async ({ app }) => {
  const { clock, touchscreen } = app.page;
  await clock.install();
  await app.login();
  await openNewInvoice(app);
  const tab = app.page.getByRole('tab', { name: 'Kalemler' });
  await tab.click({ trial: true });
  const { x, y, width } = (await tab.boundingBox())!;
  // With a stopped clock both taps happen at the same moment for the app, however slow the machine is.
  await clock.pauseAt(Date.now() + 1000);
  await touchscreen.tap(x + width / 2, y + 20);
  const place = async () => (await tab.boundingBox())!.x;
  await expect.poll(place, 'the bar moves').not.toBe(x);
  await touchscreen.tap(x + width / 2, y + 20);
  await clock.resume();
  await expect(app.page.getByTestId('barkod-input')).toBeVisible();
  await expect(tab).toHaveAttribute('aria-selected', 'true');
});
