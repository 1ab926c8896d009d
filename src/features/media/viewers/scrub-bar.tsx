import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { formatLongPlaybackTime } from '@/model/playback-time';
import { makeStyles } from '@/ui/theme/make-styles';
import { useScrubbing } from '../playback/scrubbing';
import { getDisplayedTime, getPlayedFraction, type VideoPlayback } from './video-playback';

const TRACK_HEIGHT = 4;
const TOUCH_HEIGHT = 32;
const KNOB_SIZE = 14;

interface ScrubBarProps {
  playback: VideoPlayback;
  /** Downloaded fraction of a video that is still loading, from 0 to 1. */
  loadedFraction: number | null;
}

/** Progress of a video, between its two times. Dragging seeks. */
export function ScrubBar({ playback, loadedFraction }: ScrubBarProps) {
  const styles = useStyles();
  const { store, scrub, seekToFraction, jump } = playback;
  const playedFraction = useStore(store, getPlayedFraction);
  const duration = useStore(store, (state) => state.duration);
  const scrubbing = useScrubbing({
    duration,
    fraction: playedFraction,
    onPreview: scrub,
    onSeek: seekToFraction,
    onStep: jump,
  });
  return (
    <View style={styles.row}>
      <Text style={styles.time}>
        {useStore(store, (state) => formatLongPlaybackTime(getDisplayedTime(state)))}
      </Text>
      <View style={styles.touchArea} {...scrubbing}>
        <View style={styles.track}>
          {loadedFraction === null ? null : (
            <View style={[styles.loaded, { width: `${loadedFraction * 100}%` }]} />
          )}
          <View style={[styles.played, { width: `${playedFraction * 100}%` }]} />
        </View>
        <View style={[styles.knob, { left: `${playedFraction * 100}%` }]} />
      </View>
      <Text style={styles.time}>{formatLongPlaybackTime(duration)}</Text>
    </View>
  );
}

const FILL = { position: 'absolute', top: 0, bottom: 0, left: 0 } as const;

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16 },
  time: { minWidth: 36, color: '#FFFFFF', fontSize: 13, fontVariant: ['tabular-nums'], textAlign: 'center' },
  touchArea: { flex: 1, height: TOUCH_HEIGHT, justifyContent: 'center', cursor: 'pointer' },
  track: {
    height: TRACK_HEIGHT,
    overflow: 'hidden',
    borderRadius: TRACK_HEIGHT / 2,
    backgroundColor: 'rgba(255,255,255,0.25)',
    pointerEvents: 'none',
  },
  loaded: { ...FILL, backgroundColor: 'rgba(255,255,255,0.4)' },
  played: { ...FILL, backgroundColor: colors.accent },
  knob: {
    position: 'absolute',
    width: KNOB_SIZE,
    height: KNOB_SIZE,
    marginLeft: -KNOB_SIZE / 2,
    borderRadius: KNOB_SIZE / 2,
    backgroundColor: '#FFFFFF',
    pointerEvents: 'none',
  },
}));
