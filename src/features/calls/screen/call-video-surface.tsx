import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { VideoView } from '@/platform/video-view';

interface CallVideoSurfaceProps {
  stream: MediaStream | null;
  style?: StyleProp<ViewStyle>;
  mirror?: boolean;
  fit?: 'cover' | 'contain';
}

export function CallVideoSurface({ stream, style, mirror = false, fit = 'cover' }: CallVideoSurfaceProps) {
  if (!stream) return null;
  return (
    <View style={[styles.surface, style]}>
      <VideoView stream={stream} isMirrored={mirror} fit={fit} />
    </View>
  );
}

const styles = StyleSheet.create({ surface: { overflow: 'hidden', backgroundColor: '#101720' } });
