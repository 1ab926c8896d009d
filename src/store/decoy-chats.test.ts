import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { AccountChangedError, isDecoyMode, setDecoyMode, setOwnUserId } from '@/core/current-account';
import { saveStorageSettings } from '@/messaging/attachments/storage-settings';
import { contextOfDetail } from '@/messaging/chat-context';
import { queueMessageEdit } from '@/messaging/pending-operations';
import { applyStorageLimits, clearStorage, STORAGE_CATEGORIES } from '@/messaging/storage-usage';
import type { OutgoingAttachment } from '@/model/contents/attachments';
import { findStoredFile, openStoredFile } from '@/platform/stored-files';
import { getDecoyConversationRecords } from '@/session/decoy-data';
import {
  getLocalConversationDetail,
  listLocalConversations,
  upsertLocalConversation,
} from '@/storage/conversations';
import { saveFeedCache } from '@/storage/feed-cache';
import { getAccountDb } from '@/storage/local-db';
import { setLocalReaction, upsertMessages, writeViews } from '@/storage/messages';
import * as reactionUsage from '@/storage/reaction-usage';
import { chat, message, signInNewUser } from '@/storage/test-fixtures';
import * as uiState from '@/storage/ui-state';
import { listArchivedChats, useConversationListStore } from './conversation-list-store';
import type { ConversationListState } from './conversation-list-store/types';
import { loadStandaloneMessageRow, readWholeHistory, useMessageStore } from './message-store';
import type { MessageActions } from './message-store/actions';

const SECRET = 'Тайна';
const requests = vi.fn(async (_address: string) => Promise.reject(new TypeError('Network request failed')));
vi.stubGlobal('fetch', requests);

beforeEach(async () => {
  setDecoyMode(false);
  signInNewUser();
  setOwnUserId('me');
  const secretChat = {
    conversationId: 'chat',
    title: SECRET,
    lastPreviewText: SECRET,
    lastMessageSequence: '2',
  };
  await upsertLocalConversation(chat(secretChat));
  await upsertLocalConversation(chat({ ...secretChat, conversationId: 'old', archived: true }));
  await upsertMessages([message(1), message(2, { senderId: 'me' })]);
  const view = {
    conversationId: 'chat',
    renderText: SECRET,
    decodeStatus: 'decoded',
    decodedAt: null,
  } as const;
  await writeViews(['message-1', 'message-2'].map((messageId) => ({ ...view, messageId })));
  await setLocalReaction('message-1', 'me', '🤫');
  await reactionUsage.recordReactionUsage('🤫');
  await reactionUsage.recordEmojiUsage('🤐');
  for (const save of [uiState.saveBotCards, uiState.saveLinkPreviews, uiState.saveContactSpaces])
    await save(SECRET);
  requests.mockClear();
  setDecoyMode(true);
  await useConversationListStore.getState().loadLocalFirst();
});
afterAll(() => setDecoyMode(false));

async function readAllTables() {
  const db = await getAccountDb();
  const tables = await db.getAll<{ name: string }>(
    `SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite%' ORDER BY name`,
  );
  return Promise.all(tables.map(async ({ name }) => [name, await db.getAll(`SELECT * FROM ${name}`)]));
}

/** Arguments of each action for a chat and one of its messages. Every new action needs an entry. */
const MESSAGE_ACTION_ARGS: Record<keyof MessageActions, (chatId: string, messageId: string) => unknown[]> =
  (() => {
    const context = (id: string) => contextOfDetail({ id, type: 'direct' });
    const ofContext = (id: string) => [context(id)];
    const ofMessage = (id: string, messageId: string) => [id, messageId, '👍'];
    return {
      setActiveConversation: (id: string) => [id, context(id)],
      setActiveConversationAtBottom: () => [true],
      preloadConversation: (id: string) => [id],
      openConversation: ofContext,
      loadOlderHistory: ofContext,
      prefetchOlderHistory: (id: string) => [context(id), { rowsAhead: 9 }],
      loadNewerHistory: ofContext,
      returnToLiveTail: ofContext,
      jumpToMessage: (id: string, messageId: string) => [context(id), messageId],
      searchConversationHistory: (id: string) => [context(id), SECRET, () => {}, { cancelled: false }],
      resyncActiveConversation: ofContext,
      prepareToSend: (id: string) => [id],
      sendMessage: (id: string) => [context(id), 'Привет'],
      retrySend: (id: string) => [context(id), 'local-1'],
      flushPendingOutgoing: () => [],
      discardPendingMessage: (id: string) => [id, 'local-1'],
      editMessage: (id: string, messageId: string) => [context(id), messageId, 'Иначе', []],
      editWithFiles: (id: string, messageId: string) => [context(id), messageId, 'Иначе', [], []],
      deleteMessageAction: ofMessage,
      deleteMessagesAction: (id: string, messageId: string) => [id, [{ messageId, isOwn: false }]],
      handleIncomingDeleted: (conversationId: string, messageId: string) => [
        { conversationId, messageId, deletedAt: new Date().toISOString() },
      ],
      setReaction: ofMessage,
      clearReaction: ofMessage,
      openMessageDiscussion: ofMessage,
      disableMessageDiscussion: ofMessage,
      markDiscussionRead: ofMessage,
      ingestPushedMessages: (id: string) => [id, []],
      refreshConversationPreview: ofContext,
    };
  })();

