import { expect, test } from 'vitest';
import { setRoomMaker } from '@/platform/room';
import { getAccountDb } from './local-db';
import { deletePendingOperation, enqueuePendingOperation } from './pending-operations';

test('a full device makes room to delete a change that the server has: the next start would send it again', async () => {
  const change = { conversationId: 'c', targetId: 'm', payload: null, kind: 'message_edit' } as const;
  for (const id of ['sent', 'waiting']) {
    await enqueuePendingOperation({ ...change, operationId: id, dedupeKey: id });
  }
  const db = await getAccountDb();
  await db.exec(`CREATE TRIGGER full BEFORE DELETE ON pending_operations
    BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  setRoomMaker(async () => {
    await db.exec('DROP TRIGGER full');
    return true;
  });
  await deletePendingOperation('sent');
  expect(await db.getAll('SELECT operationId FROM pending_operations')).toEqual([{ operationId: 'waiting' }]);
});
