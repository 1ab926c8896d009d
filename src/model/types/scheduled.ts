/** A message that the server keeps and posts later. Times are ISO texts. */
export interface ScheduledMessageRecord {
  id: string;
  conversationId: string;
  senderId: string;
  /** Null when no device has sealed it. */
  senderDeviceId: string | null;
  cryptoFormat: string;
  ciphertext: string;
  messageHeader: object | string | null;
  trigger: ScheduleTrigger;
  /** Null until the other person is online. */
  scheduledAt: string | null;
  replyToMessageId: string | null;
  /** Why it could not be posted. */
  failureReason: string | null;
  createdAt: string;
  repeatEvery: number | null;
  repeatUnit: ScheduleRepeat['unit'] | null;
  /** Postings in all; null repeats until it is cancelled. */
  repeatCount: number | null;
  repeatUntil: string | null;
  sentCount: number;
  /** The posted message opens with comments. */
  enableDiscussion: boolean;
}

/** At a chosen moment, or when the other person of a direct chat comes online. */
export type ScheduleTrigger = 'AT_TIME' | 'WHEN_ONLINE';

export interface ScheduleRepeat {
  every: number;
  unit: 'DAY' | 'WEEK' | 'MONTH';
  /** Postings in all. */
  count?: number;
  until?: Date;
}
