import { afterAll, beforeAll, expect, test } from 'vitest';
import { signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
beforeAll(async () => {
  server = await startServer();
});
afterAll(() => server.close());

test('a few URLs have a preview with an image, all others have none', async () => {
  const anna = await signIn(server);
  const loadPreview = async (address: string) =>
    (await anna.call('GET', `/link-previews?url=${encodeURIComponent(address)}`)).body;
  const { title, imageUrl } = await loadPreview('https://example.com/karelia?from=chat');
  expect(title).toContain('карельских');
  const image = await fetch(imageUrl);
  expect([image.headers.get('content-type'), (await image.bytes()).length > 10_000]).toEqual([
    'image/jpeg',
    true,
  ]);
  for (const address of ['https://example.com/', 'http://127.0.0.1:4001/', 'no address', 'constructor']) {
    expect(await loadPreview(address)).toEqual({});
  }
  expect((await fetch(`${server.url}/link-previews/${encodeURIComponent('../index.json')}`)).status).toBe(
    404,
  );
});
