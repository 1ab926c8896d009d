import { createAccountStore } from '@/core/account-store';
import { standsInFor } from '@/core/not-built';

interface CallState {
  phase: 'idle' | 'connecting' | 'outgoing' | 'incoming' | 'active' | 'reconnecting' | 'ended';
}

standsInFor('calls');
export const useCallStore = createAccountStore<CallState>(() => ({ phase: 'idle' }));
