import { useEffect, useRef } from 'react';
import { useChatView } from '../chat-view';

/** The user starts to drag the messages, lets go of them, or they stop after a fling. */
export type ScrollPhase = 'begins' | 'is let go' | 'comes to rest';

const STAYS_MS = { 'is let go': 1000, 'comes to rest': 600 };

/** Tracks whether the messages are moving, or were a moment ago, so that nothing covers them meanwhile. */
export function useScrollActivity(): (move: ScrollPhase) => void {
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
  return (move) => {
    clearTimeout(timer.current);
    if (move === 'begins') setMoving(true);
    else timer.current = setTimeout(() => setMoving(false), STAYS_MS[move]);
  };
}
