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
  {
    restoreAfterDecoyMode: ['activeSpaceId', 'repliedIds'],
    load: ({ getState }) => getState().loadFromDevice(),
  },
);

export const getList = (key: string): FeedListState => feedState.getState().lists[key] ?? EMPTY_LIST;

export const setList = (key: string, list: FeedListState) =>
  feedState.setState(({ lists }) => ({ lists: { ...lists, [key]: list } }));

export const patchList = (key: string, fields: Partial<FeedListState>) =>
  setList(key, { ...getList(key), ...fields });

export interface PrefetchedPage extends LoadedPage {
  before: string;
}

/** Changes by other users are displayed at this interval, however many there are. */
const UPDATE_INTERVAL_MS = 100;

const getChangeState = perAccountAndMode(
  () => ({
    pending: [] as FeedChange[],
    timer: undefined as ReturnType<typeof setTimeout> | undefined,
    /** For each request in flight: the changes since it was sent. */
    missed: new Set<FeedChange[]>(),
    /** By list: the prefetched older page, which the user has not scrolled to yet. */
    prefetchedPages: {} as Readonly<Record<string, PrefetchedPage>>,
  }),
  ({ timer }) => clearTimeout(timer),
);

/** Applies changes immediately, after any that are still waiting. */
export function updateFeedLists(...newChanges: FeedChange[]) {
  const changeState = getChangeState();
  const changes = [...changeState.pending.splice(0), ...newChanges];
  for (const missed of changeState.missed) missed.push(...changes);
  changeState.prefetchedPages = applyFeedChanges(changeState.prefetchedPages, changes);
  feedState.setState((state) => {
    const lists = applyFeedChanges(state.lists, changes);
    return lists === state.lists ? state : { lists };
  });
}

/** Applies the first change immediately, and those right after it together. */
export function updateFeedListsThrottled(change: FeedChange) {
  const changeState = getChangeState();
  changeState.pending.push(change);
  if (changeState.timer) return;
  const flush = () => {
    changeState.timer = undefined;
    if (changeState.pending.length === 0) return;
    updateFeedLists();
    changeState.timer = setTimeout(flush, UPDATE_INTERVAL_MS);
  };
  flush();
}

/**
 * Sends a request whose response may be older than changes made in the meantime. `onResponse` receives the
 * response and the changes to apply to it, including `pendingChanges`, which the server may not have yet. It
 * does not run after a change of the account or of decoy mode.
 */
export async function requestWithMissedChanges<Result>(
  request: () => Promise<Result>,
  onResponse: (response: Result, missed: readonly FeedChange[]) => void,
  pendingChanges: readonly FeedChange[] = [],
): Promise<void> {
  const changeState = getChangeState();
  const missed = [...pendingChanges];
  changeState.missed.add(missed);
  try {
    const response = await request();
    if (changeState === getChangeState()) onResponse(response, missed);
  } finally {
    changeState.missed.delete(missed);
  }
}

/** Returns whether a response in flight may be older than what happens now. */
export const hasRequestInFlight = (): boolean => getChangeState().missed.size > 0;

export const getPrefetchedPage = (key: string): PrefetchedPage | undefined =>
  getChangeState().prefetchedPages[key];

export function setPrefetchedPage(key: string, page: PrefetchedPage | null) {
  const changeState = getChangeState();
  const { [key]: _previous, ...others } = changeState.prefetchedPages;
  changeState.prefetchedPages = page ? { ...others, [key]: page } : others;
}
