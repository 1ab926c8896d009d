import { useEffect, useEffectEvent } from 'react';
import { onInboxApplied } from '@/messaging/inbox-sync';
import type { ConversationDetail } from '@/model/types/chats';
import { getLocalConversation } from '@/storage/conversations';
import type { LocalConversationRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useChatView } from '../chat-view';

export const SYNCED_CHAT_SETTINGS = [
  'muted',
  'mutedUntil',
  'dndDays',
  'dndFromMinutes',
  'dndToMinutes',
  'dndTimezone',
  'autoDeleteSeconds',
] as const satisfies (keyof ConversationDetail)[];

type Settings = Pick<LocalConversationRecord, (typeof SYNCED_CHAT_SETTINGS)[number]>;

/**
 * Applies settings that were changed outside of the open chat: a mute in the chat list or on another device,
 * and the auto-delete timer and the user's role, which others can set.
 */
export function useSyncChatSettings(onNewRole: () => void) {
  const view = useChatView();
  const showChanges = useEffectEvent((previous: Partial<Settings>, current: LocalConversationRecord) => {
    const changedNames = SYNCED_CHAT_SETTINGS.filter((name) => (previous[name] ?? null) !== current[name]);
    const { detail } = view.store.getState();
    // The chat may have received a new role before the list did, so the list is compared with the chat.
    const isOutdated = (current.groupStateVersion ?? 0) < (detail?.groupStateVersion ?? 0);
    const hasNewRole =
      detail !== null && current.myRole !== null && current.myRole !== detail.myRole && !isOutdated;
    const names = hasNewRole ? [...changedNames, 'myRole' as const] : changedNames;
    if (!detail || names.length === 0) return;
    const settings = Object.fromEntries(names.map((name) => [name, current[name]]));
    view.store.setState({ detail: { ...detail, ...settings } });
    if (hasNewRole) onNewRole();
  });
  useEffect(() => {
    const findChat = (chats: LocalConversationRecord[]) =>
      chats.find(({ conversationId }) => conversationId === view.chatId);

    const unsubscribeFromList = useConversationListStore.subscribe(
      ({ conversations }, { conversations: previousConversations }) => {
        if (conversations === previousConversations) return;
        const chat = findChat(conversations);
        const previousChat = findChat(previousConversations);
        if (chat && previousChat && chat !== previousChat) showChanges(previousChat, chat);
      },
    );
    // Archived and hidden chats are missing from the chat list: their changes are read from the device.
    const unsubscribeFromInbox = onInboxApplied(async (chatIds) => {
      if (!chatIds.includes(view.chatId) || findChat(useConversationListStore.getState().conversations))
        return;
      const chat = await getLocalConversation(view.chatId).catch(() => null);
      const { detail } = view.store.getState();
      if (chat && detail) showChanges(detail, chat);
    });
    return () => {
      unsubscribeFromList();
      unsubscribeFromInbox();
    };
  }, [view]);
}
