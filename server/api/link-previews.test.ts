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
  const look = async (address: string) =>
    (await anna.call('GET', `/link-previews?url=${encodeURIComponent(address)}`)).body;
  const { title, imageUrl } = await look('https://example.com/karelia?from=chat');
  expect(title).toContain('карельских');
  const picture = await fetch(imageUrl);
  expect([picture.headers.get('content-type'), (await picture.bytes()).length > 10_000]).toEqual([
    'image/jpeg',
    true,
  ]);
  for (const address of ['https://example.com/', 'http://127.0.0.1:4001/', 'no address', 'constructor']) {
    expect(await look(address)).toEqual({});
  }
  expect((await fetch(`${server.url}/link-previews/${encodeURIComponent('../index.json')}`)).status).toBe(
    404,
  );
});
