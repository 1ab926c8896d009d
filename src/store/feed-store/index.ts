import { createAccountStore } from '@/core/account-store';
import type { FeedState } from './types';

export { ownReactionTo } from './reactions';
export type * from './types';

export const useFeedStore = createAccountStore<FeedState>((set) => ({
  lists: {},
  conversations: {},
  titles: {},
  users: {},
  activeSpaceId: null,
  hiddenKinds: [],
  mutedIds: [],
  waitingPosts: [],
  replyOpen: false,
  composer: { open: false, mode: 'post', target: null, nonce: 0 },
  repliedIds: {},

  setActiveSpace: (activeSpaceId) => set({ activeSpaceId }),
  addSource: (source) =>
    set(({ conversations }) => ({ conversations: { ...conversations, [source.id]: source } })),
  async load() {},
  async loadMore() {},
  openPostComposer: () =>
    set(({ composer }) => ({
      composer: { open: true, mode: 'post', target: null, nonce: composer.nonce + 1 },
    })),
  openReplyComposer: (target) =>
    set(({ composer }) => ({ composer: { open: true, mode: 'reply', target, nonce: composer.nonce + 1 } })),
  hideComposer: () => set(({ composer }) => ({ composer: { ...composer, open: false } })),
  setReplyOpen: (replyOpen) => set({ replyOpen }),
  markReplied: (messageId) => set(({ repliedIds }) => ({ repliedIds: { ...repliedIds, [messageId]: true } })),
  async retryPost() {},
  async discardPost() {},
  async toggleReaction() {},
  async setPollVote() {},
  toggleKind() {},
  muteSource() {},
  unmuteSource() {},
  async syncPreferences() {},
  async loadMuted() {},
}));
