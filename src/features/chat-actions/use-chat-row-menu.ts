import { useEffect, useState } from 'react';
import type { NotificationSchedule } from '@/model/types/chats';
import type { LocalConversationRecord } from '@/storage/types';
import { useBlockedUsersStore } from '@/store/blocked-users-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useConfirm } from '@/ui/use-confirm';
import { alertOnFailure } from './chat-actions';

type Chat = LocalConversationRecord;

export type ChatRowMenu = ReturnType<typeof useChatRowMenu>;

/** Tracks the chat whose row menu is open, and the dialog opened from it. */
export function useChatRowMenu() {
  const [target, setTarget] = useState<{ chat: Chat; pageY: number } | null>(null);
  /** The target whose action is running. */
  const [busyTarget, setBusyTarget] = useState<typeof target>(null);
  const dialog = useConfirm();
  const [notificationsChat, setNotificationsChat] = useState<Chat | null>(null);
  useEffect(() => useBlockedUsersStore.getState().ensureLoaded(), []);

  return {
    target,
    dialog: dialog.element,
    notificationsChat,
    open: (chat: Chat, pageY: number) => setTarget({ chat, pageY }),
    close: () => setTarget(null),

    /** Keeps the menu open and ignores further taps until the action has finished. */
    runThenClose: async (action: (chat: Chat) => Promise<unknown>) => {
      if (!target || busyTarget === target) return;
      setBusyTarget(target);
      await alertOnFailure(action(target.chat));
      // Another menu may have been opened meanwhile.
      setTarget((current) => (current === target ? null : current));
    },
    closeThenRun: (action: (chat: Chat) => void) => {
      setTarget(null);
      if (target) action(target.chat);
    },

    ask: dialog.ask,

    openNotifications: setNotificationsChat,
    closeNotifications: () => setNotificationsChat(null),
    changeMute: (muted: boolean, until: string | null) => {
      if (!notificationsChat) return;
      void alertOnFailure(
        useConversationListStore.getState().setMuted(notificationsChat.conversationId, muted, until),
      );
    },
    changeSchedule: (schedule: NotificationSchedule) => {
      if (!notificationsChat) return;
      const { setNotificationSchedule } = useConversationListStore.getState();
      void alertOnFailure(setNotificationSchedule(notificationsChat.conversationId, schedule));
    },
  };
}
