import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';
import { BROWSER, BROWSER_ARGS, TEST_URL } from './tests/browser/environment.ts';

/** Set KESTRUP_URL to run the tests against a page that is already served, with its demo users. */
const url = process.env.KESTRUP_URL;

process.env.LC_ALL = 'C.UTF-8'; // without a locale, browsers fail to save files with Russian names

export default defineConfig({
  testDir: 'tests/browser',
  outputDir: 'dist/browser-tests',
  workers: Math.min(4, availableParallelism()),
  fullyParallel: true,
  timeout: 180_000, // some tests need half of it on four cores
  expect: { timeout: 20_000 },
  retries: process.env.CI ? 1 : 0, // the report lists retried tests
  reporter: process.env.CI ? 'list' : 'line',
  use: {
    baseURL: url ?? TEST_URL,
    viewport: { width: 390, height: 844 },
    locale: 'ru-RU',
    screenshot: 'only-on-failure',
    serviceWorkers: 'block', // it would cache the whole app for each new window; tests that need it allow it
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
