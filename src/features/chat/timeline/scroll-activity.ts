import { useEffect, useRef } from 'react';
import { useChatView } from '../chat-view';

/** The user starts to drag the messages, lets go of them, or they stop after a fling. */
export type ScrollPhase = 'start' | 'release' | 'rest';

const STOP_DELAYS_MS = { release: 1000, rest: 600 };

/** Tracks whether the messages are moving, or were a moment ago, so that nothing covers them meanwhile. */
export function useScrollActivity(): (phase: ScrollPhase) => void {
  const { store } = useChatView();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const setScrolling = (isScrolling: boolean) =>
    store.setState((state) => (state.isScrolling === isScrolling ? state : { isScrolling }));
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      store.setState({ isScrolling: false });
    },
    [store],
  );
  return (phase) => {
    clearTimeout(timer.current);
    if (phase === 'start') setScrolling(true);
    else timer.current = setTimeout(() => setScrolling(false), STOP_DELAYS_MS[phase]);
  };
}
