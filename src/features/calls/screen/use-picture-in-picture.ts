import { useEffect, useState } from 'react';
import { useWindowDimensions } from 'react-native';
import { onAppStateChange } from '@/platform/app-state';
import {
  addPipActionListener,
  exitPictureInPicture,
  isInPictureInPicture,
  setCallPictureInPicture,
} from '@/session/native-push';
import { useCallStore } from '@/store/call-store';
import { hangUp, toggleCamera, toggleMicrophone } from '../call-service';
import { isVideoLayout } from './call-selectors';

/** Offers the call for picture-in-picture. Returns whether it is displayed there now. */
export function usePictureInPicture(): boolean {
  useOffer();
  useEffect(() => {
    const subscription = addPipActionListener((action) => {
      if (action === 'hangup') hangUp();
      else if (action === 'camera') void toggleCamera();
      else toggleMicrophone();
    });
    return () => subscription.remove();
  }, []);

  const isSmall = useIsInSmallWindow();
  const isOver = useCallStore(({ phase }) => phase === 'ended' || phase === 'idle');
  useEffect(() => {
    if (isSmall && isOver) exitPictureInPicture();
  }, [isSmall, isOver]);
  return isSmall;
}

function useOffer() {
  const isOffered = useCallStore((state) => isVideoLayout(state) && !state.minimized);
  const isMicOn = useCallStore((state) => state.micEnabled);
  const isCameraOn = useCallStore((state) => state.videoEnabled);
  useEffect(() => {
    setCallPictureInPicture(isOffered, isMicOn, isCameraOn);
    return () => setCallPictureInPicture(false, isMicOn, isCameraOn);
  }, [isOffered, isMicOn, isCameraOn]);
}

function useIsInSmallWindow(): boolean {
  const { width, height } = useWindowDimensions();
  const [isSmall, setSmall] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the window size and the app state signal the change
  useEffect(() => setSmall(isInPictureInPicture()), [width, height]);
  useEffect(() => onAppStateChange(() => setSmall(isInPictureInPicture())), []);
  return isSmall;
}
