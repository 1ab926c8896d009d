import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import Animated from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useCallStore } from '@/store/call-store';
import type { GlyphName } from '@/ui/glyphs';
import { IconButton } from '@/ui/icon-button';
import { suppressClickAfterDrag } from '@/ui/suppress-click';
import { hangUp, setMinimized, toggleCamera, toggleMicrophone } from '../call-service';
import { hasRemoteVideo, useVideoFloating } from '../minimized-call';
import { CALL_RED } from './call-button-colors';
import { CallVideoSurface } from './call-video-surface';
import type { Corner } from './corners';
import { PeerAvatar } from './peer-avatar';
import { SelfView } from './self-view';
import { useCornerDrag } from './use-corner-drag';

const TILE_SIZE = { width: 176, height: 264 };
const MARGIN = 12;
/** Space kept free for a screen's header, and for the composer or the tab bar at the bottom. */
const HEADER_HEIGHT = 56;
const FOOTER_HEIGHT = 70;
/** Smaller movements still count as a tap. */
const DRAG_THRESHOLD = 7;
/** Where the user last left the window. */
const memory: { corner: Corner } = { corner: 'bottom-right' };

/** The minimised call while it has video. */
export function CallFloatingWindow() {
  return useVideoFloating() ? <FloatingWindow /> : null;
}

function FloatingWindow() {
  const isMicOn = useCallStore((state) => state.micEnabled);
  const isCameraOn = useCallStore((state) => state.videoEnabled);
  const { gesture, style } = useTileDrag();
  return (
    <GestureDetector gesture={gesture}>
      <Animated.View style={[styles.tile, style]}>
        <View style={styles.video}>
          <TileVideo />
        </View>
        <View style={styles.row}>
          <RoundButton icon="phone-off" label="Завершить" tint={CALL_RED} onPress={hangUp} />
          <RoundButton icon="maximize-2" label="Развернуть звонок" onPress={() => setMinimized(false)} />
        </View>
        <View style={styles.row}>
          <RoundButton
            icon={isMicOn ? 'mic' : 'mic-off'}
            label={isMicOn ? 'Выключить микрофон' : 'Включить микрофон'}
            onPress={toggleMicrophone}
          />
          <RoundButton
            icon={isCameraOn ? 'video' : 'video-off'}
            label={isCameraOn ? 'Выключить камеру' : 'Включить камеру'}
            onPress={toggleCamera}
          />
        </View>
      </Animated.View>
    </GestureDetector>
  );
}

function TileVideo() {
  const remote = useCallStore((state) => (hasRemoteVideo(state) ? state.remoteStream : null));
  const hasLocalVideo = useCallStore((state) => state.videoEnabled && state.localStream !== null);
  if (remote) return <CallVideoSurface stream={remote} style={StyleSheet.absoluteFill} />;
  return hasLocalVideo ? <SelfView /> : <PeerAvatar fontSize={56} />;
}

/** Taps reach the buttons until the finger has moved. */
function useTileDrag() {
  const window = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const bounds = { ...window, top: top + HEADER_HEIGHT, bottom: bottom + FOOTER_HEIGHT, side: MARGIN };
  const { dragBy, release, style } = useCornerDrag({ tile: TILE_SIZE, bounds, memory });
  const gesture = usePanGesture({
    runOnJS: true,
    minDistance: DRAG_THRESHOLD,
    onActivate: suppressClickAfterDrag,
    onUpdate: ({ translationX, translationY }) => dragBy(translationX, translationY),
    onDeactivate: ({ translationX, translationY }) => release(translationX, translationY),
  });
  return { gesture, style };
}

interface RoundButtonProps {
  icon: GlyphName;
  label: string;
  tint?: string;
  onPress(): void;
}

function RoundButton({ icon, label, tint = 'rgba(16,23,32,0.62)', onPress }: RoundButtonProps) {
  return (
    <IconButton
      icon={icon}
      size={24}
      color="#FFFFFF"
      backgroundSize={56}
      backgroundColor={tint}
      hitSlop={6}
      keepsFocus
      label={label}
      onPress={onPress}
    />
  );
}

const styles = StyleSheet.create({
  tile: {
    ...TILE_SIZE,
    position: 'absolute',
    top: 0,
    left: 0,
    justifyContent: 'space-between',
    padding: 10,
    overflow: 'hidden',
    borderRadius: 22,
    backgroundColor: '#101720',
    pointerEvents: 'auto',
    boxShadow: '0 6px 24px rgba(0,0,0,0.4)',
  },
  video: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  row: { flexDirection: 'row', justifyContent: 'space-between' },
});
