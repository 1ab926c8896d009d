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

/** A change that is displayed, but that the server has not confirmed yet. */
interface PendingChange {
  view: ChatView;
  /** Restored if the server rejects the change: all fields of the mute, or all of the schedule. */
  previousSettings: Partial<ConversationDetail>;
}

/** Oldest first. */
let pendingChanges: PendingChange[] = [];

/** Displays new settings immediately, and reverts them if the request fails. */
async function updateOptimistically(
  view: ChatView,
  settings: Partial<ConversationDetail>,
  request: Promise<void>,
  successText: string,
) {
  const names = Object.keys(settings) as (keyof ConversationDetail)[];
  const { detail: previousDetail } = view.store.getState();
  const previousSettings = Object.fromEntries(names.map((name) => [name, previousDetail?.[name]]));
  const change: PendingChange = { view, previousSettings };
  pendingChanges.push(change);
  view.store.setState({ detail: previousDetail && { ...previousDetail, ...settings }, errorLine: null });
  try {
    await request;
    toast(successText);
  } catch {
    const newerChange = pendingChanges
      .slice(pendingChanges.indexOf(change) + 1)
      .find((other) => other.view === view && names[0]! in other.previousSettings);
    // If the newer change is rejected too, it must not restore this one.
    if (newerChange) newerChange.previousSettings = change.previousSettings;
    view.store.setState(({ detail }) => {
      const isStillDisplayed = !newerChange && names.every((name) => detail?.[name] === settings[name]);
      return {
        detail: detail && isStillDisplayed ? { ...detail, ...change.previousSettings } : detail,
        errorLine: 'Не удалось изменить уведомления — проверьте соединение',
      };
    });
  } finally {
    pendingChanges = pendingChanges.filter((other) => other !== change);
  }
}
