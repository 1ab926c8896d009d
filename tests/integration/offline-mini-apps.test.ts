import { type Browser, chromium } from '@playwright/test';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { embedBridge } from '@/features/bots/mini-apps/bridge/offline-page';
import {
  buildOfflinePage,
  captureMiniAppResource,
  MINI_APP_CAPTURE_SCRIPT,
  refreshMiniAppCache,
} from '@/messaging/mini-app-cache';
import type { MiniAppCachedSession } from '@/model/types/bots';
import { BROWSER } from '../browser/environment';
import { startServer } from '../helpers/server';

let browser: Browser;
beforeAll(async () => {
  setActiveAccountScope('anna');
  browser = await chromium.launch({ ...BROWSER, args: ['--no-sandbox'] });
});
afterAll(() => browser.close());

const launch = `#kpWebAppData=${encodeURIComponent('user={"first_name":"Анна"}')}`;

test('a mini app opens from its offline copy, with the data it had loaded, when its server is unreachable', async () => {
  const server = await startServer();
  const uri = `${server.url}/apps/demo/?bot=weather${launch}`;
  const page = await browser.newPage();
  const capturedKeys: string[] = [];
  // Receives the messages of the page, as the app does from a web view on a phone.
  await page.exposeFunction('forwardMessage', async (data: string) => {
    const { kpCache, key, mime, b64 } = JSON.parse(data);
    if (kpCache !== 'put') return;
    await captureMiniAppResource('bot', key, mime, b64);
    capturedKeys.push(key);
  });
  await page.addInitScript(
    `window.ReactNativeWebView = { postMessage: (data) => window.forwardMessage(data) };`,
  );
  const loadPageData = async () => {
    await page.getByRole('button', { name: 'Данные страницы' }).click();
    await expect.poll(() => page.getByRole('log').innerText()).toContain('"утро":"06:40"');
  };

  await page.addInitScript(MINI_APP_CAPTURE_SCRIPT);
  await page.goto(uri);
  await loadPageData();
  await expect.poll(() => capturedKeys).toEqual(['/apps/demo/tides.json']);
  await refreshMiniAppCache('bot', uri, {} as MiniAppCachedSession);
  await server.close();

  const offlinePage = (await buildOfflinePage('bot'))!;
  await page.route(offlinePage.baseUrl, (route) =>
    route.fulfill({ contentType: 'text/html', body: embedBridge(offlinePage.html, uri) }),
  );
  await page.goto(offlinePage.baseUrl);
  expect(await page.getByText('Вас зовут Анна').isVisible()).toBe(true);
  const maxWidth = await page.locator('body').evaluate((body) => getComputedStyle(body).maxWidth);
  expect(maxWidth).toBe('704px'); // set by the app's style sheet
  await loadPageData();
});
