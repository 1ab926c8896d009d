/**
 * User actions, for tests that perform them at random. The source text of `run` is sent to the device's
 * process, so it can only use its two arguments. It rejects if there is nothing to do or the server refuses.
 */
import type { ConversationContext } from '@/model/types/timeline';
import type { AppAccess } from './client-process.ts';

export interface RandomInput {
  /** Between 0 and 1, to pick one of many. */
  fraction: number;
  /** Unique; for a message or a name. */
  text: string;
  groupId: string;
  userIds: string[];
}

/** A text that the chat must show at the end of the test (`present`), or must not (`absent`). */
interface ExpectedText {
  chat: ConversationContext;
  present?: string;
  absent?: string | null;
}

interface RandomAction {
  /** How often it is performed compared to the others. */
  weight: number;
  run: (app: AppAccess, random: RandomInput) => Promise<ExpectedText | undefined>;
}

export const RANDOM_ACTIONS: Record<string, RandomAction> = {
  // In the open chat

  write: {
    weight: 30,
    run: async ({ getOpenChat, messages }, { text }) => {
      const { chat } = getOpenChat();
      await messages().sendMessage(chat, text, null, null, [], { resolvesOnceStored: true });
      return { chat, present: text };
    },
  },
  edit: {
    weight: 8,
    run: async ({ getOpenChat, messages, pick }, { fraction, text }) => {
      const { chat, own } = getOpenChat();
      const { messageId, renderText } = pick(own, fraction);
      const firstWord = renderText?.split(' ')[0]; // identifies the message throughout the test
      await messages().editMessage(chat, messageId!, `${firstWord} ${text}`, []);
    },
  },
  delete: {
    weight: 8,
    run: async ({ getOpenChat, messages, pick }, { fraction }) => {
      const { chat, own } = getOpenChat();
      const { messageId, renderText } = pick(own, fraction);
      await messages().deleteMessageAction(chat.conversationId, messageId!);
      return { chat, absent: renderText };
    },
  },
  react: {
    weight: 8,
    run: async ({ getOpenChat, messages, pick }, { fraction }) => {
      const { chat, delivered } = getOpenChat();
      const { messageId } = pick(delivered, fraction);
      await messages().setReaction(chat.conversationId, messageId!, fraction < 0.1 ? '👍' : '🔥');
    },
  },
  'discard an unsent message': {
    weight: 8,
    run: async ({ getOpenChat, messages, pendingIdOfRow, pick }, { fraction }) => {
      const { chat, unsent } = getOpenChat();
      const row = pick(unsent, fraction);
      await messages().discardPendingMessage(chat.conversationId, pendingIdOfRow(row)!);
      return { chat, absent: row.renderText };
    },
  },

  // With a chat from the list

  open: {
    weight: 10,
    run: async ({ contextOfRecord, listArchivedChats, messages, pick, listWritableChats }, { fraction }) => {
      const context = contextOfRecord(
        pick([...listWritableChats(), ...(await listArchivedChats())], fraction),
      );
      messages().setActiveConversation(context.conversationId, context);
      await messages().openConversation(context);
    },
  },
  close: {
    weight: 1,
    run: async ({ messages }) => {
      messages().setActiveConversation(null);
    },
  },
  pin: {
    weight: 4,
    run: async ({ list, pick, listWritableChats }, { fraction }) => {
      const { conversationId, pinned } = pick(listWritableChats(), fraction);
      await list().setPinned(conversationId, !pinned);
    },
  },
  mute: {
    weight: 4,
    run: async ({ list, pick, listWritableChats }, { fraction }) => {
      const { conversationId, muted } = pick(listWritableChats(), fraction);
      await list().setMuted(conversationId, !muted, fraction < 0.2 ? '2100-01-01T00:00:00.000Z' : null);
    },
  },
  archive: {
    weight: 3,
    run: async ({ list, pick, listWritableChats }, { fraction }) => {
      await list().archiveConversation(pick(listWritableChats(), fraction).conversationId);
    },
  },
  unarchive: {
    weight: 3,
    run: async ({ list, listArchivedChats, pick }, { fraction }) => {
      await list().unarchiveConversation(pick(await listArchivedChats(), fraction).conversationId);
    },
  },
  hide: {
    weight: 2,
    run: async ({ list, pick, listWritableChats }, { fraction }) => {
      await list().hideConversation(pick(listWritableChats(), fraction).conversationId);
    },
  },
  'make secret': {
    weight: 1,
    run: async ({ list, pick, listWritableChats }, { fraction }) => {
      await list().setSecret(pick(listWritableChats(), fraction).conversationId, true);
    },
  },
  'make not secret': {
    weight: 2,
    run: async ({ list, pick }, { fraction }) => {
      await list().setSecret(pick([...list().secretIds], fraction), false);
    },
  },
  'delete for both': {
    weight: 1,
    // Same as `removeChat` in features/chat-actions/chat-actions.ts, which needs a screen.
    run: async (
      { conversationsApi, deleteMessagesForConversation, discardAllPending, list, pick, listWritableChats },
      { fraction },
    ) => {
      const chats = listWritableChats().filter(({ type }) => type === 'direct');
      const { conversationId } = pick(chats, fraction);
      await conversationsApi.deleteConversationForAll(conversationId);
      await discardAllPending(conversationId);
      await deleteMessagesForConversation(conversationId);
      await list().hideConversation(conversationId);
    },
  },

  // In the group

  'add a member': {
    weight: 3,
    run: async ({ conversationsApi, pick }, { groupId, userIds, fraction }) => {
      await conversationsApi.addConversationMember(groupId, pick(userIds, fraction));
    },
  },
  'remove a member': {
    weight: 2,
    run: async ({ conversationsApi, pick }, { groupId, userIds, fraction }) => {
      await conversationsApi.removeConversationMember(groupId, pick(userIds, fraction));
    },
  },
  'change a role': {
    weight: 3,
    run: async ({ conversationsApi, pick }, { groupId, userIds, fraction }) => {
      const role = fraction < 0.3 ? 'MEMBER' : 'ADMIN';
      await conversationsApi.changeConversationMemberRole(groupId, pick(userIds, fraction), role);
    },
  },
  'rename the group': {
    weight: 1,
    run: async ({ conversationsApi }, { groupId, text }) => {
      await conversationsApi.changeGroup(groupId, { title: text });
    },
  },
  'create a topic': {
    weight: 2,
    run: async ({ groupTopicsApi }, { groupId, text }) => {
      await groupTopicsApi.createGroupTopic(groupId, text);
    },
  },
  'write in a topic': {
    weight: 4,
    run: async (
      { contextOfRecord, groupTopicsApi, messages, pick, listWritableChats },
      { groupId, fraction, text },
    ) => {
      const group = listWritableChats().find(({ conversationId }) => conversationId === groupId);
      if (!group) return;
      const { id: threadId } = pick(await groupTopicsApi.listGroupTopics(groupId), fraction);
      const options = { threadId, resolvesOnceStored: true };
      await messages().sendMessage(contextOfRecord(group), text, null, null, [], options);
    },
  },
  'delete a topic': {
    weight: 1,
    run: async ({ groupTopicsApi, pick }, { groupId, fraction }) => {
      const { id } = pick(await groupTopicsApi.listGroupTopics(groupId), fraction);
      await groupTopicsApi.deleteGroupTopic(groupId, id);
    },
  },
};
