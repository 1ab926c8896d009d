import type { ComponentType } from 'react';
import { StyleSheet } from 'react-native';
import type { RTCVideoViewProps } from 'react-native-webrtc';
import type { VideoViewProps } from './video-view-props';

/** The video of a media stream. It fills its parent. */
export function VideoView({ stream, isMirrored, fit }: VideoViewProps) {
  // A top-level import would start the engine for calls together with the app.
  const { RTCView } = require('react-native-webrtc') as { RTCView: ComponentType<RTCVideoViewProps> };
  return (
    <RTCView
      streamURL={(stream as MediaStream & { toURL(): string }).toURL()}
      objectFit={fit}
      mirror={isMirrored}
      zOrder={isMirrored ? 1 : 0} // the user's own video is above the other person's
      style={StyleSheet.absoluteFill}
    />
  );
}
