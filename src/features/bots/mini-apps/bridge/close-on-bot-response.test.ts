import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MiniAppSession } from '@/model/types/bots';
import { ApiError } from '@/session/api-client';
import { useMiniAppStore } from '@/store/mini-app-store';
import { closeOnBotResponse } from './close-on-bot-response';

const waitForAnswer = vi.hoisted(() => vi.fn());
vi.mock('@/api/mini-apps-api', () => ({ waitMiniAppAnswered: waitForAnswer }));

const session = (sessionId: string, source = 'main') =>
  ({ sessionId, source, botUserId: sessionId, mode: '' }) as MiniAppSession;
const openIds = () => useMiniAppStore.getState().entries.map((entry) => entry.session.sessionId);

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  useMiniAppStore.getState().closeAll();
});
afterEach(() => vi.useRealTimers());

test('closes once the bot has responded, and polls every second until then, or 5 s after a failure', async () => {
  useMiniAppStore.getState().open(session('a'));
  waitForAnswer
    .mockResolvedValueOnce(false)
    .mockRejectedValueOnce(new TypeError('offline'))
    .mockResolvedValueOnce(true);
  closeOnBotResponse(session('a'));
  for (const [elapsedMs, pollCount] of [
    [999, 1],
    [1, 2],
    [4999, 2],
    [1, 3],
  ] as const) {
    await vi.advanceTimersByTimeAsync(elapsedMs);
    expect(waitForAnswer).toHaveBeenCalledTimes(pollCount);
  }
  expect(openIds()).toEqual([]);
});

test('a mini app that leaves the foreground stops waiting immediately', async () => {
  useMiniAppStore.getState().open(session('b'));
  let respond = (_isAnswered: boolean) => {};
  waitForAnswer.mockReturnValueOnce(new Promise((resolve) => (respond = resolve)));
  closeOnBotResponse(session('b'))();
  expect(waitForAnswer.mock.calls[0]?.[1].aborted).toBe(true);
  respond(true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect([waitForAnswer.mock.calls.length, openIds()]).toEqual([1, ['b']]);
});

test('sessions unknown to the server are not polled again, keyboard and offline sessions never are', async () => {
  waitForAnswer.mockRejectedValue(new ApiError(404, null));
  closeOnBotResponse(session('c'));
  await vi.advanceTimersByTimeAsync(10_000);
  closeOnBotResponse(session('c'));
  closeOnBotResponse(session('d', 'keyboard'));
  closeOnBotResponse(session('offline-x'));
  expect(waitForAnswer).toHaveBeenCalledTimes(1);
});
