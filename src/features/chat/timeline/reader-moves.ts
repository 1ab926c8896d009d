import { useEffect, useRef } from 'react';
import { useChatView } from '../contract';

/** The reader takes the messages along, lets them go, or they come to rest after a fling. */
export type ReaderMove = 'begins' | 'is let go' | 'comes to rest';

const STAYS_MS = { 'is let go': 1000, 'comes to rest': 600 };

/** While the messages move, and a moment longer, nothing stands in their way. */
export function useReaderMoves(): (move: ReaderMove) => void {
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
