import { create } from 'zustand';
import { createDevLogger } from '@/core/dev-logger';
import { forThisAccount } from '@/core/this-account';
import { onAppStateChange } from '@/platform/app-state';
import { apiClient } from '@/session/api-client';
import { type BadgeReason, syncBadgeCount } from '@/session/notifications';
import { useAuthStore } from './auth-store';

const log = createDevLogger('unread-store');

export interface UnreadSummary {
  unreadMessagesTotal: number;
  unreadConversationsTotal: number;
  unreadSystemTotal: number;
  /** What the app's badge shows. */
  badgeCount: number;
}

interface UnreadState {
  summary: UnreadSummary;
  refresh(reason?: BadgeReason): Promise<void>;
  reset(): void;
}

const NOTHING_UNREAD: UnreadSummary = {
  unreadMessagesTotal: 0,
  unreadConversationsTotal: 0,
  unreadSystemTotal: 0,
  badgeCount: 0,
};

let lastRequest = 0;
let lastShown = 0;

const isSignedIn = () => useAuthStore.getState().status === 'authenticated';

/** What is unread in the whole account, as the server counts it. */
export const useUnreadStore = create<UnreadState>()((set) => ({
  summary: NOTHING_UNREAD,

  refresh: async (reason = 'inbox_loaded') => {
    if (!isSignedIn()) return;
    const request = ++lastRequest;
    try {
      const summary = await forThisAccount(apiClient.get<UnreadSummary>('/me/unread-counts', { auth: true }));
      if (request < lastShown) return; // a later request was answered first
      lastShown = request;
      set({ summary });
      await syncBadgeCount(summary.badgeCount, reason);
    } catch (error) {
      log('refresh failed (badge left stale)', { error: String(error) });
    }
  },

  reset: () => {
    set({ summary: NOTHING_UNREAD });
    void syncBadgeCount(0, 'mark_all_read');
  },
}));

onAppStateChange((state) => {
  if (state === 'active') void useUnreadStore.getState().refresh('app_foreground');
});
useAuthStore.subscribe(({ status }, previous) => {
  if (status === previous.status) return;
  if (status === 'authenticated') void useUnreadStore.getState().refresh();
  else if (previous.status === 'authenticated') useUnreadStore.getState().reset();
});
