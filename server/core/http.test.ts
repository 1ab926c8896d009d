import { afterAll, beforeAll, expect, test } from 'vitest';
import { type ApiUser, request, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let anna: ApiUser;
beforeAll(async () => {
  server = await startServer();
  anna = await signIn(server);
});
afterAll(() => server.close());

test('requests work without a body, and invalid or oversized bodies are rejected', async () => {
  expect((await anna.call('GET', '/auth/me')).status).toBe(200);
  expect((await anna.call('POST', '/users/me/delete/request')).status).toBe(204);
  const send = (body: string) => {
    const headers = { 'Content-Type': 'application/json' };
    return fetch(`${server.url}/auth/prelogin`, { method: 'POST', headers, body });
  };
  for (const body of ['{', '[]', '"x"', 'null', '{"email":5}']) expect((await send(body)).status).toBe(400);
  expect((await send(`{"email":"${'x'.repeat(21 * 1024 * 1024)}"}`)).status).toBe(413);
});

test('large bodies are accepted only where users send images and long texts, and only with a valid token', async () => {
  // Parsing this would block the server for seconds.
  const nested = '['.repeat(18_000_000);
  const post = async (path: string, token = '') => {
    const headers = { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` };
    return (await fetch(server.url + path, { method: 'POST', headers, body: nested })).status;
  };
  expect(await post('/auth/prelogin')).toBe(413);
  expect(await post('/reports', anna.token)).toBe(413);
  expect(await post('/conversations/c/messages')).toBe(401);
  expect(await post('/conversations/c/messages', `${anna.token}x`)).toBe(401);
  const note = { noteCiphertext: 'x'.repeat(40_000), more: 'x'.repeat(4_000_000) };
  expect((await anna.call('PATCH', '/contacts/nobody/note', note)).status).toBe(404);
});

test('a path segment is decoded only once, and an unusual one is just an unknown id', async () => {
  for (const id of ['%2e%2e%2fdevices', '%2525', "'%20OR%201=1--", 'x'.repeat(900)]) {
    expect((await anna.call('DELETE', `/devices/${id}`)).status).toBe(404);
  }
});

test('the last value of a repeated query parameter counts', async () => {
  expect((await anna.call('GET', '/users/search?name=a&name=b&spaceId=x&spaceId=y')).status).toBe(403);
  expect((await anna.call('GET', '/inbox/delta?since=x&since=0')).status).toBe(200);
});

test('a long response is compressed', async () => {
  const headers = { Authorization: `Bearer ${anna.token}` };
  const response = await fetch(`${server.url}/gifs/featured`, { headers });
  expect(response.headers.get('content-encoding')).toBe('gzip');
  expect(await response.json()).toHaveProperty('results');
});

test('only the configured origins may read responses', async () => {
  const allowed = async (origin: string) => {
    const response = await fetch(`${server.url}/app-version`, { headers: { Origin: origin } });
    return response.headers.get('access-control-allow-origin');
  };
  expect(await allowed('http://localhost:8080')).toBe('http://localhost:8080');
  expect(await allowed('http://evil.example')).not.toBe('http://evil.example');
  const preflight = await fetch(`${server.url}/auth/me`, {
    method: 'OPTIONS',
    headers: { Origin: 'http://localhost:8080', 'Access-Control-Request-Method': 'PATCH' },
  });
  expect(preflight.headers.get('access-control-allow-methods')).toContain('PATCH');
});

test('simulated failures happen as often as requested, and a request whose response is dropped is still carried out', async () => {
  await server.control('PATCH', '/switches', { failNext: { count: 1, status: 503, path: '/auth' } });
  expect((await anna.call('GET', '/app-version')).status).toBe(200);
  expect((await anna.call('GET', '/auth/me')).status).toBe(503);
  expect((await anna.call('GET', '/auth/me')).status).toBe(200);
  await server.control('PATCH', '/switches', { failNext: { count: 1, status: 'drop', method: 'POST' } });
  await expect(anna.call('POST', '/app-feedback', { rating: 5 })).rejects.toThrow();
  expect((await anna.call('GET', '/app-feedback/status')).body).toEqual({ submitted: true });
});

test('a request repeated with the same `once` value is carried out once per chat, unless it failed', async () => {
  const createGroup = async () => {
    const { id } = (await anna.call('POST', '/conversations/group', { memberIds: [] })).body.conversation;
    await anna.call('PATCH', `/conversations/${id}/metadata`, { topicsEnabled: true });
    return id as string;
  };
  const [first, second] = [await createGroup(), await createGroup()];
  const topicIds = [];
  for (const id of [first, first, second]) {
    const path = `/conversations/${id}/topics?once=same`;
    topicIds.push((await anna.call('POST', path, { titleCiphertext: 'x' })).body.topic.id);
  }
  expect(topicIds[1]).toBe(topicIds[0]);
  expect(topicIds[2]).not.toBe(topicIds[0]);
  const createTopic = (body: object) => anna.call('POST', `/conversations/${first}/topics?once=failed`, body);
  expect((await createTopic({})).status).toBe(400);
  expect((await createTopic({ titleCiphertext: 'x' })).status).toBe(200);
});

test('responses are kept for retries, and a user who fills the memory evicts only their own', async () => {
  const { id } = (await anna.call('POST', '/conversations/group', { memberIds: [] })).body.conversation;
  const message = { clientMessageId: 'm', cryptoFormat: 'STUB_V1' };
  const path = `/conversations/${id}/messages`;
  await anna.call('POST', path, { ...message, ciphertext: 'x'.repeat(4_000_000) });
  const createSpaceOnce = async (user: ApiUser) =>
    (await user.call('POST', '/spaces?once=first', {})).body.id;
  const boris = await signIn(server);
  const [borisSpaceId, first] = [await createSpaceOnce(boris), await createSpaceOnce(anna)];
  expect(await createSpaceOnce(anna)).toBe(first);
  // The id of the message is known, so each response contains the 4 MB text again.
  for (let count = 0; count < 13; count += 1) {
    await anna.call('POST', `${path}?once=${count}`, { ...message, ciphertext: 'x' });
  }
  expect(await createSpaceOnce(anna)).not.toBe(first);
  expect(await createSpaceOnce(boris)).toBe(borisSpaceId);
});

test('control requests are rejected on the API port, from other origins and for other host names', async () => {
  const post = (headers: Record<string, string>) =>
    fetch(`${server.controlUrl}/reset`, { method: 'POST', headers, body: '{"data":"empty"}' });
  expect((await post({ 'Content-Type': 'application/json' })).status).toBe(403);
  expect((await request({ url: server.url }, 'GET', '/mails')).status).toBe(404);
  const { hostname, port } = new URL(server.controlUrl!);
  const { request: rawRequest } = await import('node:http');
  const status = await new Promise((resolve) => {
    const options = { hostname, port, path: '/mails', headers: { Host: 'evil.example' } };
    rawRequest(options, (response) => resolve(response.statusCode)).end();
  });
  expect(status).toBe(403);
});

test('the request log contains paths and parameter names, never values', async () => {
  await anna.call('GET', '/devices/me/prekeys/status?deviceId=secret-phrase');
  await anna.call('POST', '/group-invite-links/secret-token/accept');
  const log = JSON.stringify(await server.control('GET', '/log'));
  expect(log).toContain('/devices/me/prekeys/status');
  expect(log).toContain('/group-invite-links/:token/accept');
  expect(log).not.toMatch(/secret-(phrase|token)/);
  expect(log).not.toContain(anna.token);
});
