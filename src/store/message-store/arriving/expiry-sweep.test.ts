import { beforeAll, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { recordServerTime } from '@/core/clock';
import { prepareStubEnvelope } from '@/crypto/legacy-stub';
import type { MessageEnvelope } from '@/model/types/messages';
import { getDecoyConversationRecords } from '@/session/decoy-data';
import {
  changeLocalConversation,
  getLocalConversation,
  upsertLocalConversation,
} from '@/storage/conversations';
import {
  expireLocalMessages,
  readStoredMessages,
  upsertMessages,
  upsertMessageView,
} from '@/storage/messages';
import type { LocalMessageRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useMessageStore } from '..';
import { applyMessageChanges } from './change-feed';
import { purgeExpiredLocalMessages, restorePrematurelyExpired } from './expiry-sweep';

const conversationId = 'chat';

async function storeMessage(sequence: string, renderText: string, expiresAt: string | null) {
  const messageId = `m${sequence}`;
  const record: Partial<LocalMessageRecord> = {
    messageId,
    conversationId,
    sequence,
    senderId: 'you',
    clientMessageId: `c${sequence}`,
    contentKind: 'STANDARD',
    cryptoFormat: 'STUB_V1',
    ciphertext: 'x',
    deliveryState: 'SENT',
    createdAt: `2026-01-01T00:00:0${sequence}.000Z`,
    expiresAt,
  };
  await upsertMessages([record as LocalMessageRecord]);
  const decodedAt = record.createdAt!;
  await upsertMessageView({ messageId, conversationId, renderText, decodeStatus: 'decoded', decodedAt });
}

beforeAll(async () => {
  setActiveAccountScope('me');
  await upsertLocalConversation({
    ...getDecoyConversationRecords()[0]!,
    conversationId,
    lastMessageSequence: '2',
    lastPreviewText: 'ненадолго',
  });
  await storeMessage('1', 'навсегда', null);
  await storeMessage('2', 'ненадолго', new Date(Date.now() - 1000).toISOString());
});

test('an expired message is removed from the open chat and from the chat list', async () => {
  const { preloadConversation } = useMessageStore.getState();
  await preloadConversation(conversationId);
  await purgeExpiredLocalMessages();
  const rows = useMessageStore.getState().byConversation[conversationId]?.rows ?? [];
  expect(rows.map(({ isDeleted, renderText }) => [isDeleted, renderText])).toEqual([
    [true, null],
    [false, 'навсегда'],
  ]);
  expect(await getLocalConversation(conversationId)).toMatchObject({
    lastMessageSequence: '1',
    lastPreviewText: 'навсегда',
  });

  // Another member has extended the time while this device was off.
  const encrypted = await prepareStubEnvelope(conversationId, 0, 'ещё надолго');
  const expiresAt = new Date(Date.now() + 60_000).toISOString();
  const [tombstone] = (await readStoredMessages(['m2'])).values();
  const envelope = {
    ...tombstone,
    id: 'm2',
    ...encrypted,
    deletedAt: null,
    expiresAt,
  } as unknown as MessageEnvelope;
  await applyMessageChanges(conversationId, [envelope]);
  expect(useMessageStore.getState().byConversation[conversationId]!.rows[0]).toMatchObject({
    isDeleted: false,
    renderText: 'ещё надолго',
  });
});

test.each([
  ['in the chat list', '3', null],
  ['in an open chat, below newer messages', '4', '5'],
])(
  'a message that expired too early because of a fast clock comes back %s',
  async (_, sequence, newerSequence) => {
    const messageId = `m${sequence}`;
    const futureTime = new Date(Date.now() + 3_600_000).toISOString();
    await storeMessage(sequence, 'на час', futureTime);
    if (newerSequence) await storeMessage(newerSequence, 'навсегда', null);
    const { preloadConversation } = useMessageStore.getState();
    await preloadConversation(conversationId);
    const [stored] = (await readStoredMessages([messageId])).values();
    const encrypted = await prepareStubEnvelope(conversationId, 0, 'на час');
    const messages = [{ ...stored, id: messageId, ...encrypted }];
    vi.stubGlobal('fetch', async () => Response.json({ messages, hasMore: true }));

    recordServerTime(Date.now() + 24 * 3_600_000);
    await purgeExpiredLocalMessages();
    expect(await getLocalConversation(conversationId)).not.toMatchObject({ lastPreviewText: 'на час' });

    recordServerTime(Date.now());
    await restorePrematurelyExpired();
    expect((await readStoredMessages([messageId])).get(messageId)).toMatchObject({ deletedAt: null });
    if (!newerSequence)
      expect(await getLocalConversation(conversationId)).toMatchObject({ lastPreviewText: 'на час' });
    const rows = () => useMessageStore.getState().byConversation[conversationId]!.rows;
    await vi.waitFor(() =>
      expect(rows().find((row) => row.messageId === messageId)).toMatchObject({
        isDeleted: false,
        renderText: 'на час',
      }),
    );
  },
);

test('a message that expired on time stays expired on a device whose clock is slow', async () => {
  await storeMessage('6', 'на минуту', new Date(Date.now() - 60_000).toISOString());
  await purgeExpiredLocalMessages();

  recordServerTime(Date.now() - 24 * 3_600_000);
  const sweep = purgeExpiredLocalMessages();
  recordServerTime(Date.now()); // the first response arrives in the meantime
  await sweep;
  await restorePrematurelyExpired();
  expect((await readStoredMessages(['m6'])).get('m6')).toMatchObject({ ciphertext: null });
});

test('an expired message leaves the list even if the app closed right after it had expired', async () => {
  const now = new Date().toISOString();
  await storeMessage('8', 'ненадолго', now);
  await changeLocalConversation(conversationId, { lastMessageSequence: '8', lastPreviewText: 'ненадолго' });
  await expireLocalMessages(now);
  await purgeExpiredLocalMessages();
  expect((await getLocalConversation(conversationId))?.lastPreviewText).not.toBe('ненадолго');
});

test('an expired message leaves the list even if a newer one is not on the device yet', async () => {
  await storeMessage('9', 'ненадолго', new Date().toISOString());
  await changeLocalConversation(conversationId, { lastMessageSequence: '10', lastPreviewText: 'ненадолго' });
  await useConversationListStore.getState().refreshFromLocal();
  await purgeExpiredLocalMessages();
  const getListed = () =>
    useConversationListStore.getState().conversations.find((chat) => chat.conversationId === conversationId);
  await expect.poll(getListed).toMatchObject({ lastMessageSequence: '10', lastPreviewText: null });
});
