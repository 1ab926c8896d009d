import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';

const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-full-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** Opens another tab, or starts the app again. */
async function openTab() {
  vi.resetModules();
  const { setActiveAccountScope } = await import('@/core/account-scope');
  setActiveAccountScope('anna');
  const { getAccountDb } = await import('./local-db');
  return { ...(await import('./pending-operations')), db: await getAccountDb() };
}

test('a full phone frees space to delete a sent change, which its next start would otherwise send again', async () => {
  const { setStorageCleaner } = await import('@/platform/storage-cleanup');
  const { deletePendingOperation, enqueuePendingOperation } = await import('./pending-operations');
  const { getAccountDb } = await import('./local-db');
  const change = { conversationId: 'c', targetId: 'm', payload: null, kind: 'message_edit' } as const;
  await enqueuePendingOperation({ ...change, operationId: 'sent', dedupeKey: 'sent' });
  const db = await getAccountDb();
  await db.exec(`CREATE TRIGGER full BEFORE DELETE ON pending_operations
    BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  setStorageCleaner(async () => {
    await db.exec('DROP TRIGGER full');
    return true;
  });
  await deletePendingOperation('sent');
  expect(await db.getAll('SELECT operationId FROM pending_operations')).toEqual([]);
});

test('a change that a full device could not delete counts as done in all tabs', async () => {
  const storedItems = new Map<string, string>();
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  vi.stubGlobal('localStorage', {
    getItem: (name: string) => storedItems.get(name) ?? null,
    setItem: (name: string, text: string) => storedItems.set(name, text),
    removeItem: (name: string) => storedItems.delete(name),
  });
  const [tab, otherTab] = [await openTab(), await openTab()];
  const change = { conversationId: 'c', targetId: 'm', payload: null, kind: 'message_edit' } as const;
  for (const id of ['sent', 'replaced', 'waiting']) {
    await tab.enqueuePendingOperation({ ...change, operationId: id, dedupeKey: id });
  }
  await tab.db.exec(`CREATE TRIGGER full BEFORE DELETE ON pending_operations
    BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  await tab.deletePendingOperation('sent');
  await tab.deletePendingOperation('replaced');
  expect(await otherTab.listPendingOperations()).toMatchObject([{ operationId: 'waiting' }]);

  await tab.db.exec('DROP TRIGGER full');
  const newer = { operationId: 'newer', dedupeKey: 'replaced', mergePayload: true };
  await otherTab.enqueuePendingOperation({ ...change, ...newer });
  await otherTab.deleteDoneOperations();
  expect(await tab.db.getAll('SELECT operationId FROM pending_operations ORDER BY rowid')).toEqual([
    { operationId: 'waiting' },
    { operationId: 'newer' },
  ]);
  expect(storedItems.size).toBe(0);
});
