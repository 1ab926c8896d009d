import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
beforeEach(async () => {
  server = await startServer();
});
afterEach(() => server.close());

test('a connection requires a valid token that belongs to its device', async () => {
  const anna = await signIn(server);
  const boris = await signIn(server);
  for (const auth of [
    { token: '' },
    { token: 'x.y.z' },
    { deviceId: boris.deviceId },
    { token: undefined },
  ]) {
    await expect(anna.connect(auth)).rejects.toThrow();
  }
  await anna.connect();
  expect(await anna.nextEvent('presence.snapshot')).toEqual({ onlineUserIds: [] });
  await server.control('POST', '/clock', { advanceMs: 901_000 });
  await expect(boris.connect()).rejects.toThrow('expired');
});

test('a background connection is confirmed, does not mark the user online and receives no typing events', async () => {
  const anna = await signIn(server);
  await anna.connect({ background: true });
  await anna.nextEvent('connection.background');
  expect(server.core.events.isConnected(anna.id)).toBe(false);
  for (const event of ['typing.update', 'message.new']) {
    await server.control('POST', '/events', { to: anna.username, event, payload: {} });
  }
  await anna.nextEvent('message.new');
  expect(anna.received).toEqual([]);
});

test("users who share a chat see each other's presence and typing; other users do not", async () => {
  const [anna, boris, eve] = [await signIn(server), await signIn(server), await signIn(server)];
  const { body } = await anna.call('POST', '/conversations/direct', { userId: boris.id });
  const conversationId = body.conversation.id;
  await boris.connect();
  const eveSocket = await eve.connect();
  const socket = await anna.connect();
  expect(await anna.nextEvent('presence.snapshot')).toEqual({ onlineUserIds: [boris.id] });
  expect(await boris.nextEvent('presence.online')).toEqual({ userId: anna.id });

  socket.emit('typing.start', { conversationId });
  expect(await boris.nextEvent('typing.update')).toEqual({ conversationId, userId: anna.id, isTyping: true });
  expect(await eveSocket.emitWithAck('typing.start', { conversationId })).toMatchObject({ ok: false });
  // While blocked, Boris sees Anna offline. Eve never sees anything.
  for (const { id } of [eve, boris]) {
    for (const method of ['POST', 'DELETE']) await anna.call(method, `/blocks/${id}`);
  }
  await boris.nextEvent('presence.offline');
  await boris.nextEvent('presence.online');
  await anna.call('PATCH', '/users/me/privacy', { lastSeen: 'CONTACTS' });
  await boris.nextEvent('presence.offline');
  await anna.call('POST', `/contacts/${boris.id}`);
  await boris.nextEvent('presence.online');
  anna.disconnect();
  expect(await boris.nextEvent('typing.update')).toMatchObject({ isTyping: false });
  const { lastSeenAt } = await boris.nextEvent('presence.offline');
  expect(Date.parse(lastSeenAt)).toBeGreaterThan(Date.now() - 10_000);
  expect(eve.received.filter(({ event }) => event !== 'presence.snapshot')).toEqual([]);
});

test('after a brief network loss users appear online again, except those who stay offline', async () => {
  const [anna, boris, eva] = [await signIn(server), await signIn(server), await signIn(server)];
  for (const other of [boris, eva]) await anna.call('POST', '/conversations/direct', { userId: other.id });
  for (const user of [anna, boris, eva]) await user.connect();
  await server.control('POST', '/drop-connections');
  await expect.poll(() => server.core.events.connections.size).toBe(0);
  anna.received.length = 0;
  await anna.connect();
  await boris.connect();
  const getOnlineIds = () => {
    const online = new Set<string>();
    for (const { event, payload } of anna.received) {
      if (event === 'presence.snapshot') for (const id of payload.onlineUserIds) online.add(id);
      if (event === 'presence.online') online.add(payload.userId);
      if (event === 'presence.offline') online.delete(payload.userId);
    }
    return [...online];
  };
  await expect.poll(getOnlineIds).toEqual([boris.id]);
  for (const [person, isOnline] of [
    [boris, true],
    [eva, false],
  ] as const) {
    const { body } = await anna.call('GET', `/users/${person.id}/public-profile`);
    expect(body.user.isOnline).toBe(isOnline);
  }
});

test('an unknown or invalid event is acknowledged with an error', async () => {
  const anna = await signIn(server);
  const socket = await anna.connect();
  const refusal = { ok: false, error: 'BAD_REQUEST' };
  const inheritedName: string = 'constructor'; // every object has this property
  expect(await socket.emitWithAck(inheritedName, {})).toEqual(refusal);
  expect(await socket.emitWithAck('typing.start', null)).toEqual(refusal);
  expect(await socket.emitWithAck('typing.start', { conversationId: 'unknown' })).toEqual(refusal);
});

test('typing updates are throttled when a user keeps starting and stopping', async () => {
  const [anna, boris] = [await signIn(server), await signIn(server)];
  const { body } = await anna.call('POST', '/conversations/direct', { userId: boris.id });
  const conversationId = body.conversation.id;
  await boris.connect();
  const socket = await anna.connect();
  for (let count = 0; count < 100; count += 1) {
    socket.emit('typing.start', { conversationId });
    await socket.emitWithAck('typing.stop', { conversationId });
  }
  socket.emit('typing.start', { conversationId });
  const getTypingEvents = () => boris.received.filter(({ event }) => event === 'typing.update');
  await expect.poll(() => getTypingEvents().at(-1)?.payload.isTyping).toBe(true);
  expect(getTypingEvents().length).toBeLessThan(50);
});

test('an event is serialized once, regardless of the number of connections', async () => {
  const anna = await signIn(server);
  const countSerializations = async () => {
    const toJSON = vi.fn(() => ({}));
    server.core.events.sendToAccount(anna.id, 'contacts.changed', { toJSON });
    await anna.nextEvent('contacts.changed');
    return toJSON.mock.calls.length;
  };
  await anna.connect();
  const once = await countSerializations();
  for (let count = 0; count < 3; count += 1) await anna.connect();
  expect(await countSerializations()).toBe(once);
});

test('a dropped connection looks like a network loss, so the client may reconnect', async () => {
  const anna = await signIn(server);
  const socket = await anna.connect();
  const reason = new Promise((resolve) => socket.once('disconnect', resolve));
  await server.control('POST', '/drop-connections', { username: anna.username });
  expect(await reason).not.toBe('io server disconnect');
});

test('events of a request wait for its response, and "inbox.changed" comes last and only once', async () => {
  const anna = await signIn(server);
  await anna.connect();
  const { events } = server.core;
  const { result, release } = events.hold(async () => {
    events.sendInboxChanged(anna.id);
    events.sendInboxChanged(anna.id);
    events.sendKeyNeeded([anna.deviceId], 'chat');
  });
  await result;
  const getEventsBefore = async (mark: string) => {
    events.sendToAccount(anna.id, mark, {});
    await anna.nextEvent(mark);
    return anna.received.map(({ event }) => event);
  };
  expect(await getEventsBefore('not released')).toEqual(['presence.snapshot']);
  release();
  await expect.poll(() => anna.received.map(({ event }) => event)).toContain('inbox.changed');
  await new Promise((resolve) => setTimeout(resolve, 350)); // a second one would be sent after 300 ms
  expect(await getEventsBefore('long released')).toEqual([
    'presence.snapshot',
    'conversation.e2e_key_needed',
    'inbox.changed',
  ]);
});
