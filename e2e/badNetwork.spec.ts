import type { Fault, LoggedCall } from '../demo-server/serverSettings.ts';
import { type App, expect, test } from './app.ts';
import {
  addInvoiceFromList,
  chooseAccount,
  enterBarcodes,
  openNewInvoice,
  productBarcodes,
  swipeRow,
  waitForDraftAfter,
} from './commonSteps.ts';

/** What goes wrong with the one call that a step makes. */
const FAULTS: Record<string, Partial<Fault> | 'taken'> = {
  'the answer comes late': { kind: 'slow', ms: 1500 },
  'no answer comes': { kind: 'silent' },
  'the work is done and the connection cut': { kind: 'cut' },
  'the login was lost': { kind: 'lost' },
  'the server refuses': { kind: 'refused' },
  'a page comes instead of an answer': { kind: 'html', status: 502 },
  'somebody else has taken the login over': 'taken',
};
/** Longer than the app waits for any call. */
const LONGER_THAN_TIMEOUT = 95_000;

interface Step {
  name: string;
  /** The call that meets the fault. */
  method: string;
  /** What a user does here, whatever the last try has left on the screen. */
  act(app: App): Promise<void>;
  isDone(app: App): Promise<boolean>;
}
interface Task {
  name: string;
  start(app: App): Promise<void>;
  steps: Step[];
  /** What was typed until this step is still on the screen. */
  isInputKept(app: App, step: number): Promise<boolean>;
  /** The call that stores what the road is about. */
  isFinalCall(call: LoggedCall): boolean;
}

const field = ({ page }: App, name: string) =>
  page.getByRole('textbox', { name, exact: true }).filter({ visible: true });
const readField = async (app: App, name: string) =>
  (await field(app, name).isVisible()) ? field(app, name).inputValue() : undefined;
const button = ({ page }: App, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true }).last();
const isShown = ({ page }: App, text: string | RegExp) =>
  page.getByText(text).filter({ visible: true }).first().isVisible();

const CUSTOMER = 'Dağserpen Turizm İşletmeleri A.Ş.';
const [CODE] = productBarcodes(1) as [string];

