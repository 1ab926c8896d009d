import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import type { QueuedChange } from './pending-operations';

vi.mock('@/platform/cross-tab-lock', () => import('@/platform/cross-tab-lock.web'));

vi.stubGlobal('document', new EventTarget());
const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-tabs-'));
vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
afterAll(() => rmSync(folder, { recursive: true }));

const change = { kind: 'reaction_set', conversationId: 'chat', targetId: 'message', payload: {} } as const;

/** Opens a tab with its own memory; all tabs share the database and the locks. */
async function openTab() {
  vi.resetModules();
  const { setActiveAccountScope } = await import('@/core/account-scope');
  const { listPendingOperations } = await import('@/storage/pending-operations');
  const { apiClient } = await import('@/session/api-client');
  vi.spyOn(apiClient, 'put').mockResolvedValue({});
  setActiveAccountScope('anna');
  return { listPendingOperations, ...(await import('./pending-operations')) };
}

test('two tabs that changed the same message at the same time do not deadlock', async () => {
  const tabs = [await openTab(), await openTab()];
  const changes: QueuedChange[] = [];
  for (const tab of tabs) {
    changes.push(tab.queueChange(change));
    await vi.waitFor(async () => expect(await tab.listPendingOperations()).toHaveLength(changes.length));
  }
  // Back online: both tabs send their pending changes, and each finds the other's.
  const flushes = tabs.map((tab) => tab.flushPendingOperations());
  await vi.waitFor(async () => expect((await navigator.locks.query()).pending).toHaveLength(2));
  await Promise.all(tabs.map((tab, index) => tab.runInChangeOrder('message', changes[index]!.confirm)));
  await Promise.all(flushes);
});

test('when the tab that is sending a change is suspended, another tab sends it', async () => {
  const [suspendedTab, otherTab] = [await openTab(), await openTab()];
  suspendedTab.queueChange(change);
  await vi.waitFor(async () => expect(await otherTab.listPendingOperations()).toHaveLength(1));
  document.dispatchEvent(new Event('freeze'));
  document.dispatchEvent(new Event('resume')); // the other tab is awake
  await otherTab.flushPendingOperations();
  expect(await otherTab.listPendingOperations()).toEqual([]);
});
