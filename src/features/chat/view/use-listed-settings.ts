import { useEffect } from 'react';
import type { ConversationDetail } from '@/model/types/chats';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useChatView } from '../contract';

const SETTINGS = [
  'muted',
  'mutedUntil',
  'dndDays',
  'dndFromMinutes',
  'dndToMinutes',
  'dndTimezone',
  'autoDeleteSeconds',
] as const satisfies (keyof ConversationDetail)[];

/** The open chat may be silenced in the list beside it or on another device, and others set its timer. */
export function useListedSettings() {
  const { chatId, store } = useChatView();
  useEffect(
    () =>
      useConversationListStore.subscribe(({ conversations }, { conversations: earlier }) => {
        if (conversations === earlier) return;
        const isThis = ({ conversationId }: { conversationId: string }) => conversationId === chatId;
        const chat = conversations.find(isThis);
        const before = earlier.find(isThis);
        if (!chat || !before || chat === before) return;
        const changed = SETTINGS.filter((name) => chat[name] !== before[name]);
        if (changed.length === 0) return;
        const settings = Object.fromEntries(changed.map((name) => [name, chat[name]]));
        store.setState(({ detail }) => ({ detail: detail && { ...detail, ...settings } }));
      }),
    [chatId, store],
  );
}
