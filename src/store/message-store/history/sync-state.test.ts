import { expect, test } from 'vitest';
import type { MessagePage } from '@/model/types/messages';
import { getSyncState, upsertMessages, upsertSyncState } from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
import { mergeSyncState, readHistoryEnd } from './sync-state';

const page = (sequences: number[], hasMore: boolean) =>
  ({
    messages: sequences.map((sequence) => ({ sequence: String(sequence) })),
    hasMore,
    nextCursor: hasMore ? String(sequences.at(-1)) : null,
  }) as MessagePage;

async function mergePage(sequences: number[], hasMore: boolean, beforeSequence?: string) {
  const previous = await getSyncState('chat');
  await upsertSyncState(mergeSyncState('chat', previous, page(sequences, hasMore), beforeSequence));
  return readHistoryEnd('chat');
}

test('the end of the stored history only moves down', async () => {
  signInNewUser();
  expect(await mergePage([90, 80], true)).toEqual({ hasMore: true, beforeSequence: '80' });
  expect(await mergePage([70, 60], true, '80')).toEqual({ hasMore: true, beforeSequence: '60' });
  expect(await mergePage([99, 90], true)).toEqual({ hasMore: true, beforeSequence: '60' });
  expect(await mergePage([], false, '60')).toMatchObject({ hasMore: false });
  expect(await mergePage([99, 90], true)).toMatchObject({ hasMore: false });
});

test('a chat that was empty when it was opened may have received messages that no event reported', async () => {
  signInNewUser();
  expect(await mergePage([], false)).toMatchObject({ hasMore: false });
  await upsertMessages([message(13), message(14)]);
  expect(await readHistoryEnd('chat')).toEqual({ hasMore: true, beforeSequence: '13' });
  expect(await mergePage([12, 11], false, '13')).toMatchObject({ hasMore: false });
});
