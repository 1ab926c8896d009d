import type { FeedItem } from '@/model/types/feed';
import { compareSequences } from '@/store/message-store/timeline/chain';

type Entry = Pick<FeedItem, 'sequence'>;

/** What the reader of one feed has seen. */
export interface FeedReadState {
  /** Sequence of the newest entry that has been at the top; null before the first one. */
  newest: string | null;
  /** `newest` as of when the reader left the top. */
  newestOnLeave: string | null;
  /** Number of entries newer than `newestOnLeave`. */
  unseenCount: number;
}

/** Starts at the top, where nothing is missed. */
export const createFeedReadState = (newest: string | null = null): FeedReadState => ({
  newest,
  newestOnLeave: newest,
  unseenCount: 0,
});

const isNewer = ({ sequence }: Entry, other: string | null) =>
  other !== null && compareSequences(sequence, other) > 0;

export const isUnseenPost = ({ newest }: FeedReadState, entry: Entry): boolean => isNewer(entry, newest);

/** Entries from several authors arrive in any order. */
export function updateFeedReadState(
  reading: FeedReadState,
  items: readonly Entry[],
  isAtTop: boolean,
): FeedReadState {
  const first = items[0];
  if (!first) return reading;
  const newest = reading.newest === null || isUnseenPost(reading, first) ? first.sequence : reading.newest;
  if (isAtTop || reading.newestOnLeave === null) return createFeedReadState(newest);
  return {
    ...reading,
    newest,
    unseenCount: items.filter((item) => isNewer(item, reading.newestOnLeave)).length,
  };
}
