import { afterEach, expect, test, vi } from 'vitest';
import { setAppStateForTest } from '@/platform/app-state.node';
import { openedUrls } from '@/platform/links.node';
import { apiClient } from '@/session/api-client';
import { settings } from '@/settings';
import { useAppUpdateStore } from './app-update-store';
import { getUpdateSource } from './update-source';

const storeUpdate = vi.hoisted(() => ({
  getInstallSource: () => 'com.android.vending',
  checkPlayUpdate: vi.fn(async () => true),
  getPlayUpdateDetails: async () => ({ versionName: '', versionCode: 0, sizeBytes: 5000 }),
  startPlayUpdate: vi.fn(async () => false),
}));
vi.mock('@/platform/store-update', () => ({ storeUpdate }));

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const offer = () => useAppUpdateStore.getState();

test('a store update is offered after hours in the background, and stays until the store takes over', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', async () => Response.json({ version: '9.1', publishedAt: '2026-05-09T12:00:00Z' }));
  const comeBackAfter = async (minutes: number) => {
    setAppStateForTest('background');
    vi.setSystemTime(Date.now() + minutes * 60_000);
    setAppStateForTest('active');
    await vi.advanceTimersByTimeAsync(10);
  };
  await comeBackAfter(179);
  expect(storeUpdate.checkPlayUpdate).not.toHaveBeenCalled();
  await comeBackAfter(180);
  expect(offer()).toMatchObject({
    availableVersion: 'store',
    newVersion: '9.1',
    newVersionCode: null,
    updateSizeBytes: 5000,
  });

  await offer().installUpdate();
  expect(openedUrls).toHaveLength(1); // the store's page, because its own update flow did not start
  expect(offer()).toMatchObject({ availableVersion: 'store', installing: false });
  storeUpdate.startPlayUpdate.mockResolvedValue(true);
  await offer().installUpdate();
  expect(offer().availableVersion).toBeNull();
});

/** Makes the server reject this version. */
async function requireUpdate(details: object) {
  const body = JSON.stringify({ errorCode: 'APP_UPDATE_REQUIRED', ...details });
  vi.stubGlobal('fetch', async () => new Response(body, { status: 426 }));
  await expect(apiClient.get('/app-version')).rejects.toThrow();
}

test('a required update cannot be dismissed, and uses only HTTPS addresses', async () => {
  await requireUpdate({ rustoreUrl: 'http://store.example/app', desktopUrl: 'http://site.example/app.exe' });
  offer().dismiss();
  expect(offer()).toMatchObject({
    availableVersion: 'latest',
    updateRequired: true,
    rustoreUrl: null,
    desktopUrl: null,
  });
});

test('a desktop build uses the updater of the application, again after a failure', async () => {
  const installUpdate = vi.fn(async (_url: string) => false);
  vi.stubGlobal('window', { kestrupDesktop: { appVersion: '1.0', installUpdate } });
  await requireUpdate({ desktopUrl: 'https://site.example/app.exe' });
  expect(getUpdateSource(offer())).toEqual({ name: 'Сайт Kestrup', glyph: 'monitor' });
  await offer().installUpdate();
  expect(offer()).toMatchObject({ installing: false, errorMessage: expect.stringContaining('Не удалось') });
  installUpdate.mockResolvedValue(true);
  await offer().installUpdate();
  expect(offer()).toMatchObject({ installing: true, errorMessage: null });
  expect(installUpdate.mock.calls).toEqual([
    ['https://site.example/app.exe'],
    ['https://site.example/app.exe'],
  ]);
});

const NO_SOURCE = { storeSource: null, rustoreUrl: null, desktopUrl: null };
const RUSTORE = 'https://rustore.example/kestrup';

test.each([
  ['web', { ...NO_SOURCE, rustoreUrl: RUSTORE }, null],
  ['android', { ...NO_SOURCE, storeSource: 'play' as const, rustoreUrl: RUSTORE }, { name: 'Google Play' }],
  ['android', { ...NO_SOURCE, rustoreUrl: RUSTORE }, { name: 'RuStore', page: RUSTORE }],
  ['android', NO_SOURCE, { name: 'Android', page: `${settings.infoSite}/?download=android` }],
])('an update on %s with %j comes from %j', (platform, offer, source) => {
  expect(getUpdateSource(offer, platform)).toEqual(source && expect.objectContaining(source));
});
