import { createAccountStore } from '@/core/account-store';

interface FeedFlagsState {
  /** Messages that are in the feed; the others have no entry. */
  inFeed: Readonly<Record<string, true>>;
  setFlag(messageId: string, inFeed: boolean): void;
}

export const useFeedFlagsStore = createAccountStore<FeedFlagsState>((set) => ({
  inFeed: {},
  setFlag: (messageId, isInFeed) =>
    set((state) => {
      if (isInFeed === messageId in state.inFeed) return state;
      if (isInFeed) return { inFeed: { ...state.inFeed, [messageId]: true } };
      const { [messageId]: _removed, ...inFeed } = state.inFeed;
      return { inFeed };
    }),
}));