const listActions = () =>
  Object.entries(useConversationListStore.getState()).filter(
    ([, action]) => typeof action === 'function',
  ) as [keyof ConversationListState, (...values: unknown[]) => unknown][];

test('nothing that a screen can do behind the decoy PIN reads or changes real data', async () => {
  const before = await readAllTables();
  expect(JSON.stringify(before)).toContain(SECRET);
  const results: unknown[] = [];
  const record = async (name: string, action: () => unknown) => {
    results.push([name, await Promise.resolve().then(action).catch(String)]);
  };
  for (const [chatId, messageId] of [
    ['chat', 'message-1'],
    ['decoy-1', 'decoy-msg-1-1'],
  ] as const) {
    const context = contextOfDetail({ id: chatId, type: 'direct' });
    for (const [name, getArgs] of Object.entries(MESSAGE_ACTION_ARGS)) {
      const action = useMessageStore.getState()[name as keyof MessageActions] as (
        ...values: unknown[]
      ) => unknown;
      await record(name, () => action(...getArgs(chatId, messageId)));
    }
    await record('history', () =>
      readWholeHistory(
        context,
        () => false,
        async (texts) => void results.push(texts),
      ),
    );
    await record('message', () => loadStandaloneMessageRow(chatId, messageId, 'me'));
    for (const [name, action] of listActions()) await record(name, () => action(chatId, true));
    await record('queued edit', () => chatId !== 'chat' && queueMessageEdit(chatId, messageId, 'sealed'));
  }
  await record('archive', listArchivedChats);
  for (const [name, call] of Object.entries({ ...reactionUsage, ...uiState })) {
    await record(name, () => (call as (value: unknown) => unknown)(name.startsWith('get') ? 9 : '👀'));
  }
  results.push(useMessageStore.getState().byConversation, useConversationListStore.getState().conversations);

  expect(JSON.stringify(results)).not.toMatch(new RegExp(`${SECRET}|🤫|🤐`, 'u'));
  expect(requests.mock.calls.map(([address]) => address).filter((address) => /decoy-/.test(address))).toEqual(
    [],
  );
  expect(isDecoyMode()).toBe(true);
  expect(await readAllTables()).toEqual(before);
});

/**
 * Modules that work in the background, or reveal nothing about the chats. All others get the database of the
 * displayed chats.
 */
const BACKGROUND_MODULES = [
  'crypto/direct-session.ts',
  'messaging/read-marks.ts',
  'session/notifications.ts',
  'storage/attachment-transfers.ts',
  'storage/conversations.ts',
  'storage/device-state.ts',
  'storage/group-key-state.ts',
  'storage/local-db.ts',
  'storage/message-plans.ts',
  'storage/messages/outbox.ts',
  'storage/messages/read-marks.ts',
  'storage/pending-operations.ts',
  'store/message-store/arriving/other-tabs.ts',
  'store/message-store/changing/rebase-changes.ts',
  'store/message-store/sending/attachments.ts',
  'store/message-store/sending/outbox.ts',
  'tasks/quick-reply.ts',
];

test('only background modules use the account’s own database', () => {
  const folder = path.resolve(import.meta.dirname, '..');
  const filesUsingDb = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter(
    (file) =>
      /\.tsx?$/.test(file) &&
      !file.includes('.test.') &&
      readFileSync(path.join(folder, file), 'utf8').includes('getAccountDb('),
  );
  expect(filesUsingDb.sort()).toEqual(BACKGROUND_MODULES);
});

