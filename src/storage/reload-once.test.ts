// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { reloadOnce } from './reload-once';

const reloadPage = vi.hoisted(() => vi.fn(() => true));
vi.mock('@/platform/app-state', () => ({ reloadPage }));
vi.mock('@/platform/session-storage', () => import('@/platform/session-storage.web'));

test('the caller continues if the page is not reloaded, and does not reload it again', async () => {
  vi.useFakeTimers();
  const onContinue = vi.fn();
  void reloadOnce('trouble').then(onContinue);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(onContinue).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(onContinue).toHaveBeenCalledOnce();
  await reloadOnce('trouble');
  expect(reloadPage).toHaveBeenCalledOnce();
});
