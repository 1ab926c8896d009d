import { useEffect, useState } from 'react';
import { isOver } from '@/tools/is-over';

/** Returns the whole seconds left of a countdown, and a function to start one. */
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
    const begun = Date.now(); // read once: a second reading could leave a cleared countdown at 1 s forever
    setNow(begun);
    setWait({ begunAt: begun, ms: seconds * 1000 });
  };
  return [secondsLeft, start];
}
