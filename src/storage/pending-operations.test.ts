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
  const notes = new Map<string, string>();
  vi.stubEnv('KESTRUP_TEST_DATABASES', folder);
  vi.stubGlobal('localStorage', {
    getItem: (name: string) => notes.get(name) ?? null,
    setItem: (name: string, text: string) => notes.set(name, text),
    removeItem: (name: string) => notes.delete(name),
  });
  const [tab, other] = [await openTab(), await openTab()];
  const change = { conversationId: 'c', targetId: 'm', payload: null, kind: 'message_edit' } as const;
  for (const id of ['sent', 'replaced', 'waiting']) {
    await tab.enqueuePendingOperation({ ...change, operationId: id, dedupeKey: id });
  }
  await tab.db.exec(`CREATE TRIGGER full BEFORE DELETE ON pending_operations
    BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  await tab.deletePendingOperation('sent');
  await tab.deletePendingOperation('replaced');
  expect(await other.listPendingOperations()).toMatchObject([{ operationId: 'waiting' }]);

  await tab.db.exec('DROP TRIGGER full');
  const newer = { operationId: 'newer', dedupeKey: 'replaced', mergePayload: true };
  await other.enqueuePendingOperation({ ...change, ...newer });
  await other.deleteDoneOperations();
  expect(await tab.db.getAll('SELECT operationId FROM pending_operations ORDER BY rowid')).toEqual([
    { operationId: 'waiting' },
    { operationId: 'newer' },
  ]);
  expect(notes.size).toBe(0);
});
