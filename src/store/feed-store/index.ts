import type { StoreApi, UseBoundStore } from 'zustand';
import { showCachedFeed, startCacheUpdates } from './cache';
import { subscribeToFeedEvents } from './live';
import { load, loadMore } from './loading';
import { setPollVote, toggleReaction } from './own-reactions';
import { discardPost, retryPost, showPendingPosts, subscribeToOutbox } from './posts';
import {
  clearPreferencesOnSignOut,
  loadMuted,
  muteSource,
  showStoredPreferences,
  syncPreferences,
  toggleKind,
  unmuteSource,
} from './preferences';
import { loadPeople } from './sources';
import { feedState } from './state';
import type { FeedActions, FeedComposerState, FeedState } from './types';
import { subscribeToVisibility } from './visibility-changes';

export { ownReactionTo } from './own-reactions';
export type * from './types';
export { useMutedSources } from './visibility';

const openComposer = (content: Pick<FeedComposerState, 'mode' | 'target'>) =>
  feedState.setState(({ composer }) => ({ composer: { open: true, ...content, nonce: composer.nonce + 1 } }));

const storeActions: FeedActions = {
  async loadFromDevice() {
    await Promise.all([showStoredPreferences(), showCachedFeed(), showPendingPosts()]);
  },
  setActiveSpace: (activeSpaceId) => feedState.setState({ activeSpaceId }),
  addSource: (source) =>
    feedState.setState(({ conversations }) => ({ conversations: { ...conversations, [source.id]: source } })),
  loadPeople,
  load,
  loadMore,

  openPostComposer: () => openComposer({ mode: 'post', target: null }),
  openReplyComposer: (target) => openComposer({ mode: 'reply', target }),
  hideComposer: () => feedState.setState(({ composer }) => ({ composer: { ...composer, open: false } })),
  setReplyOpen: (replyOpen) => feedState.setState({ replyOpen }),
  markReplied: (messageId) =>
    feedState.setState(({ repliedIds }) => ({ repliedIds: { ...repliedIds, [messageId]: true } })),

  retryPost,
  discardPost,
  toggleReaction,
  setPollVote,
  toggleKind,
  muteSource,
  unmuteSource,
  syncPreferences,
  loadMuted,
};

/** The feed and its actions. The steps behind them are plain functions in the modules of this folder. */
export const useFeedStore = feedState as UseBoundStore<StoreApi<FeedState>>;
useFeedStore.setState(storeActions);

subscribeToFeedEvents();
subscribeToVisibility();
subscribeToOutbox();
startCacheUpdates();
clearPreferencesOnSignOut();
