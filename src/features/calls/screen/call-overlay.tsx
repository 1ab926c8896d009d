import { useEffect, useState } from 'react';
import { useAppLockStore } from '@/store/app-lock-store';
import { isCallInFront, useCallStore } from '@/store/call-store';
import { dismissEndedCall, setMinimized } from '../call-service';
import { CallScreen } from './call-screen';
import { getEndScreenDuration } from './call-selectors';
import { onReturnToApp } from './return-to-app';
import { usePictureInPicture } from './use-picture-in-picture';

/** The call over every screen except the app lock. The call continues while nothing of it is rendered. */
export function CallOverlay() {
  useDismissEndedCall();
  const isInPip = usePictureInPicture();
  const appReturnCount = useAppReturnCount();
  const isLocked = useAppLockStore((state) => state.locked);
  const isShown = useCallStore(isCallInFront);
  return isShown && !isLocked ? <CallScreen isInPip={isInPip} appReturnCount={appReturnCount} /> : null;
}

function useDismissEndedCall() {
  const durationMs = useCallStore(getEndScreenDuration);
  useEffect(() => {
    if (durationMs === null) return;
    const timer = setTimeout(dismissEndedCall, durationMs);
    return () => clearTimeout(timer);
  }, [durationMs]);
}

/** Counts returns to the app: after each one, a phone's video views stay black and have to be recreated. */
function useAppReturnCount(): number {
  const [appReturnCount, setAppReturnCount] = useState(0);
  useEffect(
    () =>
      onReturnToApp(() => {
        setAppReturnCount((count) => count + 1);
        const { minimized, phase } = useCallStore.getState();
        if (minimized && (phase === 'active' || phase === 'reconnecting')) setMinimized(false);
      }),
    [],
  );
  return appReturnCount;
}
