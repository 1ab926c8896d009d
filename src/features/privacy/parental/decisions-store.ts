import { createAccountStore } from '@/core/account-store';

export type Decision = 'pending' | 'busy' | 'approved' | 'declined';

/** The decisions made in notices, by request id: a notice is mounted again whenever it scrolls into view. */
export const useDecisionsStore = createAccountStore<Record<string, Decision>>(() => ({}));
