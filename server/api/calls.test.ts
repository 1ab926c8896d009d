import { randomUUID } from 'node:crypto';
import type { Socket } from 'socket.io-client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type ApiUser, callApi, signIn } from '../../tests/helpers/api-user';
import { startServer, type TestServer } from '../../tests/helpers/server';

let server: TestServer;
let anna: ApiUser;
let boris: ApiUser;
let annaSocket: Socket;
let borisSocket: Socket;
let conversationId: string;

beforeEach(async () => {
  server = await startServer();
  [anna, boris] = await Promise.all([signIn(server), signIn(server)]);
  conversationId = await openChat(anna, boris);
  [annaSocket, borisSocket] = await Promise.all([anna.connect(), boris.connect()]);
});
afterEach(() => server.close());

const openChat = async (from: ApiUser, to: ApiUser): Promise<string> =>
  (await callApi(from, 'POST /conversations/direct', { userId: to.id })).conversation.id;

async function invite(socket: Socket, chatId = conversationId, callId: string = randomUUID()) {
  const response = await socket.emitWithAck('call.invite', {
    callId,
    conversationId: chatId,
    media: 'AUDIO',
  });
  return { callId, response };
}

async function startCall() {
  const { callId } = await invite(annaSocket);
  await borisSocket.emitWithAck('call.accept', { callId });
  await annaSocket.emitWithAck('call.state', { callId, state: 'CONNECTED' });
  return callId;
}

/** Returns how the calls ended according to both logs and the chat. */
async function loadOutcomes() {
  const [annasLog, borissLog] = await Promise.all(
    [anna, boris].map((person) => callApi(person, 'GET /calls')),
  );
  const { messages } = await callApi(anna, `GET /conversations/${conversationId}/messages?limit=20`);
  const notices = messages.map((message: { systemNoticePayload: { callOutcome: string } }) => {
    return message.systemNoticePayload.callOutcome;
  });
  const getReasons = (log: { calls: { call: { endReason: string } }[] }) =>
    log.calls.map(({ call }) => call.endReason);
  return { caller: getReasons(annasLog), callee: getReasons(borissLog), notices };
}

test('a call goes from the first ring to an entry in both logs and in the chat', async () => {
  const { callId, response } = await invite(annaSocket);
  expect(response).toMatchObject({
    ok: true,
    call: { id: callId, callerId: anna.id, calleeId: boris.id, status: 'RINGING' },
    ringTimeoutMs: 30_000,
    iceServers: { iceServers: [], iceTransportPolicy: 'all' },
  });
  const incoming = await boris.nextEvent('call.incoming');
  expect(incoming).toMatchObject({ call: { id: callId, media: 'AUDIO' }, caller: { id: anna.id } });
  expect(Date.parse(incoming.expiresAt) - Date.parse(incoming.call.createdAt)).toBeCloseTo(30_000, -3);
  await anna.nextEvent('call.ringing');

  expect(await borisSocket.emitWithAck('call.accept', { callId })).toMatchObject({ ok: true });
  await anna.nextEvent('call.accepted');
  const offer = { callId, type: 'offer', sdp: 'v=0' };
  const candidate = { candidate: 'candidate:1', sdpMid: '0', sdpMLineIndex: 0 };
  annaSocket.emit('call.ice', { callId, candidate });
  expect(await annaSocket.emitWithAck('call.sdp', offer)).toEqual({ ok: true });
  expect(await boris.nextEvent('call.sdp')).toEqual(offer);
  expect(await boris.nextEvent('call.ice')).toEqual({ callId, candidate });
  for (const state of ['CONNECTED', 'RECONNECTING', 'CONNECTED']) {
    await borisSocket.emitWithAck('call.state', { callId, state });
    for (const person of [anna, boris]) {
      expect(await person.nextEvent('call.status_changed')).toEqual({ callId, status: state });
    }
  }
  annaSocket.emit('call.hangup', { callId });
  expect(await boris.nextEvent('call.ended')).toEqual({ callId, reason: 'HANGUP' });
  const { message } = await boris.nextEvent('message.new');
  expect(message.systemNoticePayload).toEqual({
    type: 'CALL',
    callId,
    callerUserId: anna.id,
    callOutcome: 'COMPLETED',
    callMedia: 'AUDIO',
    callDurationSeconds: 0,
  });
  expect(await loadOutcomes()).toEqual({ caller: ['HANGUP'], callee: ['HANGUP'], notices: ['COMPLETED'] });
});

test('the response to an invite or accept precedes all other events of the call', async () => {
  const order: string[] = [];
  const recordEvent = (event: string) => event.startsWith('call.') && order.push(event);
  annaSocket.onAny(recordEvent);
  borisSocket.onAny(recordEvent);
  annaSocket.on('call.accepted', ({ callId }) =>
    annaSocket.emit('call.sdp', { callId, type: 'offer', sdp: 'v=0' }),
  );
  const call = { callId: randomUUID(), conversationId, media: 'VIDEO' };
  annaSocket.emit('call.invite', call, () => order.push('invited'));
  await anna.nextEvent('call.ringing');
  await boris.nextEvent('call.incoming');
  borisSocket.emit('call.accept', call, () => order.push('accepted'));
  await boris.nextEvent('call.sdp');
  expect(order.indexOf('invited')).toBeLessThan(order.indexOf('call.ringing'));
  expect(order.indexOf('accepted')).toBeLessThan(order.indexOf('call.sdp'));
});

