import { expect, test, vi } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { contextOfDetail } from '@/messaging/chat-context';
import {
  ensureDecoyScenariosSelected,
  getDecoyConversationRecords,
  getDecoyRows,
} from '@/session/decoy-data';
import { hideMessagesLocally, upsertMessages, writeViews } from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
import { useMessageStore } from '..';

vi.stubGlobal('fetch', async () => Response.json({ messages: [], hasMore: true }));

/** Returns the sequences found, newest first. */
async function search(id: string, text: string): Promise<number[]> {
  let found: string[] = [];
  await useMessageStore.getState().searchConversationHistory(
    contextOfDetail({ id, type: 'direct' }),
    text,
    (matches) => {
      found = matches.map(({ sequence }) => sequence);
    },
    { cancelled: false },
  );
  return found.map(Number);
}

test('a long history is searched completely, without deleted or hidden messages', async () => {
  signInNewUser();
  const all = Array.from({ length: 1200 }, (_, index) => message(index + 1, { prevSequence: String(index) }));
  all[899] = { ...all[899]!, deletedAt: 'now' };
  await upsertMessages(all);
  await hideMessagesLocally(['message-800']);
  const view = { conversationId: 'chat', decodeStatus: 'decoded' as const, decodedAt: null };
  await writeViews(
    all.map(({ messageId }, index) => ({ ...view, messageId, renderText: `№[b]${index + 1}[/b].` })),
  );
  expect(await search('chat', '00.')).toEqual([1200, 1100, 1000, 700, 600, 500, 400, 300, 200, 100]);
  expect(await search('chat', '№1199')).toEqual([1199]);
});

test('a decoy chat is searched like any other', async () => {
  await ensureDecoyScenariosSelected();
  setDecoyMode(true);
  const { conversationId } = getDecoyConversationRecords()[0]!;
  const [newest] = getDecoyRows(conversationId);
  expect(await search(conversationId, newest!.renderText!)).toContain(Number(newest!.sequence));
});
