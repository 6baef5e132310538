import { type App, expect, test } from './app.ts';

/** Ways through the app that several tests take. */
export const productBarcodes = (count: number) =>
  Array.from({ length: count }, (_, i) => {
    const digits = `2000042${String(i + 1).padStart(5, '0')}`;
    const sum = [...digits].reduce((all, digit, at) => all + Number(digit) * (at % 2 ? 3 : 1), 0);
    return digits + ((10 - (sum % 10)) % 10);
  });

export async function openNewInvoice(app: App, kind?: string) {
  await app.page.getByText('Belgeler', { exact: true }).click();
  await app.page.getByText('Faturalar').click();
  await addInvoiceFromList(app, kind);
}

/** Does something, and waits until the device keeps it: the head of a copy is written last. */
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
  // What was done just before can have been written first.
  let last: string;
  do {
    last = await draftHeaders();
    await page.waitForTimeout(400);
  } while ((await draftHeaders()) !== last);
}

/** Opens a screen through the menu. A reloaded page opens only such screens again, and records of their lists. */
export async function openFromMenu({ page }: App, ...captions: string[]) {
  for (const caption of captions) await page.getByText(caption, { exact: true }).click();
}

/** For the page's next start: tells it that the browser had put its tab to sleep. */
export const pretendTabWasDiscarded = () => Object.defineProperty(document, 'wasDiscarded', { value: true });

/** Until what has come is on the screen: where a late answer must change nothing, there is nothing else to wait for. */
export const waitForRender = ({ page }: App) =>
  page.evaluate(() => new Promise(done => requestAnimationFrame(() => requestAnimationFrame(done))));

/** Slides a row of a list aside, to its buttons at the right or at the left. */
export async function swipeRow({ page }: App, name: string, buttonsAt: 'right' | 'left') {
  const row = page.getByTestId(name).last();
  // What has just come to the front takes no touch in its first moments; this waits until it does.
  await row.click({ trial: true });
  const { y } = (await row.boundingBox())!;
  const [from, to] = buttonsAt === 'right' ? [320, 60] : [60, 320];
  await page.mouse.move(from, y + 10);
  await page.mouse.down();
  await page.mouse.move(to, y + 12, { steps: 8 });
  await page.mouse.up();
}

/** From the list of invoices. */
export async function addInvoiceFromList({ page }: App, kind = 'Toptan Satış') {
  await page.getByTestId('action-button').click();
  const entry = page.getByText(`] ${kind}`, { exact: false }).first();
  const further = page.getByTestId('action-button-forward');
  // The kinds stand on several pages.
  while (!(await entry.isVisible())) await further.click();
  await entry.click();
}

/** A button or a tab, by its name. */
export const pressButtonOrTab = ({ page }: App, name: string) =>
  page.getByRole('button', { name, exact: true }).or(page.getByRole('tab', { name })).last().click();

/** An entry of a field that offers some. */
export async function selectOption({ page }: App, field: string, option: string) {
  await page.getByRole('combobox', { name: field, exact: true }).filter({ visible: true }).click();
  await page.getByRole('radio', { name: option, exact: true }).click();
}

export async function selectDay({ page }: App, field: string, day: string) {
  await page.getByRole('combobox', { name: field }).click();
  await page.getByRole('textbox', { name: 'Tarih' }).fill(day);
  await page.getByRole('button', { name: day }).click();
}

export async function chooseAccount({ page }: App, code: string, name: string) {
  const field = page.getByRole('textbox', { name: 'Cari Kodu' });
  await field.fill(code);
  await field.press('Enter');
  await expect(page.getByText(name, { exact: true })).toBeVisible();
}

export async function enterBarcodes({ page }: App, barcodes: string[]) {
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  for (const code of barcodes) {
    await page.getByTestId('barkod-input').fill(code);
    await page.keyboard.press('Enter');
  }
}

/** A kind of documents, from wherever the user is. */
export async function openDocumentList({ page }: App, title: string) {
  if (!(await page.getByText('Belgeler', { exact: true }).isVisible())) {
    await page.getByTestId('info-panel').click();
    await page.getByText('Ana Menüye Dön').click();
  }
  await page.getByText('Belgeler', { exact: true }).click();
  await page.getByText(title, { exact: true }).click();
}

/** From the menu of a document's row. */
export const chooseRowMenuEntry = async ({ page }: App, number: string, entry: string) => {
  await page.getByText(`Fiş: ${number}`).filter({ visible: true }).first().click({ button: 'right' });
  await page.getByTestId(entry).click();
};

/** Saves the open document and tells its number. */
export async function saveDocument({ page }: App): Promise<string> {
  const saved = page.getByText('Rapor ekranına gidilsin mi?', { exact: true });
  await page.getByTestId('Kaydet').filter({ visible: true }).click();
  // One without a customer asks once more.
  const sure = page.getByRole('dialog').filter({ hasNotText: 'Rapor ekranına' }).getByTestId('Tamam');
  await expect(async () => {
    if (!(await saved.isVisible())) await sure.click({ timeout: 500 });
    await expect(saved).toBeVisible({ timeout: 500 });
  }).toPass();
  const said = await page.getByText(/kaydedildi. Fiş No: /).innerText();
  await page.getByTestId('Vazgeç').click();
  return /Fiş No: (\S+)/.exec(said)![1]!;
}

/** As large as a camera makes them: sharp noise can't be packed. As files: the test's own way into the page takes seconds for each. */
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