test.each([
  ['the callee declines', { reason: 'DECLINED', endedBy: 'callee', event: 'call.decline' }],
  ['the caller cancels', { reason: 'CANCELLED', endedBy: 'caller', event: 'call.cancel' }],
  ['no one answers', { reason: 'MISSED', endedBy: null, event: null }],
])('when %s, all devices stop ringing', async (_, { reason, endedBy, event }) => {
  await server.control('PATCH', '/switches', { ringMs: event ? 30_000 : 100 });
  const otherTab = await boris.connect();
  const { callId } = await invite(annaSocket);
  const endReasons: string[] = [];
  for (const socket of [borisSocket, otherTab])
    socket.on('call.ended', (ended) => endReasons.push(ended.reason));
  if (event) (endedBy === 'caller' ? annaSocket : borisSocket).emit(event, { callId });
  // The tab that declines is not notified.
  await expect.poll(() => endReasons).toEqual(endedBy === 'callee' ? [reason] : [reason, reason]);
  if (endedBy !== 'caller') await anna.nextEvent(reason === 'DECLINED' ? 'call.declined' : 'call.ended');
  expect(await loadOutcomes()).toEqual({ caller: [reason], callee: [reason], notices: [reason] });
});

test('when a call is answered in one tab, the others stop ringing and can no longer answer', async () => {
  const otherTab = await boris.connect();
  const endReasons: string[] = [];
  otherTab.on('call.ended', ({ reason }) => endReasons.push(`other ${reason}`));
  borisSocket.on('call.ended', ({ reason }) => endReasons.push(`answering ${reason}`));
  const { callId } = await invite(annaSocket);
  await borisSocket.emitWithAck('call.accept', { callId });
  expect(await otherTab.emitWithAck('call.accept', { callId })).toEqual({ ok: false, error: 'ENDED' });
  expect(endReasons).toEqual(['other ANSWERED_ELSEWHERE']);
});

test('a user in a call is busy and not disturbed by new calls, and two users who call each other get one call', async () => {
  const eva = await signIn(server);
  const chatId = await openChat(eva, boris);
  const evaSocket = await eva.connect();
  const { callId } = await invite(annaSocket);
  expect((await invite(borisSocket)).response).toMatchObject({
    ok: false,
    error: 'GLARE',
    existingCallId: callId,
  });
  await boris.nextEvent('call.incoming');
  expect((await invite(evaSocket, chatId)).response).toMatchObject({ ok: false, error: 'BUSY' });
  expect(boris.received.filter(({ event }) => event === 'call.incoming')).toEqual([]);
  // Reusing an id, even that of a past call, would mix up two calls.
  annaSocket.emit('call.cancel', { callId });
  await boris.nextEvent('call.ended');
  expect((await invite(annaSocket, conversationId, callId)).response).toMatchObject({ ok: false });

  // A user who is being asked for the microphone does not see an incoming call.
  const second = await invite(evaSocket, chatId);
  expect((await invite(borisSocket)).response.ok).toBe(true);
  expect(await eva.nextEvent('call.ended')).toEqual({ callId: second.callId, reason: 'BUSY' });
});

test('only users who are allowed to call get through, and only devices of a call can control it', async () => {
  const eva = await signIn(server);
  const evaSocket = await eva.connect();
  const { response } = await invite(evaSocket);
  expect(response).toMatchObject({ ok: false, error: 'UNREACHABLE' });

  const callId = await startCall();
  const otherDevice = await signIn(server, boris);
  for (const socket of [evaSocket, await otherDevice.connect()]) {
    for (const event of ['call.hangup', 'call.cancel', 'call.decline', 'call.sdp', 'call.state']) {
      const payload = { callId, type: 'offer', sdp: 'v=0', state: 'FAILED' };
      expect(await socket.emitWithAck(event, payload)).toMatchObject({ ok: false });
    }
  }
  expect((await eva.call('GET', `/calls/${callId}`)).status).toBe(404);
  expect((await callApi(boris, `GET /calls/${callId}`)).call.status).toBe('CONNECTED');
  await annaSocket.emitWithAck('call.hangup', { callId });
  expect((await callApi(boris, `GET /calls/${callId}`)).call.status).toBe('ENDED');

  await callApi(boris, 'PATCH /users/me/privacy', { calls: 'NOBODY' });
  expect((await invite(annaSocket)).response).toMatchObject({ error: 'UNREACHABLE' });
  await callApi(boris, 'PATCH /users/me/privacy', { calls: 'EVERYONE' });
  await callApi(boris, `POST /blocks/${anna.id}`);
  expect((await invite(annaSocket)).response).toMatchObject({ error: 'UNREACHABLE' });
  expect(await loadOutcomes()).toEqual({
    caller: ['UNREACHABLE', 'UNREACHABLE', 'HANGUP'],
    callee: ['UNREACHABLE', 'HANGUP'],
    notices: ['UNREACHABLE', 'COMPLETED'],
  });
});

