import type { ConversationDetail, NotificationSchedule } from '@/model/types/chats';
import { useConversationListStore } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import type { ChatView } from '../chat-view';

/** `until` is null for a permanent mute. */
export async function applyMute(view: ChatView, muted: boolean, until: string | null): Promise<void> {
  const { setMuted } = useConversationListStore.getState();
  const saved = setMuted(view.chatId, muted, until);
  const told = muted ? 'Уведомления выключены' : 'Уведомления включены';
  await showWhileSaved(view, { muted, mutedUntil: muted ? until : null }, saved, told);
}

export async function applyNotificationSchedule(
  view: ChatView,
  { dndDays, dndFromMinutes, dndToMinutes, dndTimezone }: NotificationSchedule,
): Promise<void> {
  const schedule = { dndDays, dndFromMinutes, dndToMinutes, dndTimezone };
  const saved = useConversationListStore.getState().setNotificationSchedule(view.chatId, schedule);
  await showWhileSaved(view, schedule, saved, dndDays ? 'Расписание сохранено' : 'Расписание выключено');
}

/** Displays new settings immediately, and reverts them if the server refuses. */
async function showWhileSaved(
  view: ChatView,
  settings: Partial<ConversationDetail>,
  saved: Promise<void>,
  told: string,
) {
  const before = view.store.getState().detail;
  const shown = before && { ...before, ...settings };
  view.store.setState({ detail: shown, errorLine: null });
  try {
    await saved;
    toast(told);
  } catch {
    const names = Object.keys(settings) as (keyof ConversationDetail)[];
    const old = Object.fromEntries(names.map((name) => [name, before?.[name]]));
    view.store.setState(({ detail }) => {
      const isNewest = names.every((name) => detail?.[name] === shown?.[name]);
      return {
        detail: detail && isNewest ? { ...detail, ...old } : detail,
        errorLine: 'Не удалось изменить уведомления — проверьте соединение',
      };
    });
  }
}
