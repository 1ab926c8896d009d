import { afterAll, beforeAll, expect, test } from 'vitest';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
beforeAll(async () => {
  server = await startServer();
});
afterAll(() => server.close());

test.each([
  ['1.x/?ll=37.6,55.7&z=15&size=520,322&l=map&pt=37.6,55.7,pm2rdm', 'image/svg+xml', 'viewBox="0 0 520 322"'],
  ['tile/16/39610/20529', 'image/svg+xml', ' улица</text>'],
  ['map-widget/v1/?ll=37.6,55.7&z=16&pt=37.6,55.7&l=map', 'text/html', '{"latitude":55.7,"longitude":37.6}'],
  ['maps/?rtext=~55.7,37.6&rtt=auto', 'text/html', '{"latitude":55.7,"longitude":37.6}'],
  ['page', 'text/html', 'location.hash'],
  ['2.1/?apikey=local', 'text/javascript', 'window.ymaps'],
  ['address?latitude=55.7&longitude=37.6', 'application/json', ' улица, '],
  ['1.x/?ll=37.6,95&z=15&size=520,322', 'application/json', 'no such place'],
  ['1.x/?ll=37.6,55.7&z=15&size=9999,322', 'application/json', 'size'],
  ['maps/?pt=</script>,1', 'application/json', 'no such place'],
])('the maps service responds to %s with %s that contains %s', async (path, type, content) => {
  const response = await fetch(`${server.url}/maps/${path}`);
  expect(response.headers.get('content-type')).toContain(type);
  expect(await response.text()).toContain(content);
});
