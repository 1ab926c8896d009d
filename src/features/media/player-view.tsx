import { type VideoPlayer, VideoView } from 'expo-video';
import { useEffect, useEffectEvent } from 'react';
import { Animated, StyleSheet } from 'react-native';
import { useMediaReveal } from './use-media-reveal';

/** Not every player reports its first frame. */
const FIRST_FRAME_TIMEOUT_MS = 1500;

interface PlayerViewProps {
  player: VideoPlayer;
  uri: string;
  /** Fits the whole video into its box instead of covering it. */
  isContained?: boolean;
}

/** The video of a player, without controls. Fades in with the first frame. */
export function PlayerView({ player, uri, isContained }: PlayerViewProps) {
  const { opacity, reveal } = useMediaReveal(uri);
  const revealOnTimeout = useEffectEvent(reveal);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const subscription = player.addListener('statusChange', ({ status }) => {
      if (status === 'readyToPlay') timer ??= setTimeout(revealOnTimeout, FIRST_FRAME_TIMEOUT_MS);
    });
    return () => {
      clearTimeout(timer);
      subscription.remove();
    };
  }, [player]);
  return (
    <Animated.View style={[StyleSheet.absoluteFill, { opacity }]} pointerEvents="none">
      <VideoView
        player={player}
        style={styles.video}
        nativeControls={false}
        playsInline
        contentFit={isContained ? 'contain' : 'cover'}
        surfaceType="textureView"
        onFirstFrameRender={reveal}
      />
    </Animated.View>
  );
}

const styles = StyleSheet.create({ video: { width: '100%', height: '100%' } });
