import { globSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import AxeBuilder from '@axe-core/playwright';
import { type App, expect, type Page, test } from './app.ts';

/** What an opener hands over, for the screens that make no sense without it. */
const HANDED: Record<string, object> = {
  Scf2201: { parameters: { sifTur: '3', sifType: 'FAT', isKasaFisi: false } },
};

const press =
  (...names: (string | RegExp)[]) =>
  async (page: Page) => {
    for (const name of names) {
      const button = page
        .getByRole('button', { name, exact: true })
        .or(page.getByRole('tab', { name, exact: true }));
      await button.last().click({ timeout: 5000 });
    }
  };
const addLine = (tab: string) => press(tab, 'YENİ EKLE');

/** Pages that only another screen can open: the screen, and the way to them. */
const INSIDE: Record<string, [of: string, way: (page: Page) => Promise<void>]> = {
  NuvSortsPage: ['Scf2190', press('Sıralama')],
  NuvFilterPage: ['Scf2190', press('Filtreler')],
  NuvParamsPage: ['Scf2190', press('Diğer')],
  NuvListDesigner: [
    'Scf2190',
    async page => {
      await page.getByText('Ovakesen').first().click({ delay: 800 });
      await page.getByText('Liste Tasarımı').click({ timeout: 5000 });
    },
  ],
  Scf1101Adresler: ['Scf1101', addLine('Adresler')],
  Scf1101Yetkililer: ['Scf1101', addLine('Yetkililer')],
  Scf1101Bankalar: ['Scf1101', addLine('Banka Hesapları')],
  Scf1301Kalemler: ['Scf1301', addLine('Kalemler')],
  Scf2201TopluKalemEkle: ['Scf2201', press('Kalemler', 'Toplu Barkod')],
  Scf2201Altlar: ['Scf2201', addLine('İndirim ve Masraflar')],
  Scf2201Kalemler: [
    'Scf2201',
    async page => {
      await press('Kalemler')(page);
      await page.getByTestId('barkod-input').fill('2000042000011');
      await page.keyboard.press('Enter');
      await page.getByRole('button', { name: /^1\. / }).first().click({ timeout: 5000 });
    },
  ],
};
/** Parts that other screens place; alone they show nothing to use. */
const PARTS = ['NuvSpinnerWithoutModal'];
/** The way into the session: walked by every test that logs in. */
const BEFORE = ['Sis2102', 'Sis2101'];

const RULES = [
  'button-name',
  'label',
  'link-name',
  'image-alt',
  'aria-valid-attr-value',
  'aria-allowed-attr',
  'aria-required-attr',
  'color-contrast',
  'target-size',
];

const SIZES = { phone: { width: 390, height: 844 }, tablet: { width: 1180, height: 820 } };

/** Nothing is on its way any more, and nobody in sight is waiting. */
async function settled({ page, server }: App): Promise<void> {
  let before = -1;
  const quiet = async () => {
    // The document that the screen before left open is offered back, as it should be.
    if (await page.getByText('Kaydedilmemiş veriler getirilsin mi?').isVisible())
      await page.getByRole('button', { name: 'Vazgeç' }).click();
    const count = server.calls().length;
    const still = count === before;
    before = count;
    return still && !(await page.evaluate(isWaiting));
  };
  await expect.poll(quiet, { intervals: [150], timeout: 15_000 }).toBe(true);
}

const isWaiting = () =>
  [...document.querySelectorAll('[role=progressbar]')].some(bar => {
    const { top, bottom } = bar.getBoundingClientRect();
    return bar.checkVisibility() && bottom > 0 && top < innerHeight;
  });

const launch = (name: string) => ({
  screenName: name,
  templateType: name.toLowerCase().replace('functional', ''),
  moduleName: name.slice(0, 3).toLowerCase(),
  mod: 'New',
  pageType: 'Normal',
  title: name,
  parameters: {},
  ...HANDED[name],
});

async function open(app: App, name: string): Promise<void> {
  const [screen, way] = INSIDE[name] ?? [name];
  await app.page.evaluate(([n, props]) => (globalThis as any).openScreen(n, props), [
    screen,
    launch(screen),
  ] as const);
  await settled(app);
  if (!way) return;
  await way(app.page);
  await settled(app);
}

/** Everything that is wrong with one screen, in words. */
async function look(app: App, name: string, mayAll: boolean): Promise<string[]> {
  const { page, server } = app;
  const faults: string[] = [];
  const onError = (error: Error) => faults.push(`error: ${error.message.slice(0, 200)}`);
  page.on('pageerror', onError);
  await open(app, name).catch(error => {
    // What a user may not do isn't offered, so the way to it can end early.
    if (mayAll || !INSIDE[name]) faults.push(String(error).split('\n')[0]!);
  });
  const text = await page.getByRole('main').last().innerText();
  if (text.includes('Ekran açılamadı')) faults.push('failed to open');
  if (text.trim().length < 3) faults.push('empty');
  const { violations } = await new AxeBuilder({ page }).withRules(RULES).analyze();
  for (const { id, nodes } of violations)
    faults.push(
      `${id}: ${nodes
        .slice(0, 3)
        .map(node => node.html.slice(0, 200))
        .join(' | ')}`,
    );
  faults.push(...server.unknown().map(one => `the server doesn't know ${one}`));
  server.set({ clear: true });
  page.off('pageerror', onError);
  await page.evaluate(() => (globalThis as any).closeScreens());
  return faults;
}

const source = join(import.meta.dirname, '..', 'src');
const areas = globSync('**/screens.ts', { cwd: source })
  .map(file => ({
    area: dirname(file),
    names: [...readFileSync(join(source, file), 'utf8').matchAll(/^ {2}(\w+): \(\) =>/gm)]
      .map(([, name]) => name!)
      .filter(name => !PARTS.includes(name) && !BEFORE.includes(name)),
  }))
  .filter(({ names }) => names.length);

// The areas' tables of contents say what there is: screens that are added later are taken in by themselves.
for (const { area, names } of areas)
  for (const [device, viewport] of Object.entries(SIZES))
    for (const user of ['demo', 'satis'])
      test(`${area}: every screen opens for ${user} on a ${device}`, async ({ app }) => {
        test.setTimeout(20_000 + names.length * 20_000);
        await app.page.setViewportSize(viewport);
        await app.login(user);
        const faults: Record<string, string[]> = {};
        for (const name of names) {
          const found = await look(app, name, user === 'demo');
          if (found.length) faults[name] = found;
        }
        expect(faults).toEqual({});
      });
