import { useEffect, useState } from 'react';
import { isOver } from '@/tools/is-over';

/** Returns the whole seconds left of a countdown, and a function to start one. */
export function useCountdown(): [secondsLeft: number, start: (seconds: number) => void] {
  const [{ startedAt, ms }, setCountdown] = useState({ startedAt: 0, ms: 0 });
  const [now, setNow] = useState(0);
  const secondsLeft = Math.max(0, Math.ceil((startedAt + ms - now) / 1000));

  useEffect(() => {
    if (isOver(startedAt, ms)) return;
    const timer = setInterval(() => {
      const isDone = isOver(startedAt, ms);
      setNow(isDone ? startedAt + ms : Date.now());
      if (isDone) clearInterval(timer);
    }, 1000);
    return () => clearInterval(timer);
  }, [startedAt, ms]);

  const start = (seconds: number) => {
    // Read once: a second reading could leave a cleared countdown at 1 s forever.
    const startTime = Date.now();
    setNow(startTime);
    setCountdown({ startedAt: startTime, ms: seconds * 1000 });
  };
  return [secondsLeft, start];
}
