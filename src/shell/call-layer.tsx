import { useEffect, useState } from 'react';
import { useAuthStore } from '@/store/auth-store';
import { useCallStore } from '@/store/call-store';
import { lazyComponent } from '@/ui/lazy-component';

/** The first chats have loaded by then. */
const IDLE_AFTER_MS = 3000;

const LiveCallLayer = lazyComponent(() =>
  import('@/features/calls/screen/live-call-layer').then((file) => file.LiveCallLayer),
);

/** Calls over every screen. Their code loads while the app is idle, so that the first one is not delayed. */
export function CallLayer() {
  const isSignedIn = useAuthStore((state) => state.status === 'authenticated');
  const isCalling = useCallStore((state) => state.phase !== 'idle');
  const [isIdle, setIdle] = useState(false);
  useEffect(() => {
    if (!isSignedIn) return;
    const timer = setTimeout(() => setIdle(true), IDLE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [isSignedIn]);
  return isCalling || isIdle ? <LiveCallLayer /> : null;
}
