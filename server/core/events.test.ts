import { afterEach, expect, test, vi } from 'vitest';
import { Clock } from './clock.ts';
import { createDirectory, type Directory } from './directory.ts';
import { Events } from './events.ts';
import { RequestLog } from './request-log.ts';
import { DEFAULT_SWITCHES } from './switches.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Creates `Events` with one connection of one user. */
function openEvents(directory: Partial<Directory> = {}) {
  vi.useFakeTimers({ toFake: ['setImmediate', 'setTimeout', 'clearTimeout'] });
  const events = new Events({
    clock: new Clock(),
    directory: { ...createDirectory(), ...directory },
    switches: DEFAULT_SWITCHES,
    log: new RequestLog(),
  });
  events.connections.add({
    id: 'c',
    userId: 'anna',
    username: 'anna',
    sessionId: 's',
    deviceId: null,
    background: false,
    lastHeartbeatAt: 0,
    close() {},
    drop() {},
  });
  const emit = vi.spyOn(events, 'emit');
  const send = (conversationId: string) => events.sendToAccount('anna', 'message.new', { conversationId });
  return { events, emit, send };
}

test('an event that fails to send does not block the following ones', () => {
  const hidingDeviceIds = vi
    .fn((): string[] => [])
    .mockImplementationOnce(() => {
      throw new Error('disk I/O error');
    });
  const { emit, send } = openEvents({ hidingDeviceIds });

  send('lost');
  send('waiting');
  expect(() => vi.runAllTimers()).toThrow('disk I/O error');
  vi.runAllTimers();
  send('later');
  vi.runAllTimers();
  expect(emit.mock.calls.map(([, , payload]) => payload)).toEqual([
    { conversationId: 'waiting' },
    { conversationId: 'later' },
  ]);
});

test('events do not pile up under constant load', () => {
  const { emit, send } = openEvents();
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  emit.mockImplementation(() => {
    now += 1;
  });
  for (let round = 0; round < 100; round += 1) {
    for (let count = 0; count < 10; count += 1) send('busy');
    vi.advanceTimersToNextTimer();
  }
  expect(emit.mock.calls.length).toBeGreaterThan(900);
});

test('the last unread count sent is the newest, even if responses are sent out of order', () => {
  const { events, emit } = openEvents();
  const member = { userId: 'anna', conversationId: 'chat', inboxRevision: 1 };
  const requests = [1, 2, 3].map((count) =>
    events.hold(() => events.sendUnreadCount({ ...member, unreadCount: count })),
  );
  for (const { release } of [requests[0]!, requests[2]!, requests[1]!]) release();
  vi.runAllTimers();
  vi.advanceTimersByTime(1000);
  expect(emit.mock.calls.at(-1)![2]).toMatchObject({ conversationId: 'chat', unreadCount: 3 });
});
