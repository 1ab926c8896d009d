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
