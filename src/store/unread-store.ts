import { createAccountStore } from '@/core/account-store';
import { isDecoyMode, onDecoyModeChange, rejectIfAccountChanged } from '@/core/current-account';
import { sendReadMarks } from '@/messaging/read-marks';
import { createRetry } from '@/messaging/retry';
import { isInteger, or, parseOne, type RecordParser, recordParser } from '@/model/parsers/parser';
import { onAppStateChange } from '@/platform/app-state';
import { AUTH, apiClient, isRetriableRequestFailure } from '@/session/api-client';
import { type BadgeReason, syncBadgeCount } from '@/session/notifications';
import { createDevLogger } from '@/tools/dev-logger';
import { createStaleResponseGuard } from '@/tools/stale-response-guard';
import { useAuthStore } from './auth-store';

const log = createDevLogger('unread-store');

export interface UnreadSummary {
  unreadMessagesTotal: number;
  unreadConversationsTotal: number;
  unreadSystemTotal: number;
  badgeCount: number;
}

const parseCount = or(0, isInteger);
const parseSummary: RecordParser<UnreadSummary> = recordParser(
  {},
  {
    unreadMessagesTotal: parseCount,
    unreadConversationsTotal: parseCount,
    unreadSystemTotal: parseCount,
    badgeCount: parseCount,
  },
);

async function fetchSummary(): Promise<UnreadSummary> {
  await rejectIfAccountChanged(sendReadMarks()); // the server would count read messages as unread otherwise
  return parseOne(await rejectIfAccountChanged(apiClient.get('/me/unread-counts', AUTH)), parseSummary);
}

interface UnreadState {
  summary: UnreadSummary;
  refresh(reason?: BadgeReason): Promise<void>;
}

const NOTHING_UNREAD: UnreadSummary = {
  unreadMessagesTotal: 0,
  unreadConversationsTotal: 0,
  unreadSystemTotal: 0,
  badgeCount: 0,
};

/** Retries a failed refresh: it may take long until another event triggers one. */
const scheduleRefresh = createRetry(() => useUnreadStore.getState().refresh());

/** Unread totals of the whole account, as counted by the server. */
export const useUnreadStore = createAccountStore<UnreadState>((set) => {
  const responseGuard = createStaleResponseGuard();
  let failureCount = 0;

  return {
    summary: NOTHING_UNREAD,

    refresh: async (reason = 'inbox_loaded') => {
      if (useAuthStore.getState().status !== 'authenticated' || isDecoyMode()) return;
      try {
        await responseGuard.request(fetchSummary, async (summary) => {
          failureCount = 0;
          set({ summary });
          await syncBadgeCount(summary.badgeCount, reason);
        });
      } catch (error) {
        log('refresh failed (badge left stale)', { error: String(error) });
        if (isRetriableRequestFailure(error)) scheduleRefresh(failureCount++);
      }
    },
  };
});

onAppStateChange((state) => {
  if (state === 'active') void useUnreadStore.getState().refresh('app_foreground');
});
onDecoyModeChange(() => void useUnreadStore.getState().refresh()); // the badge of the real chats comes back
// Also without screens: a push notification that starts the app updates the launcher's badge.
useAuthStore.subscribe(({ status }, previous) => {
  if (status === previous.status) return;
  if (status === 'authenticated') void useUnreadStore.getState().refresh();
  else if (previous.status === 'authenticated') void syncBadgeCount(0, 'mark_all_read');
});
