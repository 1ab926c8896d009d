import { defineConfig } from '@playwright/test';
import { BROWSER, BROWSER_ARGS, TEST_URL } from './tests/browser/address.ts';

/** KESTRUP_URL: try the tests on a page that is already served, with its demo people. */
const url = process.env.KESTRUP_URL;

process.env.LC_ALL = 'C.UTF-8'; // where no language is set, browsers save no file under a Russian name

export default defineConfig({
  testDir: 'tests/browser',
  outputDir: 'dist/browser-tests',
  workers: 4,
  fullyParallel: true,
  timeout: 180_000, // on four cores some need half of it
  expect: { timeout: 20_000 },
  retries: process.env.CI ? 1 : 0, // the report names what needed it
  reporter: process.env.CI ? 'list' : 'line',
  use: {
    baseURL: url ?? TEST_URL,
    viewport: { width: 390, height: 844 },
    locale: 'ru-RU',
    screenshot: 'only-on-failure',
    serviceWorkers: 'block', // it stores the whole app for each new window: only tests that need it allow it
    launchOptions: { ...BROWSER, args: BROWSER_ARGS },
  },
  webServer: url
    ? undefined
    : {
        command: 'node --disable-warning=MODULE_TYPELESS_PACKAGE_JSON tests/browser/serve.ts',
        url: TEST_URL,
        stdout: 'ignore',
      },
});
