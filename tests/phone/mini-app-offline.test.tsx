import { expect, test } from '@jest/globals';
import { setActiveAccountScope } from '@/core/account-scope';
import {
  buildOfflinePage,
  getCachedMiniAppSession,
  getMiniAppCacheSize,
  refreshMiniAppCache,
} from '@/messaging/mini-app-cache';
import type { MiniAppCachedSession } from '@/model/types/bots';
import { documentPath, listFolder } from '@/platform/files';
import { settings } from '@/settings';

test("a mini app is downloaded, cached and deleted with the phone's own APIs", async () => {
  setActiveAccountScope('anna');
  const url = `${settings.apiBaseUrl}/apps/demo/`;
  const session = { url, botName: 'Погода' } as MiniAppCachedSession;
  await refreshMiniAppCache('bot', `${url}#launch`, session);
  await refreshMiniAppCache('bot', `${url}#launch`, session);
  expect(await getCachedMiniAppSession('bot')).toEqual(session);
  expect(getMiniAppCacheSize()).toBeGreaterThan(5000);
  const page = await buildOfflinePage('bot');
  expect(page?.baseUrl).toBe(url);
  expect(page?.html).toMatch(/<style>:root[\s\S]*web_app_open_popup[\s\S]*<\/body>/);

  setActiveAccountScope(null);
  expect(listFolder(documentPath('mini-app-cache'))).toEqual([]);
});
