import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStickerVisibilityController } from './visibility-controller';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('stickers are notified soon after a move ends, and occasionally during it', () => {
  const { ctx, notify } = createStickerVisibilityController();
  const look = vi.fn();
  const leave = ctx.subscribe(look);
  notify();
  vi.advanceTimersByTime(119);
  expect(look).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(look).toHaveBeenCalledTimes(1);

  for (let event = 0; event < 100; event += 1) {
    notify();
    vi.advanceTimersByTime(20);
  }
  expect(look).toHaveBeenCalledTimes(5); // 2 seconds
  leave();
  vi.advanceTimersByTime(1000);
  expect(look).toHaveBeenCalledTimes(5);
});
