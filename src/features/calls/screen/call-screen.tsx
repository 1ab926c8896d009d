import Feather from '@expo/vector-icons/Feather';
import { LinearGradient } from 'expo-linear-gradient';
import { StatusBar } from 'expo-status-bar';
import { type ComponentRef, useEffect, useRef } from 'react';
import { Keyboard, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useCallStore } from '@/store/call-store';
import { useLayerFocus } from '@/ui/back-press';
import { useFocusFallback } from '@/ui/focus-recovery';
import { setMinimized } from '../call-service';
import { AudioMenu } from './audio-menu';
import { CallBadges } from './call-badges';
import { CallFooter } from './call-footer';
import { CallHeader } from './call-header';
import { canBeMinimized, isVideoLayout, showsOwnVideo, showsRemoteVideo } from './call-selectors';
import { CallVideoSurface } from './call-video-surface';
import { CallWindow } from './call-window';
import { DraggablePreview } from './draggable-preview';
import { PeerAvatar } from './peer-avatar';
import { SelfView } from './self-view';

/** Space that the draggable self-view leaves free at the top and bottom. */
const HEADER_CLEARANCE = 72;
const FOOTER_CLEARANCE = 110;

interface CallScreenProps {
  /** The app is in the system's picture-in-picture window, which has space only for video. */
  isInPip: boolean;
  /** Part of the video views' keys: on phones they stay black after a return to the app until recreated. */
  appReturnCount: number;
}

const minimize = () => {
  if (canBeMinimized(useCallStore.getState())) setMinimized(true);
};

export function CallScreen(props: CallScreenProps) {
  return (
    <CallWindow onMinimize={minimize}>
      <CallLayers {...props} />
    </CallWindow>
  );
}

function CallLayers({ isInPip, appReturnCount }: CallScreenProps) {
  const layer = useRef<ComponentRef<typeof View>>(null);
  useLayerFocus(layer); // focuses no button: a user who is typing would answer or decline the call
  useFocusFallback(layer, () => {
    layer.current?.focus(); // otherwise the focus would move from «Ответить» to «Завершить»
    return true;
  });
  useEffect(() => Keyboard.dismiss(), []); // the keyboard would cover the buttons
  const isVideo = useCallStore(isVideoLayout);
  const hasMenu = useCallStore((state) => state.audioMenuOpen);
  const isReconnecting = useCallStore((state) => state.phase === 'reconnecting');
  return (
    <View ref={layer} style={[styles.screen, isVideo && styles.dark]} tabIndex={-1}>
      <StatusBar style="light" />
      {isVideo ? <RemoteVideo key={`${appReturnCount} ${isInPip}`} /> : <Glow />}
      {isInPip ? null : <CallHeader />}
      <View style={styles.middle}>{isVideo ? <SmallPortrait isInPip={isInPip} /> : <Portrait />}</View>
      <LocalVideo isInPip={isInPip} appReturnCount={appReturnCount} />
      {isInPip ? null : <CallBadges />}
      {hasMenu ? <AudioMenu /> : null}
      {isInPip ? null : <CallFooter />}
      {isReconnecting ? <Reconnecting /> : null}
    </View>
  );
}

function Glow() {
  return (
    <View style={styles.glow}>
      <LinearGradient colors={['#163356', '#1A4270', '#122B4B']} style={styles.light} />
    </View>
  );
}

function RemoteVideo() {
  const stream = useCallStore((state) => (showsRemoteVideo(state) ? state.remoteStream : null));
  if (!stream) return null;
  return (
    <>
      <CallVideoSurface stream={stream} fit="contain" style={StyleSheet.absoluteFill} />
      {/* Keeps the name readable over a bright video. */}
      <LinearGradient colors={['rgba(0,0,0,0.55)', 'rgba(0,0,0,0)']} style={styles.shade} />
    </>
  );
}

function LocalVideo({ isInPip, appReturnCount }: CallScreenProps) {
  const window = useWindowDimensions();
  const { top, bottom } = useSafeAreaInsets();
  const isShown = useCallStore(showsOwnVideo);
  const hasRemoteVideo = useCallStore(showsRemoteVideo);
  if (!isShown) return null;
  if (isInPip) return hasRemoteVideo ? null : <SelfView key={appReturnCount} />;
  return (
    <DraggablePreview window={window} top={top + HEADER_CLEARANCE} bottom={bottom + FOOTER_CLEARANCE}>
      <SelfView key={appReturnCount} />
    </DraggablePreview>
  );
}

function Portrait() {
  return (
    <View style={[styles.ring, styles.large]}>
      <View style={styles.portrait}>
        <PeerAvatar fontSize={56} />
      </View>
    </View>
  );
}

/** Shown in place of the other person's video. */
function SmallPortrait({ isInPip }: { isInPip: boolean }) {
  const hasRemoteVideo = useCallStore(showsRemoteVideo);
  const hasLocalVideo = useCallStore(showsOwnVideo);
  if (hasRemoteVideo || (isInPip && hasLocalVideo)) return null;
  return (
    <View style={[styles.ring, styles.small]}>
      <View style={styles.portrait}>
        <PeerAvatar fontSize={42} />
      </View>
    </View>
  );
}

function Reconnecting() {
  return (
    <View style={styles.reconnecting}>
      <Feather name="wifi-off" size={64} color="#FFFFFF" />
      <Text style={styles.attempt}>Попытка переподключения…</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: {
    ...StyleSheet.absoluteFill,
    zIndex: 999,
    overflow: 'hidden',
    outlineWidth: 0,
    backgroundColor: '#0D1B2E',
  },
  dark: { backgroundColor: '#000000' },
  glow: {
    position: 'absolute',
    top: '35%',
    right: 0,
    bottom: 0,
    left: 0,
    borderTopLeftRadius: '50%',
    borderTopRightRadius: '50%',
    overflow: 'hidden',
    boxShadow: '0 0 110px rgba(40,102,168,0.5)',
  },
  light: { flex: 1 },
  shade: { position: 'absolute', top: 0, right: 0, left: 0, height: 120 },
  middle: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: 0,
    marginVertical: 8,
    pointerEvents: 'none',
  },
  ring: {
    maxHeight: '100%',
    aspectRatio: 1,
    padding: 8,
    borderRadius: 88,
    backgroundColor: 'rgba(255,255,255,0.14)',
  },
  large: { height: 176 },
  small: { height: 132, padding: 6 },
  portrait: { flex: 1, overflow: 'hidden', borderRadius: 80 },
  reconnecting: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    backgroundColor: 'rgba(0,0,0,0.6)',
    pointerEvents: 'none',
  },
  attempt: { color: '#FFFFFF', fontSize: 17, fontWeight: '600' },
});
