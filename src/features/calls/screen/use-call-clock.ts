import { useEffect, useState } from 'react';
import { useCallStore } from '@/store/call-store';

const TICK_MS = 1000;

/** Returns the current time, and keeps updating it while the call is connected. */
export function useCallClock(): number {
  const connectedAt = useCallStore((state) => state.connectedAt);
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (connectedAt === null) return;
    const timer = setInterval(() => setNow(Date.now()), TICK_MS);
    return () => clearInterval(timer);
  }, [connectedAt]);
  return now;
}
