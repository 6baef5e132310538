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

/**
 * What goes wrong with a step's call, and how the demo server is told. 'taken': the login is taken over by
 * somebody else.
 */
const FAULTS: Record<string, Partial<Fault> | 'taken'> = {
  'the answer comes late': { kind: 'slow', ms: 1500 },
  'no answer comes': { kind: 'silent' },
  'the server does it, but its answer is lost': { kind: 'cut' },
  'the login has been lost': { kind: 'lost' },
  'the server refuses': { kind: 'refused' },
  'a web page comes instead of an answer': { kind: 'html', status: 502 },
  'somebody else has taken over the login': 'taken',
};
/** In milliseconds: longer than the app waits for any answer. */
const LONGER_THAN_TIMEOUT = 95_000;

interface Step {
  name: string;
  /** The server's method whose call gets the fault. */
  method: string;
  /** Does the step, also if an earlier try has failed and left its message or dialog open. */
  act(app: App): Promise<void>;
  isDone(app: App): Promise<boolean>;
}
interface Task {
  name: string;
  start(app: App): Promise<void>;
  steps: Step[];
  /** Returns whether all that was typed up to this step is still on the screen. */
  isInputKept(app: App, step: number): Promise<boolean>;
  /** Recognises the call that stores the record. It must succeed exactly once. */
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
        // The app sends the document's number by itself, with the same method as the next step's: wait for
        // it.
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
          // As a scanner, not by `fill`: a dialog may open between two keys.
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
          // After a try without an answer the app asks whether to send the slip again.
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
/** The app's request to check in the list whether the record was stored. */
const CHECK_LIST_FIRST = /list(eden|eyi) kontrol edin/;

for (const task of TASKS)
  for (const [problem, fault] of Object.entries(FAULTS))
    test(`${task.name} is saved once, though at each step ${problem}`, async ({ app }) => {
      const { page } = app;
      const silent = fault !== 'taken' && fault.kind === 'silent';
      if (silent) await page.clock.install();
      await app.login();
      await task.start(app);
      for (const [at, step] of task.steps.entries())
        await test.step(step.name, () => checkStep(app, task, at, fault, silent));
    });

/**
 * Does one step while its call fails in this way. Checks that the user is told, that nothing typed is lost, and that
 * the app never says "saved" when it isn't. Then repeats the step as a user would, until it is done. The last step must
 * store the record exactly once.
 */
async function checkStep(app: App, task: Task, at: number, fault: Partial<Fault> | 'taken', silent: boolean) {
  const { page, server } = app;
  const step = task.steps[at]!;
  const isLast = at === task.steps.length - 1;
  const countStored = () =>
    server.calls().filter(call => task.isFinalCall(call) && ['200', 'cut'].includes(String(call.code)))
      .length;
  const isDone = async () => (await step.isDone(app)) && (!isLast || countStored() > 0);
  const readMessages = async () =>
    (
      await page.locator('[data-testid="info-panel"], [role="dialog"], [role="alert"]').allTextContents()
    ).join('\n');

  const text = `Bugün olmaz: ${step.name}`;
  server.set(
    fault === 'taken' ? { logins: 'taken' } : { fault: { ...fault, method: step.method, text } as Fault },
  );
  let typed = at;
  if (fault === 'taken') {
    // The message about it may cover the form before all is typed.
    page.setDefaultTimeout(3000);
    await step.act(app).catch(() => typed--);
    page.setDefaultTimeout(0);
  } else await step.act(app);
  if (silent) {
    await expect.poll(() => server.calls(step.method).at(-1)?.code).toBe('silent');
    await page.clock.fastForward(LONGER_THAN_TIMEOUT);
  }
  // The user has to be told of every failure.
  const refused = fault !== 'taken' && fault.kind === 'refused';
  const isTold = async () =>
    refused ? (await readMessages()).includes(text) : !GREETING.test(await readMessages());
  await expect.poll(async () => (await isDone()) || (await isTold())).toBe(true);

  if (fault === 'taken') {
    const back = button(app, 'Oturumu Geri Al');
    const login = page.getByLabel('Üye Kodu');
    await expect(back.or(login)).toBeVisible();
    if (await back.isVisible()) {
      const logins = server.calls('login').length;
      await back.click();
      // Wait for the new login: arriving later, it would undo the next step's fault.
      await expect.poll(() => String(server.calls('login').slice(logins).at(-1)?.code)).toBe('200');
    } else {
      expect(typed, 'only what holds nothing typed may be closed').toBeLessThan(1);
      await app.login();
      await task.start(app);
      for (const before of task.steps.slice(0, at)) {
        await before.act(app);
        await expect
          .poll(async () => {
            // There is a draft if something was typed before the login was lost.
            if (await isShown(app, 'Kaydedilmemiş veriler getirilsin mi?')) await app.press('Tamam');
            return before.isDone(app);
          })
          .toBe(true);
      }
    }
    // The dialog about the login has to close before the question under it can be answered.
    await expect(back).toBeHidden();
  }

  const state = async () => ({
    // The form can close meanwhile: don't wait for its fields for ever.
    kept:
      (await isDone()) ||
      (await Promise.race([task.isInputKept(app, typed), page.waitForTimeout(1000)])) === true,
    saidSavedButIsNot: SAVED.test(await readMessages()) && !countStored(),
  });
  await expect.poll(state).toEqual({ kept: true, saidSavedButIsNot: false });

  // The app offers to create a product for the refused barcode: decline.
  if (await isShown(app, /için yeni stok kartı açılsın mı/)) await app.press('Vazgeç');
  // The fault is over. The app first repeats what it can by itself, then the user repeats the step if
  // necessary.
  await expect(page.getByText('Gönderiliyor')).toBeHidden();
  for (let turn = 0; turn < 3 && !(await isDone()); turn++) {
    const mustCheckList = CHECK_LIST_FIRST.test(await readMessages());
    const read = page.getByRole('dialog').getByRole('button', { name: 'Tamam', exact: true });
    if (await read.isVisible()) await read.click();
    if (mustCheckList && countStored()) break;
    // The app may finish the step by itself meanwhile: then the button is gone.
    page.setDefaultTimeout(5000);
    await step.act(app).catch(() => {});
    page.setDefaultTimeout(0);
    await expect
      .poll(isDone)
      .toBe(true)
      .catch(() => {});
  }
  if (!isLast)
    await expect.poll(async () => (await isDone()) && (await task.isInputKept(app, at))).toBe(true);
  expect(countStored()).toBe(isLast ? 1 : 0);
}

const QUESTION = /Kaydedilmemiş veriler getirilsin mi/;
const line = (app: App, name: RegExp) => button(app, name);
const startInvoice = async (app: App) => {
  await app.login();
  await openNewInvoice(app);
};

test('a repeated request or a double tap adds no second line and saves no second invoice', async ({
  app,
}) => {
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

test('the draft of a document also has the barcodes that were not yet sent when the page was killed', async ({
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

test('if the device has no space for a draft, the user is told at once, and again when the draft is offered', async ({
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
  // The message appears with the next write: after the next barcode, or already before it, and then covers
  // the field.
  const full = page.getByText(/Cihazda yer kalmadı/);
  let isTold = false;
  await page.addLocatorHandler(full, async () => {
    isTold = true;
    // The app has deleted a half-written draft, which has made room again.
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
