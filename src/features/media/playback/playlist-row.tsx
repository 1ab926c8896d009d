import Feather from '@expo/vector-icons/Feather';
import { Image } from 'expo-image';
import { Pressable, Text, View } from 'react-native';
import type { MessageAttachment } from '@/model/contents/attachments';
import { getAudioController, useAudioPlaybackStore } from '@/store/audio-playback-store';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { MediaPlayBadge } from '../play-badge';
import { playTrack, songCoverOf, songTitleOf } from './tracks';

interface PlaylistRowProps {
  track: MessageAttachment;
  isSelected: boolean;
  /** A tap selects the song instead of playing it. */
  isSelecting: boolean;
  onToggle(): void;
}

export function PlaylistRow({ track, isSelected, isSelecting, onToggle }: PlaylistRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isCurrent = useAudioPlaybackStore(({ session }) => session?.attachmentId === track.attachmentId);
  const isPlaying = useAudioPlaybackStore((state) => state.isPlaying) && isCurrent;
  const handlePress = () => {
    if (isSelecting) onToggle();
    else if (isCurrent) getAudioController()?.toggle();
    else void playTrack(track);
  };
  return (
    <Pressable
      style={pressFill([styles.row, isSelected && styles.selected], colors.surfaceElevated)}
      onPress={handlePress}
      onLongPress={() => {
        if (!isSelected) onToggle();
      }}
      delayLongPress={400}
      accessibilityRole="button"
      accessibilityState={{ selected: isSelected }}
    >
      <View>
        <SongCover track={track} />
        <View style={styles.badge}>
          <MediaPlayBadge icon={isPlaying ? 'pause' : 'play'} size={28} />
        </View>
        {isSelected ? (
          <View style={styles.check}>
            <Feather name="check" size={12} color={colors.onAccent} />
          </View>
        ) : null}
      </View>
      <SongTexts track={track} isCurrent={isCurrent} />
    </Pressable>
  );
}

export function SongCover({ track }: { track: MessageAttachment }) {
  const styles = useStyles();
  const cover = songCoverOf(track);
  return (
    <View style={styles.cover}>{cover ? <Image source={cover} style={styles.coverImage} /> : null}</View>
  );
}

export function SongTexts({ track, isCurrent }: { track: MessageAttachment; isCurrent?: boolean }) {
  const styles = useStyles();
  return (
    <View style={styles.texts}>
      <Text style={[styles.title, isCurrent && styles.current]} numberOfLines={1}>
        {track.audioTitle || songTitleOf(track)}
      </Text>
      {track.audioArtist ? (
        <Text style={styles.artist} numberOfLines={1}>
          {track.audioArtist}
        </Text>
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 6 },
  selected: { backgroundColor: colors.surfaceElevated },
  cover: { width: 48, height: 48, overflow: 'hidden', borderRadius: 10, backgroundColor: colors.accent },
  coverImage: { width: 48, height: 48 },
  badge: { position: 'absolute', top: 10, left: 10 },
  check: {
    position: 'absolute',
    right: -4,
    bottom: -4,
    width: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: colors.surface,
    borderRadius: 10,
    backgroundColor: colors.accent,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  title: { color: colors.text, fontSize: 15, lineHeight: 20 },
  current: { color: colors.accent, fontWeight: '700' },
  artist: { color: colors.textSecondary, fontSize: 13, lineHeight: 17 },
}));
