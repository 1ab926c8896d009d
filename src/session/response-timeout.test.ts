import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, test, vi } from 'vitest';
import { settings } from '@/settings';
import { apiClient, TimeoutError } from './api-client';

test('a response that stalls in its body times out', async () => {
  const server = createServer((_request, response) => void response.writeHead(200).write('{"a":'));
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  settings.apiBaseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const { setTimeout: wait } = globalThis;
  vi.stubGlobal('setTimeout', (task: () => void, ms: number) => wait(task, ms / 100)); // a minute takes 0.6 s
  const response = apiClient.get('/');
  const timeout = new Promise((resolve) => wait(() => resolve('still waiting'), 3000));
  await expect(Promise.race([response, timeout])).rejects.toBeInstanceOf(TimeoutError);
  server.closeAllConnections();
  server.close();
});
