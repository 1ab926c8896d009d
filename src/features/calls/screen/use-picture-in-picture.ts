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
  useOfferPictureInPicture();
  useEffect(() => {
    const subscription = addPipActionListener((action) => {
      if (action === 'hangup') hangUp();
      else if (action === 'camera') void toggleCamera();
      else toggleMicrophone();
    });
    return () => subscription.remove();
  }, []);

  const isInPip = useIsInPip();
  const hasEnded = useCallStore(({ phase }) => phase === 'ended' || phase === 'idle');
  useEffect(() => {
    if (isInPip && hasEnded) exitPictureInPicture();
  }, [isInPip, hasEnded]);
  return isInPip;
}

function useOfferPictureInPicture() {
  const isAvailable = useCallStore((state) => isVideoLayout(state) && !state.minimized);
  const isMicOn = useCallStore((state) => state.micEnabled);
  const isCameraOn = useCallStore((state) => state.videoEnabled);
  useEffect(() => {
    setCallPictureInPicture(isAvailable, isMicOn, isCameraOn);
    return () => setCallPictureInPicture(false, isMicOn, isCameraOn);
  }, [isAvailable, isMicOn, isCameraOn]);
}

function useIsInPip(): boolean {
  const { width, height } = useWindowDimensions();
  const [isInPip, setInPip] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the window size and the app state signal the change
  useEffect(() => setInPip(isInPictureInPicture()), [width, height]);
  useEffect(() => onAppStateChange(() => setInPip(isInPictureInPicture())), []);
  return isInPip;
}