test('a user in a call gets its id when calling again, but only on the same device', async () => {
  const callId = await startCall();
  const refusal = { ok: false, error: 'IN_CALL' };
  expect((await invite(annaSocket)).response).toEqual({ ...refusal, existingCallId: callId });
  const phone = await signIn(server, anna);
  expect((await invite(await phone.connect())).response).toEqual(refusal);
});

test('a device that reconnects misses nothing, and one that connects late still rings', async () => {
  const callId = await startCall();
  boris.disconnect();
  await expect.poll(() => server.core.events.connections.size).toBe(1);
  for (const sdp of ['first', 'second'])
    await annaSocket.emitWithAck('call.sdp', { callId, type: 'offer', sdp });
  annaSocket.emit('call.hangup', { callId });
  borisSocket = await boris.connect();
  expect((await boris.nextEvent('call.sdp')).sdp).toBe('first');
  expect((await boris.nextEvent('call.sdp')).sdp).toBe('second');
  expect(await boris.nextEvent('call.ended')).toEqual({ callId, reason: 'HANGUP' });

  boris.disconnect();
  await expect.poll(() => server.core.events.connections.size).toBe(1);
  for (const { received } of [anna, boris]) received.length = 0;
  const { callId: newCallId } = await invite(annaSocket);
  // Events of the chat list may still arrive.
  const getRingingEvents = () => anna.received.filter(({ event }) => event === 'call.ringing');
  expect(getRingingEvents()).toEqual([]);
  for (const _tab of [1, 2]) {
    await boris.connect();
    expect((await boris.nextEvent('call.incoming')).call.id).toBe(newCallId);
  }
  expect(getRingingEvents()).toHaveLength(1);
});

test('a call ends immediately when its device is signed out from another one', async () => {
  await startCall();
  const phone = await signIn(server, anna);
  await callApi(phone, `DELETE /devices/${anna.deviceId}`);
  await boris.nextEvent('call.ended');
});

test('a device that loses its connection while ringing is notified later that the call is over', async () => {
  const { callId } = await invite(annaSocket);
  boris.disconnect();
  await expect.poll(() => server.core.events.connections.size).toBe(1);
  await annaSocket.emitWithAck('call.cancel', { callId });
  await boris.connect();
  expect(await boris.nextEvent('call.ended')).toEqual({ callId, reason: 'CANCELLED' });
});

test("the call log is paginated, and deleting a call removes only the user's own entry", async () => {
  const callIds: string[] = [];
  for (let count = 0; count < 3; count += 1) {
    const { callId } = await invite(annaSocket);
    await annaSocket.emitWithAck('call.cancel', { callId });
    callIds.unshift(callId);
    await server.control('POST', '/clock', { advanceMs: 1000 });
  }
  const getIds = (page: { calls: { call: { id: string } }[] }) => page.calls.map(({ call }) => call.id);
  const first = await callApi(anna, 'GET /calls?limit=2');
  expect(first.calls[0].peer).toMatchObject({ id: boris.id, displayName: boris.displayName });
  const rest = await callApi(anna, `GET /calls?limit=2&before=${first.nextCursor}`);
  expect([getIds(first), getIds(rest), rest.nextCursor]).toEqual([
    callIds.slice(0, 2),
    callIds.slice(2),
    null,
  ]);
  await callApi(anna, `DELETE /calls/${callIds[1]}`);
  expect(getIds(await callApi(anna, 'GET /calls'))).toEqual([callIds[0], callIds[2]]);
  await callApi(anna, 'DELETE /calls');
  expect(getIds(await callApi(anna, 'GET /calls'))).toEqual([]);
  expect(getIds(await callApi(boris, 'GET /calls'))).toEqual(callIds);
});

test('dialling a phone number returns the chat with its owner, or "busy" if they cannot be found', async () => {
  const lena = await signIn(server, await server.createAccount({ phone: '79121234567' }));
  const dial = (phone: string) => callApi(anna, 'POST /calls/dial-by-phone', { phone });
  const result = await dial('+7 (912) 123-45-67');
  expect(result).toMatchObject({ ok: true, peer: { id: lena.id } });
  expect(await openChat(anna, lena)).toBe(result.conversationId);
  expect(await dial('+7 (912) 000-00-00')).toEqual({ ok: false, reason: 'BUSY' });
  await callApi(lena, 'PATCH /users/me/privacy', { foundByPhone: 'NOBODY' });
  expect(await dial('+7 (912) 123-45-67')).toEqual({ ok: false, reason: 'BUSY' });
});
