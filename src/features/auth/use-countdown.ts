import { useEffect, useState } from 'react';

/** Whole seconds that are left of a wait, and the way to start one. */
export function useCountdown(): [secondsLeft: number, start: (seconds: number) => void] {
  const [deadline, setDeadline] = useState(0);
  const [now, setNow] = useState(0);
  const secondsLeft = Math.max(0, Math.ceil((deadline - now) / 1000));

  useEffect(() => {
    if (deadline <= Date.now()) return;
    const timer = setInterval(() => {
      setNow(Date.now());
      if (Date.now() >= deadline) clearInterval(timer);
    }, 1000);
    return () => clearInterval(timer);
  }, [deadline]);

  const start = (seconds: number) => {
    const begun = Date.now(); // once: with another reading a cleared wait could have a millisecond left for ever
    setNow(begun);
    setDeadline(begun + seconds * 1000);
  };
  return [secondsLeft, start];
}
