import { expect, test, vi } from 'vitest';
import { documentPath, readText, writeText } from '@/platform/files';
import { onStorageSettingsChange, saveStorageSettings } from './storage-settings';

const otherTab = vi.hoisted(() => ({ emit: (_event: null) => {} }));
vi.mock('@/platform/cross-tab-channel', () => ({
  createCrossTabChannel: () => ({
    send() {},
    listen: (listener: typeof otherTab.emit) => {
      otherTab.emit = listener;
    },
  }),
}));

const PATH = documentPath('storage-settings.json');
const stored = async () => JSON.parse((await readText(PATH))!);

test('a change keeps the settings that another tab, or an earlier tap, has just changed', async () => {
  await saveStorageSettings({ maxAgeDays: 3, maxCacheBytes: 100 });
  const listener = vi.fn();
  onStorageSettingsChange(listener);
  await writeText(PATH, JSON.stringify({ ...(await stored()), maxCacheBytes: null }));
  otherTab.emit(null);
  expect(listener).toHaveBeenCalledOnce();
  const changes = [
    { maxAgeDays: 7 },
    { autoDownload: { video: 'never' } },
    { autoDownload: { gif: 'wifi' } },
  ];
  await Promise.all(changes.map((change) => saveStorageSettings(change as never)));
  expect(await stored()).toMatchObject({
    maxAgeDays: 7,
    maxCacheBytes: null,
    autoDownload: { video: 'never', gif: 'wifi', photo: 'always' },
  });
});
