import { type AddressInfo, connect, createServer } from 'node:net';
import type { Page } from 'playwright-core';
import { buildWeb } from '../scripts/build-web.mjs';
import { serveWebApp } from '../server/web-server.ts';
import type { Bench, Measurement } from './steps.ts';

/** Returns the compressed size of all scripts that a first visit loads until the page is idle. */
async function measureFirstVisit(bench: Bench) {
  const page = await bench.openFreshPage();
  let bytes = 0;
  const client = await page.context().newCDPSession(page);
  const scripts = new Set<string>();
  await client.send('Network.enable');
  // Files from its cache would count as zero.
  await client.send('Network.setBypassServiceWorker', { bypass: true });
  client.on('Network.responseReceived', ({ requestId, type }) => type === 'Script' && scripts.add(requestId));
  client.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    if (scripts.has(requestId)) bytes += encodedDataLength;
  });
  await page.goto(bench.url, { waitUntil: 'networkidle' });
  await page.getByPlaceholder('Пароль').waitFor();
  await page.context().close();
  return bytes;
}

/**
 * Starts a proxy that counts what the page and its service worker download from the web server at
 * `serverPort`.
 */
async function startCountingProxy() {
  const proxy = { serverPort: 0, bytes: 0 };
  const server = createServer((browser) => {
    const webServer = connect(proxy.serverPort);
    webServer.on('data', ({ length }) => (proxy.bytes += length));
    // Either side may abort a connection.
    for (const socket of [browser, webServer]) socket.on('error', () => {});
    browser.pipe(webServer).pipe(browser);
  });
  await new Promise<void>((resolve) => server.listen(0, resolve));
  const { port } = server.address() as AddressInfo;
  return Object.assign(proxy, { url: `http://localhost:${port}`, close: () => server.close() });
}

/** Waits until the service worker has cached the newest version. Returns false if it was cached before. */
const waitForUpdate = (page: Page) =>
  page.evaluate(async () => {
    const registration = await navigator.serviceWorker.ready;
    await registration.update();
    const newWorker = registration.installing ?? registration.waiting;
    while (newWorker && newWorker.state !== 'activated') {
      await new Promise((resolve) => newWorker.addEventListener('statechange', resolve, { once: true }));
    }
    return Boolean(newWorker);
  });

/** Measures what a returning user downloads again after a release that changed one line of our code. */
async function measureUpdate({ openFreshPage, world }: Bench, folder: string) {
  const apiUrl = world.server.url;
  const proxy = await startCountingProxy();
  const oldServer = await serveWebApp({ folder, port: 0, apiUrl });
  proxy.serverPort = Number(new URL(oldServer.url).port);
  const page = await openFreshPage();
  await page.goto(proxy.url);
  await waitForUpdate(page);

  // The address is built into the code, so another one changes a single line.
  const { EXPO_PUBLIC_SHORT_LINK_SITE: site } = process.env;
  process.env.EXPO_PUBLIC_SHORT_LINK_SITE = `${site}/next`;
  await buildWeb(`${folder}-next`);
  process.env.EXPO_PUBLIC_SHORT_LINK_SITE = site;
  const newServer = await serveWebApp({ folder: `${folder}-next`, port: 0, apiUrl });
  await oldServer.close();
  proxy.serverPort = Number(new URL(newServer.url).port);
  proxy.bytes = 0;
  if (!(await waitForUpdate(page))) throw new Error('the service worker found no new version');
  await page.reload({ waitUntil: 'networkidle' });
  await page.context().close();
  await newServer.close();
  proxy.close();
  return proxy.bytes;
}

export async function measureDownloadSize(bench: Bench): Promise<Measurement[]> {
  const firstVisitBytes = await measureFirstVisit(bench);
  const updateBytes = await measureUpdate(bench, bench.buildFolder);
  return [
    { name: 'scripts of the first page', values: [firstVisitBytes / 1000], unit: 'KB', target: 600 },
    { name: 'download after a release', values: [updateBytes / 1000], unit: 'KB', target: 300 },
  ];
}
