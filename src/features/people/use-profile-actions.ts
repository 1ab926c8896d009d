import { useState } from 'react';
import { startDirectCall } from '@/features/calls/direct-call';
import { openMiniApp } from '@/features/mini-app-launch/open-mini-app';
import { openOrDraftDirectChat } from '@/features/navigation/open-chat';
import { resolveAvatarUri } from '@/model/people';
import type { CallMedia } from '@/model/types/calls';
import type { PublicProfile } from '@/model/types/people';
import { openUrl } from '@/platform/links';
import { useContactsStore } from '@/store/contacts-store';
import { useConversationListStore } from '@/store/conversation-list-store';

/** What one does with somebody from the profile page, `shown` as there. One of the slow things at a time. */
export function useProfileActions(person: PublicProfile, shown: { name: string; uri: string | null }) {
  const { id } = person;
  const chat = useConversationListStore(({ conversations }) =>
    conversations.find(({ type, participantId }) => type === 'direct' && participantId === id),
  );
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);

  const guarded = (failure: string, act: () => Promise<unknown>) => async () => {
    if (isBusy) return;
    setBusy(true);
    setError(null);
    await act().catch(() => setError(failure));
    setBusy(false);
  };
  const orTell = (failure: string, act: () => Promise<unknown>) => () => {
    act().catch(() => setError(failure));
  };
  const chats = useConversationListStore.getState();
  const change = (act: (chatId: string) => Promise<void>) =>
    void guarded('Не удалось изменить уведомления', async () => chat && act(chat.conversationId))();
  return {
    ...{ chat, isBusy, error },
    openChat: orTell('Не удалось открыть чат', () => openOrDraftDirectChat(id)),
    openApp: orTell('Не удалось открыть приложение бота', () =>
      openMiniApp({
        botUserId: id,
        source: 'main',
        chatId: chat?.conversationId,
        botAvatarUri: resolveAvatarUri(person),
      }),
    ),
    call: (media: CallMedia) =>
      void guarded('Не удалось начать звонок', () =>
        startDirectCall({ id, name: shown.name, avatarUri: shown.uri }, media),
      )(),
    callByPhone: (phone: string) => orTell('Не удалось открыть телефон', () => openUrl(`tel:${phone}`))(),
    toggleContact: guarded('Не удалось выполнить действие', () => {
      const { isContact, add, remove } = useContactsStore.getState();
      return isContact(id) ? remove(id) : add(id);
    }),
    changeMute: (muted: boolean, until: string | null) =>
      change((chatId) => chats.setMuted(chatId, muted, until)),
    changeSchedule: (schedule: Parameters<typeof chats.setNotificationSchedule>[1]) =>
      change((chatId) => chats.setNotificationSchedule(chatId, schedule)),
  };
}
