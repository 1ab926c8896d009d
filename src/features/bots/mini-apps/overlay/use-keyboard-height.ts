import { useEffect, useState } from 'react';
import { useKeyboardState } from 'react-native-keyboard-controller';
import { getImeHeight } from '@/platform/ime-height';

const LOOK_MS = 250;

/** Returns the keyboard height. Over a web page, it can grow without an event, as for suggestions. */
export function useKeyboardHeight(isWatched: boolean): number {
  const told = useKeyboardState((state) => state.height);
  const [height, setHeight] = useState(told);
  useEffect(() => {
    setHeight(told);
    if (!isWatched || told === 0) return;
    let isOver = false;
    const timer = setInterval(async () => {
      const now = await getImeHeight();
      if (now && !isOver) setHeight((former) => (Math.abs(now - former) < 1 ? former : now));
    }, LOOK_MS);
    return () => {
      isOver = true;
      clearInterval(timer);
    };
  }, [told, isWatched]);
  return isWatched ? height : 0;
}
