import { StyleSheet } from 'react-native';
import { type CallState, useCallStore } from '@/store/call-store';
import { CallVideoSurface } from './call-video-surface';

const comesFromBackCamera = ({ backCameraTrackId, localStream }: CallState): boolean =>
  backCameraTrackId !== null && localStream?.getVideoTracks()[0]?.id === backCameraTrackId;

/** The self-view, mirrored unless it comes from the back camera. */
export function SelfView() {
  const stream = useCallStore((state) => state.localStream);
  const isBack = useCallStore(comesFromBackCamera);
  return <CallVideoSurface stream={stream} mirror={!isBack} style={StyleSheet.absoluteFill} />;
}