test('a late response for the real chats is not stored among the decoy chats', async () => {
  const before = await listLocalConversations();
  for (const write of [
    () => upsertLocalConversation(chat({ conversationId: 'new', title: SECRET })),
    () => upsertMessages([message(3)]),
    () => saveFeedCache('feed', SECRET),
  ])
    await expect(write()).rejects.toThrow('only decoy chats can be stored here');
  expect(before.length).toBeGreaterThan(0);
  expect(await listLocalConversations()).toEqual(before);
});

test('reads of chats that are no longer displayed are rejected', async () => {
  const reads = [listLocalConversations(), useConversationListStore.getState().loadLocalFirst()];
  setDecoyMode(false);
  await expect(reads[0]).rejects.toThrow(AccountChangedError);
  await reads[1];
  expect(JSON.stringify(useConversationListStore.getState().conversations)).not.toContain('decoy-');
});

test('storage limits and deletions behind the decoy PIN never affect real files', async () => {
  const file = await openStoredFile('attachments/clip.mp4');
  await file.write(0, new Uint8Array(10));
  await file.close();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 86_400_000 });
  const limits = { maxCacheBytes: 1, maxAgeDays: 3, autoDownload: {} as never };
  await saveStorageSettings(limits);
  await applyStorageLimits();
  await clearStorage(STORAGE_CATEGORIES);
  setDecoyMode(false);
  await applyStorageLimits();
  expect(findStoredFile('attachments/clip.mp4')).not.toBeNull();
  await saveStorageSettings(limits);
  await applyStorageLimits();
  expect(findStoredFile('attachments/clip.mp4')).toBeNull();
  vi.useRealTimers();
});

test('emoji used behind the decoy PIN become frequent only there', async () => {
  await reactionUsage.recordReactionUsage('🎈');
  expect(await reactionUsage.getFrequentlyUsedReactions(9)).toEqual(['🎈']);
  setDecoyMode(false);
  expect(await reactionUsage.getFrequentlyUsedReactions(9)).toEqual(['🤫']);
});

test('a decoy chat keeps the changes made in it, and the chat list follows', async () => {
  const { conversationId } = getDecoyConversationRecords()[0]!;
  const context = contextOfDetail({ id: conversationId, type: 'direct' });
  const {
    openConversation,
    sendMessage,
    editMessage,
    deleteMessageAction,
    deleteMessagesAction,
    setReaction,
  } = useMessageStore.getState();
  const rows = () => useMessageStore.getState().byConversation[conversationId]!.rows;
  const getListedChat = () =>
    useConversationListStore
      .getState()
      .conversations.find((listed) => listed.conversationId === conversationId);

  await openConversation(context);
  const [lastId, previousId, ownId] = rows().map(({ messageId }) => messageId!);
  await editMessage(context, lastId!, 'Передумал', []);
  expect(getListedChat()?.lastPreviewText).toBe('Передумал');
  await deleteMessageAction(conversationId, lastId!);
  await deleteMessagesAction(conversationId, [{ messageId: previousId!, isOwn: false }]);
  await setReaction(conversationId, ownId!, '👍');
  await sendMessage(context, 'Точно', ownId!, null, [{ name: 'scan.pdf' } as OutgoingAttachment]);
  await openConversation(context);
  expect(rows()).toMatchObject([
    {
      renderText: 'Точно',
      replyToMessageId: ownId,
      sendStatus: 'pending',
      pendingAttachments: [{ name: 'scan.pdf' }],
    },
    { messageId: lastId, isDeleted: true },
    { messageId: ownId, reactions: [{ userId: 'me', emoji: '👍' }] },
    ...Array(3).fill({ isDeleted: false }),
  ]);
  expect(getListedChat()?.lastPreviewText).toBe(rows()[2]!.renderText);

  const { setPinned, setMuted, archiveConversation, unarchiveConversation } =
    useConversationListStore.getState();
  await setPinned(conversationId, true);
  await setMuted(conversationId, true);
  expect(await getLocalConversationDetail(conversationId)).toMatchObject({ pinned: true, muted: true });
  await archiveConversation(conversationId);
  expect(getListedChat()).toBeUndefined();
  expect(await listArchivedChats()).toMatchObject([{ conversationId }]);
  await unarchiveConversation(conversationId);
  expect(getListedChat()).toMatchObject({ pinned: true });
});
