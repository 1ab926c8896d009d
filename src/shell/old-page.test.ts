import { expect, test, vi } from 'vitest';
import { useAppAlertStore } from '@/store/alert-store';
import { useCallStore } from '@/store/call-store';
import './old-page';

const page = vi.hoisted(() => ({
  handleOld: async (_build: string) => {},
  reloadOnce: vi.fn(async () => {}),
}));
vi.mock('@/platform/old-page', () => ({
  setOldPageHandler: (handle: typeof page.handleOld) => {
    page.handleOld = handle;
  },
}));
vi.mock('@/storage/reload-once', () => ({ reloadOnce: page.reloadOnce }));

test('a new version ends no call: the page asks, and begins anew by itself only after it', async () => {
  useCallStore.getState().set({ phase: 'active' });
  await page.handleOld('build');
  expect(page.reloadOnce).not.toHaveBeenCalled();
  expect(useAppAlertStore.getState().queue).toHaveLength(1);
  useCallStore.getState().set({ phase: 'ended' });
  await page.handleOld('build');
  expect(page.reloadOnce).toHaveBeenCalled();
});
