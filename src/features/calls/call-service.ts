import { onSessionEnding } from '@/store/auth-store';

/** Ends whatever call is in progress on this device, at once and without telling anybody. */
export function forceEndCall() {
  // Calls cannot be placed or taken yet, so there is none to end.
}

onSessionEnding(forceEndCall);
