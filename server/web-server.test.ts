import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { serveWebApp } from './web-server.ts';

const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-web-'));
const SCRIPT = '/_expo/static/js/entry-0123456789abcdef0123456789abcdef.js';
const COMPRESSED_SCRIPT = '/_expo/static/js/packed-0123456789abcdef0123456789abcdef.js';
let web: Awaited<ReturnType<typeof serveWebApp>>;

beforeAll(async () => {
  const app = path.join(folder, 'web');
  mkdirSync(path.dirname(app + SCRIPT), { recursive: true });
  writeFileSync(`${app}/index.html`, '<!doctype html><script>boot()</script><p>Kestrup');
  writeFileSync(app + SCRIPT, 'run();'.repeat(1000));
  writeFileSync(app + COMPRESSED_SCRIPT, 'run();'.repeat(1000));
  writeFileSync(`${app}${COMPRESSED_SCRIPT}.br`, brotliCompressSync('packed();'));
  writeFileSync(`${folder}/secrets.json`, '{}');
  web = await serveWebApp({ folder: app, port: 0, apiUrl: 'http://localhost:4000' });
});
afterAll(async () => {
  await web.close();
  rmSync(folder, { recursive: true });
});

test.each([
  ['/', 200, 'no-cache'],
  ['/chats/5b0c?x=1', 200, 'no-cache'],
  ['/invite/anna@example.com', 200, 'no-cache'],
  [SCRIPT, 200, 'immutable'],
  ['/_expo/static/js/gone.js', 404, null],
  [`${COMPRESSED_SCRIPT}.br`, 404, null],
])('%s returns %d with cache control %s', async (address, status, cacheControl) => {
  const response = await fetch(web.url + address);
  expect(response.status).toBe(status);
  if (cacheControl) expect(response.headers.get('cache-control')).toContain(cacheControl);
  if (cacheControl === 'no-cache') expect(await response.text()).toContain('Kestrup');
});

test('scripts are served compressed, and the page may connect to the API', async () => {
  const script = await fetch(web.url + SCRIPT, { headers: { 'Accept-Encoding': 'br' } });
  expect(script.headers.get('content-encoding')).toBe('br');
  expect(Number(script.headers.get('content-length'))).toBeLessThan(200);
  expect(await script.text()).toBe('run();'.repeat(1000));
  const policy = (await fetch(web.url)).headers.get('content-security-policy');
  expect(policy).toContain('ws://localhost:4000');
});

test('a script compressed at build time is served as built', async () => {
  const fetchScript = async (encoding: string) => {
    const headers = { 'Accept-Encoding': encoding };
    return (await fetch(web.url + COMPRESSED_SCRIPT, { headers })).text();
  };
  expect(await fetchScript('br')).toBe('packed();');
  expect(await fetchScript('gzip')).toBe('run();'.repeat(1000));
});

test.each(['/../secrets.json', '/%2e%2e/secrets.json', '/..%2fsecrets.json', '/%zz'])(
  '%s cannot leave the served folder',
  async (address) => {
    const { port } = new URL(web.url);
    const content = await new Promise<string>((resolve) => {
      // fetch would normalize the path before sending it
      request({ port, host: '127.0.0.1', path: address }, (response) => {
        let text = '';
        response.on('data', (part) => {
          text += part;
        });
        response.on('end', () => resolve(text));
      }).end();
    });
    expect(content).not.toBe('{}');
  },
);
