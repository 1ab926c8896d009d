import { expect, test, vi } from 'vitest';
import { getLocalDb } from '@/storage/local-db';
import { listAllUnsentPendingOutgoing, upsertPendingOutgoing } from '@/storage/messages';
import { signInSomebodyNew, unsent } from '@/storage/test-records';
import '..';
import { goOnForClosedTabs } from './other-tabs';

test('a message whose upload was never noted says that its file is gone', async () => {
  signInSomebodyNew();
  await getLocalDb();
  const file = { localUri: 'blob:gone', name: 'план.txt', mime: 'text/plain', kind: 'file' } as const;
  const attachments = [{ ...file, width: null, height: null }];
  await upsertPendingOutgoing(unsent('1', { attachments, attachmentTransferIds: ['1_0'] }));
  await goOnForClosedTabs();
  await vi.waitFor(async () =>
    expect(await listAllUnsentPendingOutgoing()).toMatchObject([
      { sendStatus: 'failed', lastErrorMessage: 'Не удалось загрузить файл' },
    ]),
  );
});
