import { rankPersonMatch } from '@/model/people';
import { normalizeSearchQuery } from '@/model/search-query';
import { formatClockTime } from '@/model/times';
import type { LocalCallRecord } from '@/model/types/calls';
import type { Contact } from '@/model/types/people';

/** Consecutive similar calls, shown as one row. */
export interface CallLogEntry {
  /** The newest of the calls. */
  call: LocalCallRecord;
  repeatCount: number;
}

const getDay = ({ createdAt }: LocalCallRecord) => createdAt.slice(0, 'yyyy-mm-dd'.length);

const isSimilar = (a: LocalCallRecord, b: LocalCallRecord) =>
  a.peerUserId === b.peerUserId &&
  a.isOutgoing === b.isOutgoing &&
  a.outcome === b.outcome &&
  a.media === b.media &&
  getDay(a) === getDay(b);

export function groupConsecutive(calls: LocalCallRecord[]): CallLogEntry[] {
  const entries: CallLogEntry[] = [];
  for (const call of calls) {
    const last = entries.at(-1);
    if (last && isSimilar(last.call, call)) last.repeatCount += 1;
    else entries.push({ call, repeatCount: 1 });
  }
  return entries;
}

/** `alias` is the user's own name for the person. */
export const getPeerName = (call: LocalCallRecord, alias: string | null | undefined): string =>
  alias || call.peerDisplayName || call.peerUsername || 'Пользователь';

export function findCalls(
  calls: LocalCallRecord[],
  text: string,
  contactsById: Readonly<Record<string, Contact>>,
): LocalCallRecord[] {
  const query = normalizeSearchQuery(text);
  if (!query) return calls;
  return calls.filter(({ peerUserId, peerDisplayName, peerUsername }) => {
    const person = { id: peerUserId, displayName: peerDisplayName, username: peerUsername };
    return rankPersonMatch(query, person, contactsById[peerUserId]?.displayAlias) !== null;
  });
}

/** "14:03", on other days "5 дек., 14:03" */
export function formatLogTime(time: string, today = Date.now()): string {
  const clock = formatClockTime(time);
  const date = new Date(time);
  if (date.toDateString() === new Date(today).toDateString()) return clock;
  return `${date.toLocaleDateString('ru-RU', { day: 'numeric', month: 'short' })}, ${clock}`;
}
