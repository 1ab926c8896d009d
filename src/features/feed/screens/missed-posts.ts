import type { FeedItem } from '@/model/types/feed';
import { compareSequences } from '@/store/message-store/timeline/chain';

type Entry = Pick<FeedItem, 'sequence'>;

/** What the reader of one feed has seen. */
export interface Reading {
  /** Sequence of the newest entry that has been at the top; null before the first one. */
  newest: string | null;
  /** `newest` as of when the reader left the top. */
  left: string | null;
  /** Number of entries newer than `left`. */
  missed: number;
}

/** Starts at the top, where nothing is missed. */
export const createFeedReadState = (newest: string | null = null): Reading => ({
  newest,
  left: newest,
  missed: 0,
});

const isNewer = ({ sequence }: Entry, than: string | null) =>
  than !== null && compareSequences(sequence, than) > 0;

export const isUnseenPost = ({ newest }: Reading, entry: Entry): boolean => isNewer(entry, newest);

/** Entries from several authors arrive in any order. */
export function updateFeedReadState(reading: Reading, items: readonly Entry[], isAtTop: boolean): Reading {
  const first = items[0];
  if (!first) return reading;
  const newest = reading.newest === null || isUnseenPost(reading, first) ? first.sequence : reading.newest;
  if (isAtTop || reading.left === null) return createFeedReadState(newest);
  return { ...reading, newest, missed: items.filter((item) => isNewer(item, reading.left)).length };
}
