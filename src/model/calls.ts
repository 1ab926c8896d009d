import type { CallEndReason, CallHistoryEntry, CallMedia, CallOutcome, LocalCallRecord } from './types/calls';
import type { SystemNoticePayload } from './types/messages';

/**
 * Outcomes of incoming calls that are highlighted as missed in the log and in chats, and counted in the
 * badge.
 */
export const MISSED_OUTCOMES: readonly string[] = ['MISSED', 'DECLINED', 'CANCELLED'];

export function callOutcomeFromEndReason(reason: CallEndReason | null | undefined): CallOutcome | null {
  if (!reason) return null;
  return reason === 'HANGUP' ? 'COMPLETED' : reason;
}

/** Returns the outcome to display: a call in which both talked is completed, even if the connection broke. */
export const displayedCallOutcome = <Outcome>(
  outcome: Outcome,
  durationSeconds: number | null | undefined,
) => (outcome === 'FAILED' && durationSeconds ? 'COMPLETED' : outcome);

export const isMissedCallOutcome = (outcome: CallOutcome | null | undefined, isOutgoing: boolean): boolean =>
  !isOutgoing && !!outcome && MISSED_OUTCOMES.includes(outcome);

/** Formats as "45 сек", "1:05" or "60:00". */
export function formatCallDuration(seconds: number): string {
  const minutes = Math.floor(seconds / 60);
  const rest = seconds % 60;
  return minutes === 0 ? `${rest} сек` : `${minutes}:${String(rest).padStart(2, '0')}`;
}

const OUTGOING_ADJECTIVES: Record<string, string> = {
  MISSED: 'Отменённый',
  DECLINED: 'Отменённый',
  CANCELLED: 'Отменённый',
};
const INCOMING_ADJECTIVES: Record<string, string> = {
  MISSED: 'Пропущенный',
  DECLINED: 'Отклонённый',
  CANCELLED: 'Пропущенный',
  BUSY: 'Пропущенный',
  UNREACHABLE: 'Пропущенный',
};

export function formatCallNoticeText(
  outcome: CallOutcome | null | undefined,
  isOutgoing: boolean,
  media: CallMedia = 'AUDIO',
): string {
  if (isOutgoing && outcome === 'BUSY') return 'Абонент занят';
  if (isOutgoing && outcome === 'UNREACHABLE') return 'Абонент недоступен';
  const [capitalized, call] = media === 'VIDEO' ? ['Видеозвонок', 'видеозвонок'] : ['Звонок', 'звонок'];
  if (outcome === 'COMPLETED') return capitalized;
  const adjectives = isOutgoing ? OUTGOING_ADJECTIVES : INCOMING_ADJECTIVES;
  return outcome && Object.hasOwn(adjectives, outcome)
    ? `${adjectives[outcome]} ${call}`
    : 'Не удалось соединить';
}

/** Describes the notice of a call as this user sees it. */
export function describeCallNotice(
  { callOutcome = 'FAILED', callDurationSeconds, callMedia, callerUserId }: SystemNoticePayload,
  userId: string | null | undefined,
) {
  const outcome = displayedCallOutcome(callOutcome, callDurationSeconds);
  const media: CallMedia = callMedia === 'VIDEO' ? 'VIDEO' : 'AUDIO';
  const isOutgoing = Boolean(userId) && callerUserId === userId;
  return { outcome, media, isOutgoing, text: formatCallNoticeText(outcome, isOutgoing, media) };
}

export function toLocalCallRecord({ call, peer }: CallHistoryEntry, userId: string): LocalCallRecord {
  return {
    callId: call.id,
    conversationId: call.conversationId,
    peerUserId: peer.id,
    peerDisplayName: peer.displayName,
    peerUsername: peer.username,
    peerAvatarUrl: peer.avatarUrl,
    isOutgoing: call.callerId === userId,
    media: call.media,
    outcome: callOutcomeFromEndReason(call.endReason),
    durationSeconds: call.durationSeconds,
    createdAt: call.createdAt,
  };
}
