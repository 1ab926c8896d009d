import Feather from '@expo/vector-icons/Feather';
import { useVideoPlayer } from 'expo-video';
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { GestureDetector, useExclusiveGestures, useTapGesture } from 'react-native-gesture-handler';
import { useReanimatedKeyboardAnimation } from 'react-native-keyboard-controller';
import Animated, { useAnimatedStyle } from 'react-native-reanimated';
import { useStore } from 'zustand';
import { useAppLockStore } from '@/store/app-lock-store';
import { accessibleButtonProps } from '@/ui/accessible-button-props';
import { useTheme } from '@/ui/theme/use-theme';
import { CircularProgress } from '../circular-progress';
import { MediaPlayBadge } from '../play-badge';
import { PlayerView } from '../player-view';
import { MediaError } from './media-error';
import type { VideoSource } from './use-video-source';
import type { VideoPlayback } from './video-playback';

const BADGE_SIZE = 72;
const PROGRESS_SIZE = 56;
/** Maximum time between the two taps of a double tap. */
const DOUBLE_TAP_DELAY_MS = 250;

interface VideoAreaProps {
  source: VideoSource;
  isDeleted: boolean;
  playback: VideoPlayback;
  onDownload(): void;
}

/** The video, or the progress of its download. */
export function VideoArea({ source, isDeleted, playback, onDownload }: VideoAreaProps) {
  const { uri, isStream, isUnplayable, handlePlaybackError } = source;
  if (isUnplayable || isDeleted) {
    return (
      <Centered>
        {isDeleted ? (
          <MediaError text="Видео удалено" />
        ) : (
          <MediaError text="Не удалось воспроизвести видео" onDownload={onDownload} />
        )}
      </Centered>
    );
  }
  if (!uri) {
    return (
      <Centered>
        <DownloadProgress source={source} />
      </Centered>
    );
  }
  return (
    <TapArea playback={playback}>
      <Player key={uri} uri={uri} playback={playback} onError={handlePlaybackError} />
      <PlaybackIndicator playback={playback} isStream={isStream} />
    </TapArea>
  );
}

function Player({ uri, playback, onError }: { uri: string; playback: VideoPlayback; onError(): void }) {
  const player = useVideoPlayer(uri);
  const handleError = useEffectEvent(onError);
  // A layout effect detaches the player before it is released; otherwise its timer would keep running.
  useLayoutEffect(() => playback.attachPlayer(player, () => handleError()), [player, playback]);
  useEffect(() => {
    if (!useAppLockStore.getState().locked) playback.start();
  }, [playback]);
  // A video must not keep playing behind the app lock.
  const isLocked = useAppLockStore((state) => state.locked);
  useEffect(() => {
    if (isLocked) player.pause();
  }, [isLocked, player]);
  return <PlayerView player={player} uri={uri} isContained />;
}

/** One tap plays or pauses. Two taps skip back or ahead, depending on the half that is tapped. */
function TapArea({ playback, children }: { playback: VideoPlayback; children: ReactNode }) {
  const width = useRef(0);
  const doubleTap = useTapGesture({
    numberOfTaps: 2,
    maxDelay: DOUBLE_TAP_DELAY_MS,
    disableReanimated: true,
    onActivate: ({ x }) => playback.jump(x < width.current / 2 ? -1 : 1),
  });
  const singleTap = useTapGesture({ disableReanimated: true, onActivate: playback.togglePlayback });
  const isPlaying = useStore(playback.store, (state) => state.isPlaying);
  return (
    <GestureDetector gesture={useExclusiveGestures(doubleTap, singleTap)}>
      <View
        style={StyleSheet.absoluteFill}
        onLayout={({ nativeEvent }) => {
          width.current = nativeEvent.layout.width;
        }}
        {...accessibleButtonProps(isPlaying ? 'Пауза' : 'Воспроизвести', playback.togglePlayback)}
      >
        {children}
      </View>
    </GestureDetector>
  );
}

function PlaybackIndicator({ playback, isStream }: { playback: VideoPlayback; isStream: boolean }) {
  const isPlaying = useStore(playback.store, (state) => state.isPlaying);
  const isWaiting = useStore(playback.store, (state) => state.isBuffering) && isStream;
  if (isWaiting) {
    return (
      <Centered ignoresTouches>
        <ActivityIndicator size="large" color="#FFFFFF" />
      </Centered>
    );
  }
  return isPlaying ? null : (
    <Centered ignoresTouches>
      <MediaPlayBadge size={BADGE_SIZE} />
    </Centered>
  );
}

function DownloadProgress({ source }: { source: VideoSource }) {
  const { colors } = useTheme();
  const { isDownloading, isFailed, progress, download } = source;
  if (isFailed) {
    return (
      <Pressable accessibilityRole="button" style={styles.failed} onPress={download}>
        <Feather name="arrow-down" size={36} color="#FFFFFF" />
        <Text style={styles.failedText}>Не удалось загрузить — нажмите, чтобы повторить</Text>
      </Pressable>
    );
  }
  if (isDownloading) return <CircularProgress progress={progress} size={PROGRESS_SIZE} icon="download" />;
  return <ActivityIndicator size="large" color={colors.accent} />;
}

/** Centres its content in the part of the window above the keyboard. */
function Centered({ ignoresTouches, children }: { ignoresTouches?: boolean; children: ReactNode }) {
  const { height } = useReanimatedKeyboardAnimation();
  const keyboardStyle = useAnimatedStyle(() => ({ transform: [{ translateY: height.get() / 2 }] }));
  return (
    <Animated.View
      style={[styles.centered, keyboardStyle]}
      pointerEvents={ignoresTouches ? 'none' : 'box-none'}
    >
      {children}
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  centered: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  failed: { alignItems: 'center', gap: 12, padding: 24 },
  failedText: { maxWidth: 260, color: '#FFFFFF', fontSize: 15, lineHeight: 20, textAlign: 'center' },
});
