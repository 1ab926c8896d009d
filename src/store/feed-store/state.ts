import { createAccountStore, perAccountAndMode } from '@/core/account-store';
import { applyFeedChanges, EMPTY_LIST, type FeedChange, type LoadedPage } from './lists';
import type { FeedListState, FeedState } from './types';

/** The state of the feed. The modules in this folder change it. */
export const feedState = createAccountStore<FeedState>(
  (_set, get) => ({
    ...get(), // keeps the actions that `index.ts` adds
    lists: {},
    conversations: {},
    titles: {},
    users: {},
    activeSpaceId: null,
    hiddenKinds: [],
    mutedIds: [],
    pendingPosts: [],
    replyOpen: false,
    composer: { open: false, mode: 'post', target: null, nonce: 0 },
    repliedIds: {},
  }),
  { keep: ['activeSpaceId', 'repliedIds'], load: ({ getState }) => getState().openFromDevice() },
);

export const listOf = (key: string): FeedListState => feedState.getState().lists[key] ?? EMPTY_LIST;

export const putList = (key: string, list: FeedListState) =>
  feedState.setState(({ lists }) => ({ lists: { ...lists, [key]: list } }));

export const patchList = (key: string, fields: Partial<FeedListState>) =>
  putList(key, { ...listOf(key), ...fields });

export interface PrefetchedPage extends LoadedPage {
  before: string;
}

/** Changes by other users are displayed at this interval, however many there are. */
const STEP_MS = 100;

const worldChanges = perAccountAndMode(
  () => ({
    waiting: [] as FeedChange[],
    timer: undefined as ReturnType<typeof setTimeout> | undefined,
    /** For each request in flight: the changes since it was sent. */
    missed: new Set<FeedChange[]>(),
    /** By list: the prefetched older page, which the user has not scrolled to yet. */
    ahead: {} as Readonly<Record<string, PrefetchedPage>>,
  }),
  ({ timer }) => clearTimeout(timer),
);

/** Applies changes immediately, after any that are still waiting. */
export function updateFeedLists(...news: FeedChange[]) {
  const work = worldChanges();
  const changes = [...work.waiting.splice(0), ...news];
  for (const missed of work.missed) missed.push(...changes);
  work.ahead = applyFeedChanges(work.ahead, changes);
  feedState.setState((state) => {
    const lists = applyFeedChanges(state.lists, changes);
    return lists === state.lists ? state : { lists };
  });
}

/** Applies the first change immediately, and those right after it together. */
export function updateFeedListsThrottled(change: FeedChange) {
  const work = worldChanges();
  work.waiting.push(change);
  if (work.timer) return;
  const step = () => {
    work.timer = undefined;
    if (work.waiting.length === 0) return;
    updateFeedLists();
    work.timer = setTimeout(step, STEP_MS);
  };
  step();
}

/**
 * Sends a request whose response may be older than changes made in the meantime. `take` receives the response
 * and the changes to apply to it; it runs only while the same world is displayed.
 */
export async function requestWithMissedChanges<Answer>(
  request: () => Promise<Answer>,
  take: (answer: Answer, missed: readonly FeedChange[]) => void,
  known: readonly FeedChange[] = [],
): Promise<void> {
  const work = worldChanges();
  const missed = [...known];
  work.missed.add(missed);
  try {
    const answer = await request();
    if (work === worldChanges()) take(answer, missed);
  } finally {
    work.missed.delete(missed);
  }
}

/** Whether a response in flight may be older than what happens now. */
export const hasRequestInFlight = (): boolean => worldChanges().missed.size > 0;

export const prefetchedPage = (key: string): PrefetchedPage | undefined => worldChanges().ahead[key];

export function setPrefetchedPage(key: string, page: PrefetchedPage | null) {
  const work = worldChanges();
  const { [key]: _former, ...others } = work.ahead;
  work.ahead = page ? { ...others, [key]: page } : others;
}
