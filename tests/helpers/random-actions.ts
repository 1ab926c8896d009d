/**
 * User actions, for tests that perform them at random. A deed is sent to the device as text, so it can only
 * use its two arguments. One that finds nothing to do, or that the server rejects, fails.
 */
import type { ConversationContext } from '@/model/types/timeline';
import type { AppAccess } from './client-process.ts';

export interface Random {
  /** Between 0 and 1, to pick one of many. */
  share: number;
  /** For one text or name. */
  word: string;
  groupId: string;
  userIds: string[];
}

/** A text that the chat must show at the end, or must not. */
interface Outcome {
  chat: ConversationContext;
  kept?: string;
  gone?: string | null;
}

interface Deed {
  /** How often it is performed compared to the others. */
  often: number;
  act: (app: AppAccess, chance: Random) => Promise<Outcome | undefined>;
}

export const RANDOM_ACTIONS: Record<string, Deed> = {
  // In the open chat

  write: {
    often: 30,
    act: async ({ inFront, messages }, { word }) => {
      const { chat } = inFront();
      await messages().sendMessage(chat, word, null, null, [], { resolvesOnceStored: true });
      return { chat, kept: word };
    },
  },
  edit: {
    often: 8,
    act: async ({ inFront, messages, pick }, { share, word }) => {
      const { chat, own } = inFront();
      const { messageId, renderText } = pick(own, share);
      await messages().editMessage(chat, messageId!, `${renderText?.split(' ')[0]} ${word}`, []);
    },
  },
  delete: {
    often: 8,
    act: async ({ inFront, messages, pick }, { share }) => {
      const { chat, own } = inFront();
      const { messageId, renderText } = pick(own, share);
      await messages().deleteMessageAction(chat.conversationId, messageId!);
      return { chat, gone: renderText };
    },
  },
  react: {
    often: 8,
    act: async ({ inFront, messages, pick }, { share }) => {
      const { chat, delivered } = inFront();
      const { messageId } = pick(delivered, share);
      await messages().setReaction(chat.conversationId, messageId!, share < 0.1 ? '👍' : '🔥');
    },
  },
  'take back': {
    often: 8,
    act: async ({ inFront, messages, pendingIdOfRow, pick }, { share }) => {
      const { chat, unsent } = inFront();
      const row = pick(unsent, share);
      await messages().discardPendingMessage(chat.conversationId, pendingIdOfRow(row)!);
      return { chat, gone: row.renderText };
    },
  },

  // With a chat from the list

  open: {
    often: 10,
    act: async ({ contextOfRecord, listArchivedChats, messages, pick, talks }, { share }) => {
      const context = contextOfRecord(pick([...talks(), ...(await listArchivedChats())], share));
      messages().setActiveConversation(context.conversationId, context);
      await messages().openConversation(context);
    },
  },
  close: {
    often: 1,
    act: async ({ messages }) => {
      messages().setActiveConversation(null);
    },
  },
  pin: {
    often: 4,
    act: async ({ list, pick, talks }, { share }) => {
      const { conversationId, pinned } = pick(talks(), share);
      await list().setPinned(conversationId, !pinned);
    },
  },
  mute: {
    often: 4,
    act: async ({ list, pick, talks }, { share }) => {
      const { conversationId, muted } = pick(talks(), share);
      await list().setMuted(conversationId, !muted, share < 0.2 ? '2100-01-01T00:00:00.000Z' : null);
    },
  },
  archive: {
    often: 3,
    act: async ({ list, pick, talks }, { share }) => {
      await list().archiveConversation(pick(talks(), share).conversationId);
    },
  },
  unarchive: {
    often: 3,
    act: async ({ list, listArchivedChats, pick }, { share }) => {
      await list().unarchiveConversation(pick(await listArchivedChats(), share).conversationId);
    },
  },
  hide: {
    often: 2,
    act: async ({ list, pick, talks }, { share }) => {
      await list().hideConversation(pick(talks(), share).conversationId);
    },
  },
  'keep secret': {
    often: 1,
    act: async ({ list, pick, talks }, { share }) => {
      await list().setSecret(pick(talks(), share).conversationId, true);
    },
  },
  'keep secret no more': {
    often: 2,
    act: async ({ list, pick }, { share }) => {
      await list().setSecret(pick([...list().secretIds], share), false);
    },
  },
  'delete for both': {
    often: 1,
    // Same as `removeChat` in features/chat-actions/chat-actions.ts, which needs a screen.
    act: async (
      { conversationsApi, deleteMessagesForConversation, list, messageStore, pick, talks },
      { share },
    ) => {
      const chats = talks().filter(({ type }) => type === 'direct');
      const { conversationId } = pick(chats, share);
      await conversationsApi.deleteConversationForAll(conversationId);
      await messageStore.discardAllPending(conversationId);
      await deleteMessagesForConversation(conversationId);
      await list().hideConversation(conversationId);
    },
  },

  // In the group

  invite: {
    often: 3,
    act: async ({ conversationsApi, pick }, { groupId, userIds, share }) => {
      await conversationsApi.addConversationMember(groupId, pick(userIds, share));
    },
  },
  'send away': {
    often: 2,
    act: async ({ conversationsApi, pick }, { groupId, userIds, share }) => {
      await conversationsApi.removeConversationMember(groupId, pick(userIds, share));
    },
  },
  'give a role': {
    often: 3,
    act: async ({ conversationsApi, pick }, { groupId, userIds, share }) => {
      const role = share < 0.3 ? 'MEMBER' : 'ADMIN';
      await conversationsApi.changeConversationMemberRole(groupId, pick(userIds, share), role);
    },
  },
  name: {
    often: 1,
    act: async ({ conversationsApi }, { groupId, word }) => {
      await conversationsApi.changeGroup(groupId, { title: word });
    },
  },
  'make a topic': {
    often: 2,
    act: async ({ groupTopicsApi }, { groupId, word }) => {
      await groupTopicsApi.createGroupTopic(groupId, word);
    },
  },
  'write in a topic': {
    often: 4,
    act: async ({ contextOfRecord, groupTopicsApi, messages, pick, talks }, { groupId, share, word }) => {
      const group = talks().find(({ conversationId }) => conversationId === groupId);
      if (!group) return;
      const { id: threadId } = pick(await groupTopicsApi.listGroupTopics(groupId), share);
      const options = { threadId, resolvesOnceStored: true };
      await messages().sendMessage(contextOfRecord(group), word, null, null, [], options);
    },
  },
  'delete a topic': {
    often: 1,
    act: async ({ groupTopicsApi, pick }, { groupId, share }) => {
      const { id } = pick(await groupTopicsApi.listGroupTopics(groupId), share);
      await groupTopicsApi.deleteGroupTopic(groupId, id);
    },
  },
};
