import { onSessionEnding } from '@/store/auth-store';

/** The server's record of a call. */
export interface CallRecord {
  id: string;
  conversationId: string;
  media: 'AUDIO' | 'VIDEO';
}

export interface IncomingCallEvent {
  call: CallRecord;
  caller: { id: string; displayName: string | null; username: string | null; avatarUrl: string | null };
  /** ISO-8601 */
  expiresAt: string;
}

/** Ends whatever call is in progress on this device, at once and without telling anybody. */
export function forceEndCall() {
  // Calls cannot be placed or taken yet, so there is none to end.
}

onSessionEnding(forceEndCall);
