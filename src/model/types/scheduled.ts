/** A message that the server stores and posts later. Times are ISO strings. */
export interface ScheduledMessageRecord {
  id: string;
  conversationId: string;
  senderId: string;
  /** Null if no device has encrypted it. */
  senderDeviceId: string | null;
  cryptoFormat: string;
  ciphertext: string;
  messageHeader: object | string | null;
  trigger: ScheduleTrigger;
  /** Null while the message waits for the other user to come online. */
  scheduledAt: string | null;
  replyToMessageId: string | null;
  /** Why it could not be posted. */
  failureReason: string | null;
  createdAt: string;
  repeatEvery: number | null;
  repeatUnit: ScheduleRepeat['unit'] | null;
  /** Total number of postings; null repeats until cancelled. */
  repeatCount: number | null;
  repeatUntil: string | null;
  sentCount: number;
  /** Opens comments on the posted message. */
  enableDiscussion: boolean;
}

/** At a chosen time, or when the other user of a direct chat comes online. */
export type ScheduleTrigger = 'AT_TIME' | 'WHEN_ONLINE';

export interface ScheduleRepeat {
  every: number;
  unit: 'DAY' | 'WEEK' | 'MONTH';
  /** Total number of postings. */
  count?: number;
  until?: Date;
}