const TASKS: Task[] = [
  {
    name: 'an account card',
    async start(app) {
      await app.openScreen('Scf1100');
      await expect(app.page.getByTestId('120.003')).toBeVisible();
    },
    steps: [
      {
        name: 'opened',
        method: 'scf_carikart_getir',
        async act(app) {
          const { page } = app;
          if (await button(app, 'Tekrar Dene').isVisible()) return app.press('Tekrar Dene');
          await swipeRow(app, '120.003', 'right');
          await page.getByTestId('liste-degistir-btn').click();
        },
        isDone: app => field(app, 'Kısa Açıklama').isVisible(),
      },
      {
        name: 'given another salesperson',
        method: 'scf_satiselemani_listele',
        async act(app) {
          await field(app, 'Kısa Açıklama').fill('Öğleden sonra');
          await field(app, 'Satış Elemanı').fill('SE2');
          await field(app, 'Satış Elemanı').press('Enter');
        },
        isDone: async app =>
          (await readField(app, 'Satış Elemanı')) === 'SE2' && isShown(app, 'Ümit Çınarsezen'),
      },
      {
        name: 'saved',
        method: 'scf_carikart_guncelle',
        act: app => app.press('Kaydet', 'Tamam'),
        isDone: async app => !(await field(app, 'Kısa Açıklama').isVisible()),
      },
    ],
    isInputKept: async (app, step) => step < 1 || (await readField(app, 'Kısa Açıklama')) === 'Öğleden sonra',
    isFinalCall: call => call.method === 'scf_carikart_guncelle',
  },
  {
    name: 'an invoice',
    async start(app) {
      await app.openScreen('Scf2220');
      await expect(app.page.getByTestId('list-page')).toBeVisible();
    },
    steps: [
      {
        name: 'opened',
        method: 'tsifm_getir',
        act: async app =>
          (await button(app, 'Tekrar Dene').isVisible()) ? app.press('Tekrar Dene') : addInvoiceFromList(app),
        // Its number is drawn by itself, and sent by the same method as the customer.
        isDone: async app => !!(await readField(app, 'Fiş No')),
      },
      {
        name: 'given a customer',
        method: 'tsifm_degistir',
        async act(app) {
          await field(app, 'Cari Kodu').fill('120.003');
          await field(app, 'Cari Kodu').press('Enter');
        },
        isDone: app => isShown(app, CUSTOMER),
      },
      {
        name: 'given a line by its code',
        method: 'tsifm_barkod_islem',
        async act(app) {
          const again = button(app, `${CODE}: Tekrar gönder`);
          if (await again.isVisible()) return again.click();
          await app.page.getByRole('tab', { name: 'Kalemler' }).click();
          await app.page.getByTestId('barkod-input').clear();
          // Key by key, as a scanner does: a dialog may open in the middle of it.
          await app.scan(CODE);
        },
        isDone: async app => (await button(app, /^1\. .*Yaprak$/).isVisible()) && !(await isShown(app, CODE)),
      },
      {
        name: 'saved',
        method: 'tsifm_islem',
        act: app => app.press('Kaydet', 'Tamam'),
        isDone: async app =>
          (await isShown(app, /Kaydetme işlemi başarılı/)) || !(await button(app, 'Kaydet').isVisible()),
      },
    ],
    async isInputKept(app, step) {
      if (step < 2) return true;
      const line = button(app, /^1\. .*Yaprak$/);
      if (await line.isVisible()) return (await line.innerText()).includes('1,00 Adet');
      return (await isShown(app, CODE)) || (await readField(app, 'Barkod')) === CODE;
    },
    isFinalCall: call => call.method === 'tsifm_islem' && call.args.islem_tipi === 'tsifm_save',
  },
  {
    name: 'a cash slip',
    async start(app) {
      await app.openScreen('Scf3100');
      await expect(app.page.getByTestId('list-page')).toBeVisible();
    },
    steps: [
      {
        name: 'opened',
        method: 'sis_dinamik_ekran_getir',
        async act(app) {
          if (await button(app, 'Tekrar Dene').isVisible()) return app.press('Tekrar Dene');
          await app.page.getByTestId('action-button').click();
          await app.page.getByText('(TAH) Cari Hesap Tahsilat').click();
        },
        isDone: app => field(app, 'Tutar').isVisible(),
      },
      {
        name: 'given a customer',
        method: 'scf_carikart_listele',
        async act(app) {
          await field(app, 'Tutar').fill('250');
          await field(app, 'Cari Kart').fill('120.003');
          await field(app, 'Cari Kart').press('Enter');
        },
        isDone: app => isShown(app, CUSTOMER),
      },
      {
        name: 'saved',
        method: 'scf_kasaislemleri_ekle',
        async act(app) {
          await app.press('Kaydet', 'Tamam');
          // Asked after a try without an answer; the list doesn't have the slip.
          await button(app, 'Tekrar Gönder')
            .click({ timeout: 1000 })
            .catch(() => {});
        },
        isDone: async app =>
          (await isShown(app, /Kaydetme işlemi başarılı/)) || !(await button(app, 'Kaydet').isVisible()),
      },
    ],
    isInputKept: async (app, step) => step < 1 || /^250\b/.test((await readField(app, 'Tutar')) ?? ''),
    isFinalCall: call => call.method === 'scf_kasaislemleri_ekle',
  },
  {
    name: 'the design of a list row',
    async start(app) {
      await app.openScreen('Scf2190');
      await app.page.getByText('OVAKES', { exact: true }).click({ button: 'right' });
      await app.page.getByText('Liste Tasarımı').click();
      await app.page.getByRole('combobox', { name: '2. Değer' }).click();
      await app.page.getByText('Yazı Ekle').click();
      await field(app, 'Yazı').fill('markası');
    },
    steps: [
      {
        name: 'saved',
        method: 'sis_kullanici_tercihi_ekle',
        act: app => app.press('Kaydet', 'Tamam'),
        isDone: async app => !(await field(app, 'Yazı').isVisible()),
      },
    ],
    isInputKept: async app => (await readField(app, 'Yazı')) === 'markası',
    isFinalCall: call => call.method === 'sis_kullanici_tercihi_ekle',
  },
];

const SAVED = /kaydedildi[.:]|güncellendi|eklendi\.|işlemi başarılı/i;
const GREETING = /^\S+ kullanıcısı sisteme bağlandı\.$/;
/** The user is told to look first whether the work was done. */
const CHECK_LIST_FIRST = /list(eden|eyi) kontrol edin/;

