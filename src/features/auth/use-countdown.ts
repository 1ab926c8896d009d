import { useEffect, useState } from 'react';
import { isOver } from '@/tools/is-over';

/** Whole seconds that are left of a wait, and the way to start one. */
export function useCountdown(): [secondsLeft: number, start: (seconds: number) => void] {
  const [{ begunAt, ms }, setWait] = useState({ begunAt: 0, ms: 0 });
  const [now, setNow] = useState(0);
  const secondsLeft = Math.max(0, Math.ceil((begunAt + ms - now) / 1000));

  useEffect(() => {
    if (isOver(begunAt, ms)) return;
    const timer = setInterval(() => {
      const isDone = isOver(begunAt, ms);
      setNow(isDone ? begunAt + ms : Date.now());
      if (isDone) clearInterval(timer);
    }, 1000);
    return () => clearInterval(timer);
  }, [begunAt, ms]);

  const start = (seconds: number) => {
    const begun = Date.now(); // once: with another reading a cleared wait could have a millisecond left for ever
    setNow(begun);
    setWait({ begunAt: begun, ms: seconds * 1000 });
  };
  return [secondsLeft, start];
}
