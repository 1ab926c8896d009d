import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test } from '@jest/globals';
import 'expo'; // installs the phone's own `fetch`

test('a request is repeated if only its response was lost', async () => {
  let requestCount = 0;
  const server = createServer((request, response) => {
    requestCount += 1;
    if (requestCount === 1) request.socket.destroy();
    else response.end('{}');
  });
  await new Promise<void>((resolve) => server.listen(0, resolve));
  process.env.EXPO_PUBLIC_API_URL = `http://localhost:${(server.address() as AddressInfo).port}`;
  const { ensureDeleted } = require('@/session/ensure-deleted') as typeof import('@/session/ensure-deleted');
  try {
    await ensureDeleted('/contacts/1', {});
    expect(requestCount).toBe(2);
  } finally {
    server.closeAllConnections();
    server.close();
  }
});
