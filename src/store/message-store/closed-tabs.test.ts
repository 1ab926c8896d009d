import { beforeEach, expect, test, vi } from 'vitest';
import { writeDatabaseImage } from '@/platform/database-images';
import { openMemoryDatabase } from '@/platform/sql';
import { getLocalDb } from '@/storage/local-db';
import { listAllUnsentPendingOutgoing, upsertPendingOutgoing } from '@/storage/messages';
import { initializeSchema } from '@/storage/schema';
import { signInSomebodyNew, unsent } from '@/storage/test-records';
import '.';
import { sendForClosedTabs } from './closed-tabs';

vi.mock('@/crypto/device-registration', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  ensureDeviceRegistered: async () => ({ deviceId: 'device', isNewRegistration: false }),
}));

let scope: string;
beforeEach(async () => {
  scope = signInSomebodyNew();
  await getLocalDb();
});

test('a text of a tab that was closed meanwhile is sent', async () => {
  const sent: string[] = [];
  vi.stubGlobal('fetch', async (_url: string, { method, body }: RequestInit) => {
    if (method === 'POST' && String(body).includes('clientMessageId')) {
      sent.push(JSON.parse(String(body)).clientMessageId);
    }
    return new Response(null, { status: 503 });
  });
  const closed = await openMemoryDatabase();
  await initializeSchema(closed);
  await closed.run(`INSERT INTO pending_outgoing_messages
    (localPendingId, conversationId, clientMessageId, draftText, sendStatus, createdAt, conversationType)
    VALUES ('local-1', 'chat', '1', 'Привет', 'pending', '', 'direct')`);
  await writeDatabaseImage(`brantlow-${scope}.db-tab-2`, await closed.serialize());
  await sendForClosedTabs(() => {});
  await vi.waitFor(() => expect(sent).toEqual(['1']));
});

test('a message whose upload was never noted says that its file is gone', async () => {
  const file = { localUri: 'blob:gone', name: 'план.txt', mime: 'text/plain', kind: 'file' } as const;
  const attachments = [{ ...file, width: null, height: null }];
  await upsertPendingOutgoing(unsent('1', { attachments, attachmentTransferIds: ['1_0'] }));
  await sendForClosedTabs(() => {});
  await vi.waitFor(async () =>
    expect(await listAllUnsentPendingOutgoing()).toMatchObject([
      { sendStatus: 'failed', lastErrorMessage: 'Не удалось загрузить файл' },
    ]),
  );
});
