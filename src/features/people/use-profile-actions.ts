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

/** Also finds an archived chat, which is in no list that is always loaded. */
function useDirectChat(userId: string): LocalConversationRecord | null {
  const listed = useConversationListStore(({ conversations }) =>
    conversations.find(({ type, participantId }) => type === 'direct' && participantId === userId),
  );
  const [archived, setArchived] = useState<LocalConversationRecord | null>(null);
  // Changes whenever the archive does.
  const archivedCounts = useConversationListStore((state) => state.archivedCountBySpace);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed archive triggers another lookup
  useEffect(() => {
    let isCurrent = true;
    getArchivedDirectConversation(userId).then(
      (chat) => isCurrent && setArchived(chat),
      () => {}, // the profile works without the chat
    );
    return () => {
      isCurrent = false;
    };
  }, [userId, archivedCounts]);
  return listed ?? archived;
}

/** Actions on the person of a profile page, displayed as `displayed`. Only one slow action runs at a time. */
export function useProfileActions(person: PublicProfile, displayed: { name: string; uri: string | null }) {
  const { id } = person;
  const chat = useDirectChat(id);
  const { isBusy, error, setError, run } = useRequest();

  const withErrorMessage = (failure: string, action: () => Promise<unknown>) => () => {
    action().catch(() => setError(failure));
  };
  const chats = useConversationListStore.getState();
  const changeNotifications = (action: (chatId: string) => Promise<void>) =>
    void run(async () => chat && action(chat.conversationId), 'Не удалось изменить уведомления');
  return {
    chat,
    isBusy,
    error,
    openChat: withErrorMessage('Не удалось открыть чат', () => openOrDraftDirectChat(id)),
    openApp: withErrorMessage('Не удалось открыть приложение бота', () =>
      openMiniApp({
        botUserId: id,
        source: 'main',
        chatId: chat?.conversationId,
        botAvatarUri: resolveAvatarUri(person),
      }),
    ),
    call: (media: CallMedia) =>
      void run(
        () => startDirectCall({ id, name: displayed.name, avatarUri: displayed.uri }, media),
        'Не удалось начать звонок',
      ),
    callByPhone: (phone: string) =>
      withErrorMessage('Не удалось открыть телефон', () => openUrl(`tel:${phone}`))(),
    addContact: () => void run(() => useContactsStore.getState().add(id), 'Не удалось выполнить действие'),
    changeMute: (muted: boolean, until: string | null) =>
      changeNotifications((chatId) => chats.setMuted(chatId, muted, until)),
    changeSchedule: (schedule: Parameters<typeof chats.setNotificationSchedule>[1]) =>
      changeNotifications((chatId) => chats.setNotificationSchedule(chatId, schedule)),
  };
}
