import type { StoreApi, UseBoundStore } from 'zustand';
import { keepCacheFresh, showCachedFeed } from './cache';
import { followVisibility } from './disappearing';
import { followEvents } from './live';
import { load, loadMore } from './loading';
import { setPollVote, toggleReaction } from './own-reactions';
import { discardPost, followOutbox, retryPost, showWaitingPosts } from './posts';
import {
  forgetPreferencesAtSignOut,
  loadMuted,
  muteSource,
  showStoredPreferences,
  syncPreferences,
  toggleKind,
  unmuteSource,
} from './preferences';
import { learnPeople } from './sources';
import { feedState } from './state';
import type { FeedComposerState, FeedState, FeedVerbs } from './types';

export { ownReactionTo } from './own-reactions';
export type * from './types';
export { useMutedSources } from './visibility';

const openComposer = (content: Pick<FeedComposerState, 'mode' | 'target'>) =>
  feedState.setState(({ composer }) => ({ composer: { open: true, ...content, nonce: composer.nonce + 1 } }));

const verbs: FeedVerbs = {
  async openFromDevice() {
    await Promise.all([showStoredPreferences(), showCachedFeed(), showWaitingPosts()]);
  },
  setActiveSpace: (activeSpaceId) => feedState.setState({ activeSpaceId }),
  addSource: (source) =>
    feedState.setState(({ conversations }) => ({ conversations: { ...conversations, [source.id]: source } })),
  learnPeople,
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
useFeedStore.setState(verbs);

followEvents();
followVisibility();
followOutbox();
keepCacheFresh();
forgetPreferencesAtSignOut();
