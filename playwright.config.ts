import { defineConfig } from '@playwright/test';
import { browsers } from './scripts/tools.mjs';

// The demo server has to be in the browser's time zone: for three hours after midnight, UTC still has the day before.
process.env.TZ = 'Europe/Istanbul';

const found = browsers();
/** Without optimisation: a page is open for seconds here, which is too short for optimised code to pay off. */
const args = ['--js-flags=--no-opt,--no-maglev'];

/** Browser tests of the built app. Each worker has a demo server of its own: see e2e/app.ts. */
export default defineConfig({
  testDir: 'e2e',
  fullyParallel: true,
  // More than the machine has cores, as the longest tests mostly wait.
  workers: '125%',
  // On a busy machine the longest tests take more than a minute.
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
    // Tests with the tag @pdf need a complete browser, which shows a PDF within the page.
    {
      name: 'whole',
      grep: /@pdf/,
      use: { channel: 'chromium', launchOptions: { executablePath: found?.whole, args } },
    },
  ],
});
