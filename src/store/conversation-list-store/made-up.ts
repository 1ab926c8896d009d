import type { StateCreator } from 'zustand';
import { perWorld } from '@/core/account-store';
import { refuseDecoy } from '@/core/this-account';
import type { ConversationDetail } from '@/model/types/chats';
import { getDecoyConversationDetail, getDecoyConversationRecords } from '@/session/decoy-data';
import { conversationDetailFromRecord } from '@/storage/conversation-detail';
import { relistLocalConversations } from '@/storage/conversations';
import type { LocalConversationRecord } from '@/storage/types';
import { archiveFigures, NO_CHATS } from './records';
import type { ConversationListState } from './types';

/**
 * The list behind the decoy PIN. What works without a connection works there, in memory alone; the rest fails as it does
 * on a broken line.
 */

type Chat = LocalConversationRecord;

const worldChats = perWorld(() => ({ chats: getDecoyConversationRecords() }));

/** Whoever shows the list reads it again afterwards. */
export function changeMadeUpChat(conversationId: string, fields: Partial<Chat>) {
  const world = worldChats();
  world.chats = world.chats.map((chat) =>
    chat.conversationId === conversationId ? { ...chat, ...fields } : chat,
  );
}

export const listMadeUpArchive = (): Chat[] => worldChats().chats.filter(({ archived }) => archived);

/** Null for an address of a real chat: there is none. */
export function madeUpDetail(conversationId: string): ConversationDetail | null {
  const detail = getDecoyConversationDetail(conversationId);
  const chat = worldChats().chats.find((one) => one.conversationId === conversationId);
  return detail && chat ? { ...detail, ...conversationDetailFromRecord(chat, []) } : detail;
}

export const madeUpList: StateCreator<ConversationListState> = (set) => {
  const show = async () => {
    const archive = listMadeUpArchive().map(({ spaceId, unreadCount }) => ({
      ...{ spaceId, chats: 1, unread: unreadCount > 0 ? 1 : 0 },
    }));
    set({
      conversations: relistLocalConversations([], [], worldChats().chats),
      isLoadingInitial: false,
      isComplete: true,
      ...archiveFigures(archive),
    });
  };
  const change = (conversationId: string, fields: Partial<Chat>) => {
    changeMadeUpChat(conversationId, fields);
    return show();
  };
  const refuse = async () => refuseDecoy();

  return {
    ...NO_CHATS,

    loadLocalFirst: show,
    syncFromServer: show,
    runFullSync: show,
    refreshFromLocal: show,
    refreshArchivedCount: show,
    refreshSecretFromLocal: show,

    setUnreadCount: (id, unreadCount) => change(id, { unreadCount }),
    setUnreadMention: (id, hasUnreadMention) => change(id, { hasUnreadMention }),
    setUnreadReaction: (id, hasUnreadReaction) => change(id, { hasUnreadReaction }),
    archiveConversation: (id) => change(id, { archived: true, muted: true }),
    unarchiveConversation: (id) => change(id, { archived: false }),
    hideConversation: (id) => {
      const world = worldChats();
      world.chats = world.chats.filter(({ conversationId }) => conversationId !== id);
      return show();
    },
    setMuted: (id, muted, until = null) => change(id, { muted, mutedUntil: muted ? until : null }),
    setNotificationSchedule: (id, { dndDays, dndFromMinutes, dndToMinutes, dndTimezone }) =>
      change(id, { dndDays, dndFromMinutes, dndToMinutes, dndTimezone }),
    setPinned: (id, pinned) => change(id, { pinned }),
    setSecret: refuse, // its folder needs a phrase, which the server keeps
    setAutoDelete: refuse,
  };
};
