import type { FeedItem } from '@/model/types/feed';
import { compareSequences } from '@/store/message-store/timeline/chain';

type Entry = Pick<FeedItem, 'sequence'>;

/** What the user has seen of one feed. */
export interface FeedReadState {
  /** Sequence of the newest entry that the list has contained; null before the first one. */
  newest: string | null;
  /** `newest` as of when the user scrolled away from the top. */
  newestOnLeave: string | null;
  /** Number of entries newer than `newestOnLeave`. */
  unseenCount: number;
}

/** Starts at the top, where every entry counts as seen. */
export const createFeedReadState = (newest: string | null = null): FeedReadState => ({
  newest,
  newestOnLeave: newest,
  unseenCount: 0,
});

const isNewer = ({ sequence }: Entry, other: string | null) =>
  other !== null && compareSequences(sequence, other) > 0;

export const isUnseenPost = ({ newest }: FeedReadState, entry: Entry): boolean => isNewer(entry, newest);

/** Checks every entry, because those of several authors arrive in any order. */
export function updateFeedReadState(
  state: FeedReadState,
  items: readonly Entry[],
  isAtTop: boolean,
): FeedReadState {
  const first = items[0];
  if (!first) return state;
  const newest = state.newest === null || isUnseenPost(state, first) ? first.sequence : state.newest;
  if (isAtTop || state.newestOnLeave === null) return createFeedReadState(newest);
  return {
    ...state,
    newest,
    unseenCount: items.filter((item) => isNewer(item, state.newestOnLeave)).length,
  };
}
