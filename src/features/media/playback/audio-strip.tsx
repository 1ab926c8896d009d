import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { formatPlaybackTime } from '@/model/playback-time';
import { useAudioPlaybackStore } from '@/store/audio-playback-store';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Control, LoopControl, PlayControl, ShuffleControl, SkipControl } from './player-controls';
import { ProgressTrack } from './progress-track';

/** The current song or voice message, in one row. */
export function AudioStrip() {
  const styles = useStyles();
  const { colors } = useTheme();
  const isSong = useAudioPlaybackStore(({ session }) => session !== null && !session.isVoice);
  const hasOtherSongs = useAudioPlaybackStore(({ playlist }) => playlist.length > 1) && isSong;
  const [preview, setPreview] = useState<number | null>(null);
  return (
    <View style={styles.strip}>
      <View style={styles.row}>
        <PlayControl size={20} color={colors.accent} />
        {hasOtherSongs ? (
          <>
            <SkipControl direction={-1} size={18} />
            <SkipControl direction={1} size={18} />
          </>
        ) : null}
        <Texts preview={preview} />
        {hasOtherSongs ? <ShuffleControl size={16} /> : null}
        {isSong ? <LoopControl size={16} /> : null}
        <RateChip />
        <Control label="Закрыть" onPress={() => useAudioPlaybackStore.getState().dismiss()}>
          <Feather name="x" size={18} color={colors.textSecondary} />
        </Control>
      </View>
      <ProgressTrack preview={preview} onPreview={setPreview} />
    </View>
  );
}

/** Re-renders at most once a second. */
function Texts({ preview }: { preview: number | null }) {
  const styles = useStyles();
  const title = useAudioPlaybackStore(({ session }) => session?.title);
  const subtitle = useAudioPlaybackStore(({ session, currentTime, duration }) => {
    if (!session || duration === 0) return session?.subtitle;
    const elapsed = preview === null ? currentTime : preview * duration;
    return `${session.subtitle}  ${formatPlaybackTime(elapsed)} / ${formatPlaybackTime(duration)}`.trimStart();
  });
  const hasPlaylist = useAudioPlaybackStore(
    ({ session, playlist }) => !session?.isVoice && playlist.length > 0,
  );
  return (
    <Pressable
      style={pressFade(styles.texts)}
      disabled={!hasPlaylist}
      onPress={() => useAudioPlaybackStore.getState().setPlaylistOpen(true)}
      accessibilityRole="button"
      accessibilityLabel="Плейлист"
    >
      <Text style={styles.title} numberOfLines={1}>
        {title}
      </Text>
      <Text style={styles.subtitle} numberOfLines={1}>
        {subtitle}
      </Text>
    </Pressable>
  );
}

function RateChip() {
  const styles = useStyles();
  const rate = useAudioPlaybackStore((state) => state.rate);
  return (
    <Pressable
      style={pressFade(styles.rate)}
      onPress={() => useAudioPlaybackStore.getState().cycleRate()}
      accessibilityRole="button"
      accessibilityLabel="Скорость"
    >
      <Text style={styles.rateText}>{rate}×</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  strip: {
    flex: 1,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
    backgroundColor: colors.surface,
  },
  row: { flex: 1, flexDirection: 'row', alignItems: 'center', paddingHorizontal: 8 },
  texts: { flex: 1, minWidth: 0, paddingHorizontal: 6 },
  title: { color: colors.text, fontSize: 14, lineHeight: 18, fontWeight: '600' },
  subtitle: { color: colors.textSecondary, fontSize: 12, lineHeight: 16, fontVariant: ['tabular-nums'] },
  rate: {
    minWidth: 36,
    marginHorizontal: 4,
    paddingHorizontal: 6,
    paddingVertical: 2,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 8,
  },
  rateText: { color: colors.text, fontSize: 12, lineHeight: 16, fontWeight: '600', textAlign: 'center' },
}));
