import { useEffect, useRef } from 'react';
import { useChatView } from '../chat-view';

/** The user starts to drag the messages, lets go of them, or they stop after a fling. */
export type ScrollPhase = 'start' | 'release' | 'rest';

const STOP_DELAYS_MS = { release: 1000, rest: 600 };

/** Tracks whether the messages are moving, or were a moment ago, so that nothing covers them meanwhile. */
export function useScrollActivity(): (phase: ScrollPhase) => void {
  const { store } = useChatView();
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const setMoving = (isMoving: boolean) =>
    store.setState((state) => (state.isMoving === isMoving ? state : { isMoving }));
  useEffect(
    () => () => {
      clearTimeout(timer.current);
      store.setState({ isMoving: false });
    },
    [store],
  );
  return (phase) => {
    clearTimeout(timer.current);
    if (phase === 'start') setMoving(true);
    else timer.current = setTimeout(() => setMoving(false), STOP_DELAYS_MS[phase]);
  };
}
