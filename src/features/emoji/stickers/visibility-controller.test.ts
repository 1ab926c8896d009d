import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStickerVisibilityController } from './visibility-controller';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('stickers are notified soon after a move ends, and occasionally during it', () => {
  const { ctx, notify } = createStickerVisibilityController();
  const listener = vi.fn();
  const unsubscribe = ctx.subscribe(listener);
  notify();
  vi.advanceTimersByTime(119);
  expect(listener).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(listener).toHaveBeenCalledTimes(1);

  for (let event = 0; event < 100; event += 1) {
    notify();
    vi.advanceTimersByTime(20);
  }
  expect(listener).toHaveBeenCalledTimes(5); // 2 seconds
  unsubscribe();
  vi.advanceTimersByTime(1000);
  expect(listener).toHaveBeenCalledTimes(5);
});
