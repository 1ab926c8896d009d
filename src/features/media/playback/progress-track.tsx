import { View } from 'react-native';
import { getAudioController, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useScrubbing } from './scrubbing';

const KEY_STEP_SECONDS = 5;

interface ProgressTrackProps {
  /** Position of the finger on the track, from 0 to 1; null while there is none. */
  preview: number | null;
  onPreview(fraction: number | null): void;
  hasThumb?: boolean;
}

/** Playback progress of the current audio. Dragging seeks once the finger is lifted. */
export function ProgressTrack({ preview, onPreview, hasThumb }: ProgressTrackProps) {
  const styles = useStyles();
  const currentTime = useAudioPlaybackStore((state) => state.currentTime);
  const duration = useAudioPlaybackStore((state) => state.duration);
  const fraction = preview ?? (duration > 0 ? Math.min(1, currentTime / duration) : 0);
  const scrubbing = useScrubbing({
    duration,
    fraction,
    onPreview,
    onSeek: (target) => seekTo(target * duration),
    onStep: step,
  });
  return (
    <View style={styles.touchArea} {...scrubbing}>
      <View style={styles.line}>
        <View style={[styles.played, { width: `${fraction * 100}%` }]} />
      </View>
      {hasThumb ? <View style={[styles.thumb, { left: `${fraction * 100}%` }]} /> : null}
    </View>
  );
}

function step(direction: 1 | -1) {
  const { currentTime, duration } = useAudioPlaybackStore.getState();
  seekTo(Math.min(duration, Math.max(0, currentTime + direction * KEY_STEP_SECONDS)));
}

function seekTo(seconds: number) {
  if (useAudioPlaybackStore.getState().duration === 0) return;
  // Keeps the track from jumping back until the player has caught up.
  useAudioPlaybackStore.setState({ currentTime: seconds });
  getAudioController()?.seekTo(seconds);
}

const useStyles = makeStyles((colors) => ({
  touchArea: { height: 16, justifyContent: 'center', cursor: 'pointer' },
  line: { height: 2, backgroundColor: colors.border, pointerEvents: 'none' },
  played: { height: 2, backgroundColor: colors.accent },
  thumb: {
    position: 'absolute',
    width: 12,
    height: 12,
    marginLeft: -6,
    borderRadius: 6,
    backgroundColor: colors.accent,
    pointerEvents: 'none',
  },
}));
