import { expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { addUnsavedWork } from './unsaved-work';

let asks = false;
vi.mock('@/platform/unload-prompt', () => ({
  setUnloadPrompt(now: boolean) {
    asks = now;
  },
}));

test('the browser asks before leaving until all work has finished', () => {
  const [endFirst, endSecond] = [addUnsavedWork(), addUnsavedWork()];
  endFirst();
  expect(asks).toBe(true);
  endSecond();
  expect(asks).toBe(false);
});

test('behind the decoy PIN it asks only about work started there', () => {
  const endUnseen = addUnsavedWork();
  setDecoyMode(true);
  expect(asks).toBe(false);
  const endSeen = addUnsavedWork(() => {});
  expect(asks).toBe(true);
  endSeen();
  setDecoyMode(false);
  expect(asks).toBe(true);
  endUnseen();
});
