import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type Browser, expect, type Page } from '@playwright/test';
import { cancelReload, composer, openFriends, pickFiles } from './people.ts';
import { dropPhotos } from './photos.ts';
import { test } from './test.ts';

const sendFiles = (page: Page) => page.getByRole('button', { name: 'Отправить', exact: true }).click();
const findFile = (page: Page, name: string) => page.getByRole('log').getByRole('button', { name }).first();

/** Opens windows without file storage, as in private browsing. */
const openPrivately = (browser: Browser) =>
  openFriends(browser, {
    prepare: () => {
      StorageManager.prototype.getDirectory = () => Promise.reject(new DOMException('', 'SecurityError'));
    },
  });

/** Starts a proxy that stalls in the middle of each file. */
async function startStallingProxy() {
  const server = createServer(async ({ url }, response) => {
    const source = await fetch(url!.slice(1));
    const bytes = Buffer.from(await source.arrayBuffer());
    response.writeHead(200, { 'Content-Length': bytes.length, 'Access-Control-Allow-Origin': '*' });
    response.write(bytes.subarray(0, bytes.length / 2));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const close = () => {
    server.close();
    server.closeAllConnections();
  };
  return { address: `http://127.0.0.1:${port}/`, close };
}

test('photos can be sent both ways between private windows', async ({ browser }) => {
  const { igor, marina } = await openPrivately(browser);
  await dropPhotos(composer(igor), 1);
  await sendFiles(igor);
  const photo = (page: Page) => page.getByRole('log').locator('img[src^="blob:"]');
  await expect(photo(marina).first()).toBeVisible();
  await dropPhotos(composer(marina), 1);
  await sendFiles(marina);
  await expect(photo(igor).nth(1)).toBeVisible();
});

test('a download that was interrupted by reloading a private window can be completed', async ({
  browser,
}) => {
  const { igor, marina } = await openPrivately(browser);
  const stallingProxy = await startStallingProxy();
  const text = Array.from({ length: 200_000 }, (_, line) => `${line}`).join('\n');
  await marina.context().route(/\/storage\//, (route) => {
    route.continue({ url: stallingProxy.address + route.request().url() });
  });
  await pickFiles(igor, { 'список.txt': text });
  await sendFiles(igor);
  await findFile(marina, 'список.txt').tap();
  await expect(marina.getByText(/^[1-9]\d* КБ \/ /)).toBeVisible();
  await marina.context().unroute(/\/storage\//);
  stallingProxy.close();
  await marina.reload();
  const savedText = marina.waitForEvent('download').then(async (file) => readFile(await file.path(), 'utf8'));
  // The first taps may only download the file, without saving it.
  await expect(async () => {
    await findFile(marina, 'список.txt').tap();
    expect(await Promise.race([savedText, marina.waitForTimeout(1000)])).toBe(text);
  }).toPass();
});

test('a private window asks before it closes during an upload', async ({ browser }) => {
  const { igor } = await openPrivately(browser);
  await igor.context().route(/\/storage\//, () => {}); // never responds
  const uploadStarted = igor.waitForRequest(/\/storage\//);
  await pickFiles(igor, { 'план.txt': 'План' });
  await sendFiles(igor);
  await uploadStarted;
  await cancelReload(igor);
});
