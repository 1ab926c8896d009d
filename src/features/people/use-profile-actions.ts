import { useEffect, useState } from 'react';
import { startDirectCall } from '@/features/calls/direct-call';
import { openMiniApp } from '@/features/mini-app-launch/open-mini-app';
import { openOrDraftDirectChat } from '@/features/navigation/open-chat';
import { resolveAvatarUri } from '@/model/people';
import type { CallMedia } from '@/model/types/calls';
import type { PublicProfile } from '@/model/types/people';
import { openUrl } from '@/platform/links';
import { getArchivedDirectConversation } from '@/storage/conversations';
import type { LocalConversationRecord } from '@/storage/types';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useRequest } from '@/ui/use-request';

/** Also finds an archived chat, which the chat list in the store does not contain. */
function useDirectChat(userId: string): LocalConversationRecord | null {
  const listedChat = useConversationListStore(({ conversations }) =>
    conversations.find(({ type, participantId }) => type === 'direct' && participantId === userId),
  );
  const [archivedChat, setArchivedChat] = useState<LocalConversationRecord | null>(null);
  // Changes whenever the archive does.
  const archivedCounts = useConversationListStore((state) => state.archivedCountBySpace);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed archive triggers another lookup
  useEffect(() => {
    let isCurrent = true;
    getArchivedDirectConversation(userId).then(
      (chat) => isCurrent && setArchivedChat(chat),
      () => {}, // the profile works without the chat
    );
    return () => {
      isCurrent = false;
    };
  }, [userId, archivedCounts]);
  return listedChat ?? archivedChat;
}

/**
 * Actions on the person of a profile page, who is `displayed` with this name and photo. Only one slow action
 * runs at a time.
 */
export function useProfileActions(person: PublicProfile, displayed: { name: string; uri: string | null }) {
  const { id } = person;
  const chat = useDirectChat(id);
  const { isBusy, error, setError, run } = useRequest();

  /** For actions that open something immediately: they may overlap, and disable no buttons. */
  const open = (action: () => Promise<unknown>, failure: string) => {
    action().catch(() => setError(failure));
  };
  const chats = useConversationListStore.getState();
  const changeNotifications = (action: (chatId: string) => Promise<void>) =>
    void run(async () => chat && action(chat.conversationId), 'Не удалось изменить уведомления');
  return {
    chat,
    isBusy,
    error,
    openChat: () => open(() => openOrDraftDirectChat(id), 'Не удалось открыть чат'),
    openApp: () =>
      open(
        () =>
          openMiniApp({
            botUserId: id,
            source: 'main',
            chatId: chat?.conversationId,
            botAvatarUri: resolveAvatarUri(person),
          }),
        'Не удалось открыть приложение бота',
      ),
    call: (media: CallMedia) =>
      void run(
        () => startDirectCall({ id, name: displayed.name, avatarUri: displayed.uri }, media),
        'Не удалось начать звонок',
      ),
    callByPhone: (phone: string) => open(() => openUrl(`tel:${phone}`), 'Не удалось открыть телефон'),
    addContact: () => void run(() => useContactsStore.getState().add(id), 'Не удалось выполнить действие'),
    changeMute: (muted: boolean, until: string | null) =>
      changeNotifications((chatId) => chats.setMuted(chatId, muted, until)),
    changeSchedule: (schedule: Parameters<typeof chats.setNotificationSchedule>[1]) =>
      changeNotifications((chatId) => chats.setNotificationSchedule(chatId, schedule)),
  };
}
