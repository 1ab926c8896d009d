import { expect, test, vi } from 'vitest';
import { addUnsavedWork } from './unsaved-work';

let asks = false;
vi.mock('@/platform/leave-question', () => ({
  askBeforeLeaving(now: boolean) {
    asks = now;
  },
}));

test('the browser asks until the last work has ended', () => {
  const [endFirst, endSecond] = [addUnsavedWork(), addUnsavedWork()];
  endFirst();
  expect(asks).toBe(true);
  endSecond();
  expect(asks).toBe(false);
});
