import { useEffect, useState } from 'react';
import { useKeyboardState } from 'react-native-keyboard-controller';
import { getImeHeight } from '@/platform/ime-height';

const POLL_INTERVAL_MS = 250;

/**
 * Returns the keyboard height. Polls it, because over a web page the keyboard can grow without an event, for
 * example to show suggestions.
 */
export function useKeyboardHeight(isEnabled: boolean): number {
  const reportedHeight = useKeyboardState((state) => state.height);
  const [height, setHeight] = useState(reportedHeight);
  useEffect(() => {
    setHeight(reportedHeight);
    if (!isEnabled || reportedHeight === 0) return;
    let isCancelled = false;
    const timer = setInterval(async () => {
      const currentHeight = await getImeHeight();
      if (currentHeight && !isCancelled)
        setHeight((previous) => (Math.abs(currentHeight - previous) < 1 ? previous : currentHeight));
    }, POLL_INTERVAL_MS);
    return () => {
      isCancelled = true;
      clearInterval(timer);
    };
  }, [reportedHeight, isEnabled]);
  return isEnabled ? height : 0;
}
