import { type App, expect } from './app.ts';

/** Ways through the app that several tests take. */
export const codes = (count: number) =>
  Array.from({ length: count }, (_, i) => {
    const digits = `2000042${String(i + 1).padStart(5, '0')}`;
    const sum = [...digits].reduce((all, digit, at) => all + Number(digit) * (at % 2 ? 3 : 1), 0);
    return digits + ((10 - (sum % 10)) % 10);
  });

export async function newInvoice(app: App, kind?: string) {
  await app.page.getByText('Belgeler', { exact: true }).click();
  await app.page.getByText('Faturalar').click();
  await addInvoice(app, kind);
}

/** Slides a row of a list aside, to its buttons at the right or at the left. */
export async function slideRow({ page }: App, name: string, buttons: 'right' | 'left') {
  const row = page.getByTestId(name).last();
  // What has just come to the front takes no touch in its first moments; this waits until it does.
  await row.click({ trial: true });
  const { y } = (await row.boundingBox())!;
  const [from, to] = buttons === 'right' ? [320, 60] : [60, 320];
  await page.mouse.move(from, y + 10);
  await page.mouse.down();
  await page.mouse.move(to, y + 12, { steps: 8 });
  await page.mouse.up();
}

/** From the list of invoices. */
export async function addInvoice({ page }: App, kind = 'Toptan Satış') {
  await page.getByTestId('action-button').click();
  const entry = page.getByText(`] ${kind}`, { exact: false }).first();
  const further = page.getByTestId('action-button-forward');
  // The kinds stand on several pages.
  while (!(await entry.isVisible())) await further.click();
  await entry.click();
}

export async function chooseAccount({ page }: App, code: string, name: string) {
  const field = page.getByRole('textbox', { name: 'Cari Kodu' });
  await field.fill(code);
  await field.press('Enter');
  await expect(page.getByText(name, { exact: true })).toBeVisible();
}

export async function scan({ page }: App, all: string[]) {
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  for (const code of all) {
    await page.getByTestId('barkod-input').fill(code);
    await page.keyboard.press('Enter');
  }
}
