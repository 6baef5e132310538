import { defineConfig } from '@playwright/test';
import { browsers } from './scripts/tools.mjs';

// The demo server stands in the same country as the browser: after nine in the evening, UTC is a day behind.
process.env.TZ = 'Europe/Istanbul';

const found = browsers();
/** A page lives for seconds here: the time in which its code is made quicker never comes back. */
const args = ['--js-flags=--no-opt,--no-maglev'];

/** Roads through the built app, each worker with a demo server of its own (see e2e/app.ts). */
export default defineConfig({
  testDir: 'e2e',
  fullyParallel: true,
  // More than the machine has cores: the longest tests wait most of their time.
  workers: '125%',
  // No measure of the app: on a busy machine the longest roads take more than a minute.
  timeout: 120_000,
  reporter: 'list',
  globalSetup: './e2e/serve.ts',
  use: {
    baseURL: `http://127.0.0.1:${process.env.E2E_PORT ?? 8099}`,
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    locale: 'tr-TR',
    timezoneId: process.env.TZ,
    screenshot: 'only-on-failure',
  },
  projects: [
    { name: 'quick', grepInvert: /@pdf/, use: { launchOptions: { executablePath: found?.quick, args } } },
    // Shows a PDF within the page.
    {
      name: 'whole',
      grep: /@pdf/,
      use: { channel: 'chromium', launchOptions: { executablePath: found?.whole, args } },
    },
  ],
});
