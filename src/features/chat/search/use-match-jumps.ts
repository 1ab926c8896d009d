import { useEffect, useEffectEvent, useRef } from 'react';
import { type ChatViewState, useChatState, useChatView } from '../contract';

/** The match in the timeline; none while the matches stand as a list. */
export const shownMatchId = ({ search }: ChatViewState): string | undefined =>
  search && !search.asList ? search.matches[search.active]?.messageId : undefined;

/** Brings the timeline to the match that is to be shown, also when it has only just come back. */
export function useMatchJumps(jump: (messageId: string) => Promise<boolean>) {
  const { store } = useChatView();
  const jumps = useChatState(({ search }) => search?.jumps ?? 0);
  const isJumping = useRef(false);
  const goThere = useEffectEvent(async () => {
    if (isJumping.current) return;
    isJumping.current = true;
    // Who steps on while an older piece of the history is being read ends at the last match asked for.
    for (let at: string | undefined; at !== shownMatchId(store.getState()); ) {
      at = shownMatchId(store.getState());
      if (at) await jump(at);
    }
    isJumping.current = false;
  });
  useEffect(() => {
    if (jumps > 0) void goThere();
  }, [jumps]);
}
