import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStickerVisibilityController } from './visibility-controller';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('stickers are notified soon after their list stops moving, and occasionally while it moves', () => {
  const { ctx, notify } = createStickerVisibilityController();
  const listener = vi.fn();
  const unsubscribe = ctx.subscribe(listener);
  notify();
  vi.advanceTimersByTime(119);
  expect(listener).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(listener).toHaveBeenCalledTimes(1);

  for (let elapsedMs = 0; elapsedMs < 2000; elapsedMs += 20) {
    notify();
    vi.advanceTimersByTime(20);
  }
  expect(listener).toHaveBeenCalledTimes(5);
  unsubscribe();
  vi.advanceTimersByTime(1000);
  expect(listener).toHaveBeenCalledTimes(5);
});