for (const road of TASKS)
  for (const [day, fault] of Object.entries(FAULTS))
    test(`${road.name}, when at each step ${day}`, async ({ app }) => {
      const { page } = app;
      const silent = fault !== 'taken' && fault.kind === 'silent';
      if (silent) await page.clock.install();
      await app.login();
      await road.start(app);
      for (const [at, step] of road.steps.entries())
        await test.step(step.name, () => checkStep(app, road, at, fault, silent));
    });

async function checkStep(app: App, road: Task, at: number, fault: Partial<Fault> | 'taken', silent: boolean) {
  const { page, server } = app;
  const step = road.steps[at]!;
  const isLast = at === road.steps.length - 1;
  const booked = () =>
    server.calls().filter(call => road.isFinalCall(call) && ['200', 'cut'].includes(String(call.code)))
      .length;
  const isDone = async () => (await step.isDone(app)) && (!isLast || booked() > 0);
  const says = async () =>
    (
      await page.locator('[data-testid="info-panel"], [role="dialog"], [role="alert"]').allTextContents()
    ).join('\n');

  const text = `Bugün olmaz: ${step.name}`;
  server.set(
    fault === 'taken' ? { logins: 'taken' } : { fault: { ...fault, method: step.method, text } as Fault },
  );
  let typed = at;
  if (fault === 'taken') {
    // The news may come before the user has typed all of it.
    page.setDefaultTimeout(3000);
    await step.act(app).catch(() => typed--);
    page.setDefaultTimeout(0);
  } else await step.act(app);
  if (silent) {
    await expect.poll(() => server.calls(step.method).at(-1)?.code).toBe('silent');
    await page.clock.fastForward(LONGER_THAN_TIMEOUT);
  }
  // Nothing fails in silence.
  const refused = fault !== 'taken' && fault.kind === 'refused';
  const isTold = async () => (refused ? (await says()).includes(text) : !GREETING.test(await says()));
  await expect.poll(async () => (await isDone()) || (await isTold())).toBe(true);

  if (fault === 'taken') {
    const back = button(app, 'Oturumu Geri Al');
    const login = page.getByLabel('Üye Kodu');
    await expect(back.or(login)).toBeVisible();
    if (await back.isVisible()) {
      const logins = server.calls('login').length;
      await back.click();
      // One that is still under way would undo what the next step does to the logins.
      await expect.poll(() => String(server.calls('login').slice(logins).at(-1)?.code)).toBe('200');
    } else {
      expect(typed, 'only what holds nothing typed may be closed').toBeLessThan(1);
      await app.login();
      await road.start(app);
      for (const before of road.steps.slice(0, at)) {
        await before.act(app);
        await expect
          .poll(async () => {
            // Half a customer was typed when the login went.
            if (await isShown(app, 'Kaydedilmemiş veriler getirilsin mi?')) await app.press('Tamam');
            return before.isDone(app);
          })
          .toBe(true);
      }
    }
    // A question that the news has covered still waits for its answer.
    await expect(back).toBeHidden();
  }

  const state = async () => ({
    // The form can close in between: then nobody waits for its fields.
    kept:
      (await isDone()) ||
      (await Promise.race([road.isInputKept(app, typed), page.waitForTimeout(1000)])) === true,
    saidSavedButIsNot: SAVED.test(await says()) && !booked(),
  });
  await expect.poll(state).toEqual({ kept: true, saidSavedButIsNot: false });

  // A refused code could be a new stock: this one isn't.
  if (await isShown(app, /için yeni stok kartı açılsın mı/)) await app.press('Vazgeç');
  // The network is well again: the user goes on as the app says, once it has done what it does by itself.
  await expect(page.getByText('Gönderiliyor')).toBeHidden();
  for (let turn = 0; turn < 3 && !(await isDone()); turn++) {
    const look = CHECK_LIST_FIRST.test(await says());
    const read = page.getByRole('dialog').getByRole('button', { name: 'Tamam', exact: true });
    if (await read.isVisible()) await read.click();
    if (look && booked()) break;
    // What the app does by itself may end while the user still reaches for the button.
    page.setDefaultTimeout(5000);
    await step.act(app).catch(() => {});
    page.setDefaultTimeout(0);
    await expect
      .poll(isDone)
      .toBe(true)
      .catch(() => {});
  }
  if (!isLast)
    await expect.poll(async () => (await isDone()) && (await road.isInputKept(app, at))).toBe(true);
  expect(booked()).toBe(isLast ? 1 : 0);
}

