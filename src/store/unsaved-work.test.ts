import { expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { addUnsavedWork } from './unsaved-work';

let hasPrompt = false;
vi.mock('@/platform/unload-prompt', () => ({
  setUnloadPrompt(isEnabled: boolean) {
    hasPrompt = isEnabled;
  },
}));

test('the browser asks before leaving until all work has finished', () => {
  const [endFirst, endSecond] = [addUnsavedWork(), addUnsavedWork()];
  endFirst();
  expect(hasPrompt).toBe(true);
  endSecond();
  expect(hasPrompt).toBe(false);
});

test('behind the decoy PIN it asks only about work started there', () => {
  const endInBackground = addUnsavedWork();
  setDecoyMode(true);
  expect(hasPrompt).toBe(false);
  const endWithPrompt = addUnsavedWork(() => {});
  expect(hasPrompt).toBe(true);
  endWithPrompt();
  setDecoyMode(false);
  expect(hasPrompt).toBe(true);
  endInBackground();
});
