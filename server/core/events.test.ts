import { afterEach, expect, test, vi } from 'vitest';
import { Clock } from './clock.ts';
import { createDirectory } from './directory.ts';
import { Events } from './events.ts';
import { RequestLog } from './request-log.ts';
import { DEFAULT_SWITCHES } from './switches.ts';

afterEach(() => {
  vi.useRealTimers();
});

test('an event that cannot be sent does not hold up the next ones', () => {
  vi.useFakeTimers({ toFake: ['setImmediate'] });
  const hidingDeviceIds = vi
    .fn((): string[] => [])
    .mockImplementationOnce(() => {
      throw new Error('disk I/O error');
    });
  const events = new Events({
    clock: new Clock(),
    directory: { ...createDirectory(), hidingDeviceIds },
    switches: DEFAULT_SWITCHES,
    log: new RequestLog(),
  });
  const emit = vi.fn();
  events.connections.add({
    userId: 'anna',
    username: 'anna',
    sessionId: 's',
    deviceId: null,
    background: false,
    heardAt: 0,
    emit,
    close() {},
    drop() {},
  });
  const send = (conversationId: string) => events.sendToAccount('anna', 'message.new', { conversationId });

  send('lost');
  send('waiting');
  expect(() => vi.runAllTimers()).toThrow('disk I/O error');
  vi.runAllTimers();
  send('later');
  vi.runAllTimers();
  expect(emit.mock.calls.map(([, payload]) => payload.conversationId)).toEqual(['waiting', 'later']);
});
