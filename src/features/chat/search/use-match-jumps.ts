import { useEffect, useEffectEvent, useRef } from 'react';
import { type ChatViewState, useChatState, useChatView } from '../chat-view';

/** Returns the match displayed in the timeline; undefined while the matches are listed. */
export const getDisplayedMatchId = ({ search }: ChatViewState): string | undefined =>
  search && !search.isListOpen ? search.matches[search.activeIndex]?.messageId : undefined;

/** Scrolls the timeline to the match to be displayed, even if the timeline has only just remounted. */
export function useMatchJumps(jump: (messageId: string) => Promise<boolean>) {
  const { store } = useChatView();
  const jumps = useChatState(({ search }) => search?.jumps ?? 0);
  const isJumping = useRef(false);
  const jumpToMatch = useEffectEvent(async () => {
    if (isJumping.current) return;
    isJumping.current = true;
    // If the user moves on while older history is loading, end at the match requested last.
    let jumpedTo: string | undefined;
    let target = getDisplayedMatchId(store.getState());
    while (target && target !== jumpedTo) {
      await jump(target);
      jumpedTo = target;
      target = getDisplayedMatchId(store.getState());
    }
    isJumping.current = false;
  });
  useEffect(() => {
    if (jumps > 0) void jumpToMatch();
  }, [jumps]);
}
