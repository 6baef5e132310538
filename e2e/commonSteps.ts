/**
 * Steps that several browser tests share: opening lists and documents, filling in fields, waiting for drafts. Each
 * expects the app to be where its comment says.
 */
import { type App, expect, test } from './app.ts';

/**
 * Returns the barcodes of the demo company's first products: `productBarcodes(2)` gives those of KRT-001 and KRT-002.
 */
export const productBarcodes = (count: number) =>
  Array.from({ length: count }, (_, i) => {
    const digits = `2000042${String(i + 1).padStart(5, '0')}`;
    const sum = [...digits].reduce((all, digit, at) => all + Number(digit) * (at % 2 ? 3 : 1), 0);
    return digits + ((10 - (sum % 10)) % 10);
  });

/** Opens a new invoice from the main menu. `kind`: see `addInvoiceFromList`. */
export async function openNewInvoice(app: App, kind?: string) {
  await app.page.getByText('Belgeler', { exact: true }).click();
  await app.page.getByText('Faturalar').click();
  await addInvoiceFromList(app, kind);
}

/**
 * Does something, such as typing into a field, and waits until the app has stored the draft of it on the device, or
 * deleted one. Fails if no draft changes.
 */
export async function waitForDraftAfter({ page }: App, action: () => Promise<unknown>) {
  const draftHeaders = () =>
    page.evaluate(() =>
      Object.entries(localStorage)
        .filter(([name]) => /^kept\.\w+\.\w+\.\w+$/.test(name))
        .join(),
    );
  const before = await draftHeaders();
  await action();
  await expect.poll(draftHeaders).not.toBe(before);
  // That can still be the draft of the action before: wait until nothing more is written.
  let last: string;
  do {
    last = await draftHeaders();
    await page.waitForTimeout(400);
  } while ((await draftHeaders()) !== last);
}

/**
 * Clicks these entries of the main menu one after the other. Use it where the page is reloaded: screens opened by
 * `openScreen` don't come back.
 */
export async function openFromMenu({ page }: App, ...captions: string[]) {
  for (const caption of captions) await page.getByText(caption, { exact: true }).click();
}

/**
 * Runs in the page, by `page.addInitScript(…)`: the app then starts as if the browser had discarded its tab to save
 * memory.
 */
export const pretendTabWasDiscarded = () => Object.defineProperty(document, 'wasDiscarded', { value: true });

/**
 * Waits until the page has drawn what has arrived. For tests in which a late answer must change nothing: they have
 * nothing to wait for.
 */
export const waitForRender = ({ page }: App) =>
  page.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))));

/**
 * Swipes a list's row aside, which uncovers the buttons at its right or left end. `name` is the row's test id, such as
 * '120.003'.
 */
export async function swipeRow({ page }: App, name: string, buttonsAt: 'right' | 'left') {
  const row = page.getByTestId(name).last();
  await row.click({ trial: true });
  const { y } = (await row.boundingBox())!;
  const [from, to] = buttonsAt === 'right' ? [320, 60] : [60, 320];
  await page.mouse.move(from, y + 10);
  await page.mouse.down();
  await page.mouse.move(to, y + 12, { steps: 8 });
  await page.mouse.up();
}

/**
 * Opens a new invoice from the list of invoices. `kind` is its name in the menu, such as 'Toptan Satış' or 'Mal Alım'.
 */
export async function addInvoiceFromList({ page }: App, kind = 'Toptan Satış') {
  await page.getByTestId('action-button').click();
  const entry = page.getByText(`] ${kind}`, { exact: false }).first();
  const further = page.getByTestId('action-button-forward');
  // The menu has several pages.
  while (!(await entry.isVisible())) await further.click();
  await entry.click();
}

/** Clicks a button or a tab by its name. For buttons alone there is `app.press`. */
export const pressButtonOrTab = ({ page }: App, name: string) =>
  page.getByRole('button', { name, exact: true }).or(page.getByRole('tab', { name })).last().click();

