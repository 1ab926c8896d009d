import Feather from '@expo/vector-icons/Feather';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useCallStore } from '@/store/call-store';
import type { GlyphName } from '@/ui/glyphs';
import { hasRemoteSwitchedCameraOff, showsOwnVideo } from './call-selectors';
import { PREVIEW_HEIGHT } from './draggable-preview';

const BELOW_HEADER = 72;
/** The self-view may be in an upper corner, and narrow windows have no space beside it. */
const BELOW_PREVIEW = BELOW_HEADER + PREVIEW_HEIGHT + 8;

/** Shows what the other person has switched off. */
export function CallBadges() {
  const { top } = useSafeAreaInsets();
  const isRemoteMuted = useCallStore((state) => state.phase === 'active' && !state.remoteAudioEnabled);
  const isRemoteVideoOff = useCallStore(hasRemoteSwitchedCameraOff);
  const hasPreview = useCallStore(showsOwnVideo);
  return (
    <View
      style={[styles.column, { top: top + (hasPreview ? BELOW_PREVIEW : BELOW_HEADER) }]}
      accessibilityLiveRegion="polite"
    >
      {isRemoteMuted ? <Badge icon="mic-off" text="Собеседник отключил микрофон" /> : null}
      {isRemoteVideoOff ? <Badge icon="video-off" text="Собеседник отключил камеру" /> : null}
    </View>
  );
}

function Badge({ icon, text }: { icon: GlyphName; text: string }) {
  return (
    <View style={styles.badge}>
      <Feather name={icon} size={14} color="#FFFFFF" />
      <Text style={styles.text}>{text}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  column: {
    position: 'absolute',
    right: 0,
    left: 0,
    alignItems: 'center',
    gap: 8,
    pointerEvents: 'none',
  },
  badge: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingVertical: 7,
    paddingHorizontal: 14,
    borderRadius: 16,
    backgroundColor: 'rgba(16,23,32,0.72)',
  },
  text: { color: '#FFFFFF', fontSize: 13 },
});
