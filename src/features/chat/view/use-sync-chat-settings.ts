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
  const showChanges = useEffectEvent((before: Partial<Settings>, now: LocalConversationRecord) => {
    const changed = SYNCED_CHAT_SETTINGS.filter((name) => (before[name] ?? null) !== now[name]);
    const { detail } = view.store.getState();
    // The chat may have received a new role before the list did, so the list is compared with the chat.
    const isOutdated = (now.groupStateVersion ?? 0) < (detail?.groupStateVersion ?? 0);
    const hasNewRole = detail !== null && now.myRole !== null && now.myRole !== detail.myRole && !isOutdated;
    const names = hasNewRole ? [...changed, 'myRole' as const] : changed;
    if (!detail || names.length === 0) return;
    const settings = Object.fromEntries(names.map((name) => [name, now[name]]));
    view.store.setState({ detail: { ...detail, ...settings } });
    if (hasNewRole) onNewRole();
  });
  useEffect(() => {
    const findChat = (chats: LocalConversationRecord[]) =>
      chats.find(({ conversationId }) => conversationId === view.chatId);

    const unsubscribeFromList = useConversationListStore.subscribe(
      ({ conversations }, { conversations: earlier }) => {
        if (conversations === earlier) return;
        const chat = findChat(conversations);
        const before = findChat(earlier);
        if (chat && before && chat !== before) showChanges(before, chat);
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
