import { StyleSheet } from 'react-native';
import { type CallState, useCallStore } from '@/store/call-store';
import { CallVideoSurface } from './call-video-surface';

const usesBackCamera = ({ backCameraTrackId, localStream }: CallState): boolean =>
  backCameraTrackId !== null && localStream?.getVideoTracks()[0]?.id === backCameraTrackId;

/** The self-view, mirrored unless it comes from the back camera. */
export function SelfView() {
  const stream = useCallStore((state) => state.localStream);
  const isBackCamera = useCallStore(usesBackCamera);
  return <CallVideoSurface stream={stream} mirror={!isBackCamera} style={StyleSheet.absoluteFill} />;
}