const QUESTION = /Kaydedilmemiş veriler getirilsin mi/;
const line = (app: App, name: RegExp) => button(app, name);
const startInvoice = async (app: App) => {
  await app.login();
  await openNewInvoice(app);
};

test('calls that reach the server twice and fingers that tap twice book nothing twice', async ({ app }) => {
  const { page, server } = app;
  await startInvoice(app);
  await chooseAccount(app, '120.003', CUSTOMER);
  server.set({ fault: { kind: 'closed', method: 'tsifm_barkod_islem' } });
  await enterBarcodes(app, [CODE]);
  await expect(page.getByText(/1 gönderildi, 2 eklendi/)).toBeVisible();
  await app.press('Düzelt');
  await expect(line(app, /^1\. .*Yaprak$/)).toContainText('1,00 Adet');

  server.set({ fault: { kind: 'closed', method: 'tsifm_islem' } });
  await button(app, 'Kaydet').dblclick();
  await button(app, 'Tamam').dblclick();
  await expect(page.getByText(/ama belge kaydedilmiş/)).toBeVisible();
  await app.press('Tamam', 'Vazgeç');
  await expect(page.getByRole('heading', { name: 'Fatura Listesi' })).toBeVisible();
  await expect(page.getByText(CUSTOMER).first()).toBeVisible();
  const saves = server.calls('tsifm_islem').filter(call => call.args.islem_tipi === 'tsifm_save');
  expect(saves.map(call => String(call.code))).toEqual(['closed', '400']);
});

test('a page that is killed gives back what was in the document and what was on its way there', async ({
  app,
}) => {
  const { page, server } = app;
  await startInvoice(app);
  await chooseAccount(app, '120.003', CUSTOMER);
  const [first, ...others] = productBarcodes(8) as [string, ...string[]];
  await enterBarcodes(app, [first]);
  await expect(line(app, /^1\. /)).toBeVisible();
  server.set({ fault: { kind: 'silent', method: 'tsifm_barkod_islem' } });
  for (const code of others) await waitForDraftAfter(app, () => enterBarcodes(app, [code]));
  await expect(page.getByText(/Gönderiliyor.*\+6/)).toBeVisible();

  await startInvoice(app);
  await expect(page.getByText(QUESTION)).toContainText(CUSTOMER);
  await app.press('Tamam');
  await page.getByRole('tab', { name: 'Kalemler' }).click();
  await expect(line(app, /^8\. /)).toBeVisible();
  await expect(line(app, /^9\. /)).toBeHidden();
});

test('a device without room says that nothing is kept, and later that something is missing', async ({
  app,
}) => {
  const { page } = app;
  await startInvoice(app);
  await chooseAccount(app, '120.003', CUSTOMER);
  await waitForDraftAfter(app, () => enterBarcodes(app, [CODE]));
  await expect(line(app, /^1\. /)).toBeVisible();
  const fill = () =>
    page.evaluate(() => {
      for (let size = 1 << 20; size; size >>= 1)
        for (let i = 0; i < 20; i++)
          try {
            localStorage.setItem(`dolu${size}.${localStorage.length}`, 'x'.repeat(size));
          } catch {
            break;
          }
    });
  await fill();
  // It is said as soon as something is written: the next code, or a late copy of the first one, which lies over the field.
  const full = page.getByText(/Cihazda yer kalmadı/);
  let isTold = false;
  await page.addLocatorHandler(full, async () => {
    isTold = true;
    // The half of a copy that was taken away again has left room for the next code.
    await fill();
    await app.press('Tamam');
  });
  await enterBarcodes(app, productBarcodes(2).slice(1));
  await page.removeLocatorHandler(full);
  if (!isTold) {
    await expect(full).toBeVisible();
    await app.press('Tamam');
  }
  await startInvoice(app);
  await expect(page.getByText(QUESTION)).toContainText('son girilenler saklanamamış');
});
