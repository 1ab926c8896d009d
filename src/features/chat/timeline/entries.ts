import { formatDateSeparator, isSameCalendarDay } from '@/model/times';
import type { MessageRow } from '@/model/types/timeline';
import { stableKey } from '../rows/stable-key';
import { isSameTopicDividers, NO_TOPIC_DIVIDERS, type TopicDividers } from '../threads/topic-dividers';
import type { RowAnimations } from './row-animations';

/**
 * A message with everything displayed above it, such as a date. Dates are not separate entries: the list
 * keeps its position relative to an entry, but a date moves up when older messages of its day load.
 */
export interface TimelineEntry {
  key: string;
  row: MessageRow;
  /** Displayed above the first message of a day. */
  date: string | null;
  isFirstUnread: boolean;
  /** Displayed below the post it comments on, or below the introduction of the bot. */
  isFirstInChat: boolean;
  motion: 'collapse' | 'expand' | null;
  topic: TopicDividers;
}

const entryCache = new WeakMap<MessageRow, TimelineEntry>();

/** Returns the same object for the same row, so that a change to a neighbour does not re-render it. */
function getEntry(row: MessageRow, details: Omit<TimelineEntry, 'key' | 'row'>): TimelineEntry {
  const key = stableKey(row);
  const cached = entryCache.get(row);
  if (
    cached?.key === key &&
    cached.date === details.date &&
    cached.isFirstUnread === details.isFirstUnread &&
    cached.isFirstInChat === details.isFirstInChat &&
    cached.motion === details.motion &&
    isSameTopicDividers(cached.topic, details.topic)
  ) {
    return cached;
  }
  const entry = { key, row, ...details };
  entryCache.set(row, entry);
  return entry;
}

function getMotion(key: string, { collapsing, expanding }: RowAnimations): TimelineEntry['motion'] {
  if (collapsing.has(key)) return 'collapse';
  return expanding.has(key) ? 'expand' : null;
}

/** Builds the entries of the timeline, oldest first. `rows` are newest first, as in the store. */
export function buildTimelineEntries(
  rows: MessageRow[],
  unreadAnchorKey: string | null,
  hasFullHistory: boolean,
  animations: RowAnimations,
  topicDividers?: ReadonlyMap<MessageRow, TopicDividers>,
): TimelineEntry[] {
  const entries: TimelineEntry[] = [];
  for (let index = rows.length - 1; index >= 0; index--) {
    const row = rows[index]!;
    const older = rows[index + 1];
    const startsDay = !older || !isSameCalendarDay(older.createdAt, row.createdAt);
    const date = startsDay ? formatDateSeparator(row.createdAt) : null;
    entries.push(
      getEntry(row, {
        date,
        isFirstUnread: row.key === unreadAnchorKey,
        isFirstInChat: hasFullHistory && !older,
        motion: getMotion(stableKey(row), animations),
        topic: topicDividers?.get(row) ?? NO_TOPIC_DIVIDERS,
      }),
    );
  }
  return entries;
}
