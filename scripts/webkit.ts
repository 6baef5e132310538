/**
 * Tests the app in WebKit, the engine of every iPhone: logs in, scans an invoice, presses Back several times, and
 * saves. Playwright can't drive Debian's WebKit, so this calls its WebDriver directly. If it fails,
 * test-results/webkit.png shows the page.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { startServer } from '../demo-server/server.ts';
import { productBarcodes } from '../e2e/commonSteps.ts';
import { serveFolder } from '../e2e/serve.ts';
import { buildForTests, root } from './tools.mjs';

const screen = spawn('Xvfb', ['-displayfd', '1'], { stdio: ['ignore', 'pipe', 'ignore'] });
const [display] = await once(screen.stdout, 'data');
const portOf = (server: Server) => (server.address() as AddressInfo).port;
const free = createServer().listen();
await once(free, 'listening');
const port = portOf(free);
free.close();
const env = { ...process.env, DISPLAY: `:${String(display).trim()}` };
const driver = spawn('WebKitWebDriver', [`--port=${port}`], { env, stdio: 'ignore' });
const server = await startServer();
const app = await serveFolder(await buildForTests());

let session = '';
/**
 * Calls WebDriver for the current session, and returns its answer. POST if `given` is there, otherwise GET. Throws if
 * refused.
 */
async function callDriver(path: string, given?: object): Promise<any> {
  const answer = await fetch(`http://127.0.0.1:${port}/session${session}${path}`, {
    method: given ? 'POST' : 'GET',
    body: JSON.stringify(given),
  });
  const { value } = (await answer.json()) as any;
  if (!answer.ok) throw new Error(value.message || value.error);
  return value;
}

/** Repeats an action until it succeeds. Throws after 20 seconds, naming `what` was tried. */
async function retry<T>(what: string, act: () => Promise<T>): Promise<T> {
  for (const began = Date.now(); ; await new Promise(resolve => setTimeout(resolve, 100)))
    try {
      return await act();
    } catch (cause) {
      if (Date.now() - began > 20_000) throw new Error(what, { cause });
    }
}

/** Returns the WebDriver path of the last element with this text, label or test id. Throws if there is none. */
async function find(name: string): Promise<string> {
  const value = `(//*[@aria-label="${name}" or @data-testid="${name}" or text()="${name}"])[last()]`;
  return `/element/${Object.values(await callDriver('/element', { using: 'xpath', value }))[0]}`;
}
const waitFor = (name: string) => retry(`see ${name}`, () => find(name));
const press = (name: string) =>
  retry(`press ${name}`, async () => callDriver(`${await find(name)}/click`, {}));
const type = (name: string, text: string) =>
  retry(`type into ${name}`, async () => callDriver(`${await find(name)}/value`, { text }));
const ENTER = '\uE007';

try {
  const { sessionId } = await retry('start', () => callDriver('', { capabilities: {} }));
  session = `/${sessionId}`;
  await callDriver('/window/rect', { width: 450, height: 900 });
  await callDriver('/url', { url: server.url });
  await callDriver('/url', { url: `http://127.0.0.1:${portOf(app)}` });
  await type('Üye Kodu', server.memberCode);
  await type('Kullanıcı Adı', 'demo');
  await type('Parola', 'demo');
  for (const name of ['Giriş Yap', 'Bağlan', 'Belgeler', 'Faturalar', 'action-button', '[3] Toptan Satış'])
    await press(name);
  await type('Cari Kodu', `120.003${ENTER}`);
  await waitFor('Dağserpen Turizm İşletmeleri A.Ş.');
  await press('Kalemler');
  for (const code of productBarcodes(2)) await type('barkod-input', code + ENTER);
  await waitFor('2. Defter Kareli 80 Yaprak');

  // Back asks, takes its question away, and asks again; no touch in between.
  const question = 'Değişiklik Kaydedilmedi';
  await callDriver('/back', {});
  await waitFor(question);
  await callDriver('/back', {});
  await retry('leave the question', async () => {
    if (await find(question).catch(() => '')) throw new Error('It is still there.');
  });
  await callDriver('/back', {});
  await waitFor(question);
  for (const name of ['Vazgeç', 'Kaydet', 'Tamam']) await press(name);
  await waitFor('Rapor ekranına gidilsin mi?');
} catch (error) {
  console.error(error);
  process.exitCode = 1;
  const folder = join(root, 'test-results');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'webkit.png'), await callDriver('/screenshot'), 'base64');
} finally {
  driver.kill();
  screen.kill();
  app.close();
  await server.close();
}
