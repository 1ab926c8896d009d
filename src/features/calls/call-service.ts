import { standsInFor } from '@/core/not-built';
import { onSessionEnding } from '@/store/auth-store';

/** Ends whatever call is in progress on this device, at once and without telling anybody. */
export function forceEndCall() {
  standsInFor('calls'); // there is none to end
}

onSessionEnding(forceEndCall);
