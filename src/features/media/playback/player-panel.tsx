import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import type { MessageAttachment } from '@/model/contents/attachments';
import { formatPlaybackTime } from '@/model/playback-time';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { LoopControl, PlayControl, ShuffleControl, SkipControl } from './player-controls';
import { SongCover, SongTexts } from './playlist-row';
import { ProgressTrack } from './progress-track';

/** Controls below the playlist, while one of its songs is playing. */
export function PlayerPanel() {
  const track = useAudioPlaybackStore(({ session, playlist }) =>
    playlist.find(({ attachmentId }) => attachmentId === session?.attachmentId),
  );
  return track ? <Panel track={track} /> : null;
}

function Panel({ track }: { track: MessageAttachment }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [preview, setPreview] = useState<number | null>(null);
  return (
    <View style={styles.panel}>
      <View style={styles.song}>
        {track.audioCover ? <SongCover track={track} /> : null}
        <SongTexts track={track} />
      </View>
      <ProgressTrack preview={preview} onPreview={setPreview} hasThumb />
      <Times preview={preview} />
      <View style={styles.controls}>
        <LoopControl size={20} label="Повтор" />
        <SkipControl direction={-1} size={24} />
        <PlayControl size={32} color={colors.accent} />
        <SkipControl direction={1} size={24} />
        <ShuffleControl size={20} label="Случайный порядок" />
      </View>
    </View>
  );
}

function Times({ preview }: { preview: number | null }) {
  const styles = useStyles();
  const elapsed = useAudioPlaybackStore(({ currentTime, duration }) =>
    formatPlaybackTime(preview === null ? currentTime : preview * duration),
  );
  const total = useAudioPlaybackStore((state) => formatPlaybackTime(state.duration));
  return (
    <View style={styles.times}>
      <Text style={styles.time}>{elapsed}</Text>
      <Text style={styles.time}>{total}</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  panel: {
    gap: 4,
    paddingHorizontal: 16,
    paddingTop: 12,
    paddingBottom: 8,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
  },
  song: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingBottom: 4 },
  times: { flexDirection: 'row', justifyContent: 'space-between' },
  time: { color: colors.textSecondary, fontSize: 12, fontVariant: ['tabular-nums'] },
  controls: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', paddingTop: 4 },
}));