/** Opens a field that offers options, such as 'Döviz', and picks one. */
export async function selectOption({ page }: App, field: string, option: string) {
  await page.getByRole('combobox', { name: field, exact: true }).filter({ visible: true }).click();
  await page.getByRole('radio', { name: option, exact: true }).click();
}

/** Enters a day, such as '15.01.2027', into a date field. */
export async function selectDay({ page }: App, field: string, day: string) {
  await page.getByRole('combobox', { name: field }).click();
  await page.getByRole('textbox', { name: 'Tarih' }).fill(day);
  await page.getByRole('button', { name: day }).click();
}

/** Types an account's code into the open document, and waits for its name. */
export async function chooseAccount({ page }: App, code: string, name: string) {
  const field = page.getByRole('textbox', { name: 'Cari Kodu' });
  await field.fill(code);
  await field.press('Enter');
  await expect(page.getByText(name, { exact: true })).toBeVisible();
}

/**
 * Types barcodes into the barcode field of the open document's lines. Doesn't wait until they are lines. See also
 * `app.scan`.
 */
export async function enterBarcodes({ page }: App, barcodes: string[]) {
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  for (const code of barcodes) {
    await page.getByTestId('barkod-input').fill(code);
    await page.keyboard.press('Enter');
  }
}

/** Opens a list of documents, such as 'Faturalar', through the main menu, from any screen without unsaved changes. */
export async function openDocumentList({ page }: App, title: string) {
  if (!(await page.getByText('Belgeler', { exact: true }).isVisible())) {
    await page.getByTestId('info-panel').click();
    await page.getByText('Ana Menüye Dön').click();
  }
  await page.getByText('Belgeler', { exact: true }).click();
  await page.getByText(title, { exact: true }).click();
}

/**
 * Opens the menu of a document's row in its list and clicks an entry. `number` is the document's, such as 'TK000004'.
 */
export const chooseRowMenuEntry = async ({ page }: App, number: string, entry: string) => {
  await page.getByText(`Fiş: ${number}`).filter({ visible: true }).first().click({ button: 'right' });
  await page.getByTestId(entry).click();
};

/** Saves the open document, agrees to all questions, and declines the report. Returns the document's number. */
export async function saveDocument({ page }: App): Promise<string> {
  const saved = page.getByText('Rapor ekranına gidilsin mi?', { exact: true });
  await page.getByTestId('Kaydet').filter({ visible: true }).click();
  // A document without a customer asks one question more.
  const sure = page.getByRole('dialog').filter({ hasNotText: 'Rapor ekranına' }).getByTestId('Tamam');
  await expect(async () => {
    if (!(await saved.isVisible())) await sure.click({ timeout: 500 });
    await expect(saved).toBeVisible({ timeout: 500 });
  }).toPass();
  const said = await page.getByText(/kaydedildi. Fiş No: /).innerText();
  await page.getByTestId('Vazgeç').click();
  return /Fiş No: (\S+)/.exec(said)![1]!;
}

/**
 * Creates photos as large as a camera's, under these file names. Returns their paths, for `setFiles`. They are full of
 * noise, as anything else would be compressed to a few kB, and are files, as Playwright takes seconds to hand over such
 * contents.
 */
export async function createCameraPhotos({ page }: App, ...names: string[]): Promise<string[]> {
  const photo = page.waitForEvent('download');
  await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 4032, height: 3024 });
    const paint = canvas.getContext('2d')!;
    const picture = paint.createImageData(4032, 3024);
    for (let at = 0; at < picture.data.length; at++)
      picture.data[at] = at % 4 === 3 ? 255 : 200 + Math.random() * 55;
    paint.putImageData(picture, 0, 0);
    const blob = await new Promise<Blob | null>(done => canvas.toBlob(done, 'image/jpeg', 0.95));
    Object.assign(document.createElement('a'), {
      href: URL.createObjectURL(blob!),
      download: 'foto.jpg',
    }).click();
  });
  const paths = names.map(name => test.info().outputPath(name));
  for (const path of paths) await (await photo).saveAs(path);
  return paths;
}
