import type { ConversationDetail, NotificationSchedule } from '@/model/types/chats';
import { useConversationListStore } from '@/store/conversation-list-store';
import { toast } from '@/store/toast';
import type { ChatView } from '../chat-view';

/** `until` is null for a permanent mute. */
export async function applyMute(view: ChatView, muted: boolean, until: string | null): Promise<void> {
  const { setMuted } = useConversationListStore.getState();
  const request = setMuted(view.chatId, muted, until);
  const successText = muted ? 'Уведомления выключены' : 'Уведомления включены';
  await updateOptimistically(view, { muted, mutedUntil: muted ? until : null }, request, successText);
}

export async function applyNotificationSchedule(
  view: ChatView,
  { dndDays, dndFromMinutes, dndToMinutes, dndTimezone }: NotificationSchedule,
): Promise<void> {
  const schedule = { dndDays, dndFromMinutes, dndToMinutes, dndTimezone };
  const request = useConversationListStore.getState().setNotificationSchedule(view.chatId, schedule);
  await updateOptimistically(
    view,
    schedule,
    request,
    dndDays ? 'Расписание сохранено' : 'Расписание выключено',
  );
}

/** Displays new settings immediately, and reverts them if the request fails. */
async function updateOptimistically(
  view: ChatView,
  settings: Partial<ConversationDetail>,
  request: Promise<void>,
  successText: string,
) {
  const previousDetail = view.store.getState().detail;
  const optimisticDetail = previousDetail && { ...previousDetail, ...settings };
  view.store.setState({ detail: optimisticDetail, errorLine: null });
  try {
    await request;
    toast(successText);
  } catch {
    const names = Object.keys(settings) as (keyof ConversationDetail)[];
    const previousSettings = Object.fromEntries(names.map((name) => [name, previousDetail?.[name]]));
    view.store.setState(({ detail }) => {
      const isStillDisplayed = names.every((name) => detail?.[name] === optimisticDetail?.[name]);
      return {
        detail: detail && isStillDisplayed ? { ...detail, ...previousSettings } : detail,
        errorLine: 'Не удалось изменить уведомления — проверьте соединение',
      };
    });
  }
}
