import Feather from '@expo/vector-icons/Feather';
import { StyleSheet, Text, View } from 'react-native';
import { ImageView } from '@/ui/image-view';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CircularProgress } from '../circular-progress';
import { MediaPlayBadge } from '../play-badge';
import { songCoverOf, songTitleOf } from '../playback/tracks';
import { PressableOverlay } from '../pressable-overlay';
import type { AttachmentFileState } from '../use-attachment-file';
import type { AttachmentAudioProps } from './attachment-audio-props';
import { formatSongTime } from './format-audio-time';
import { useAudioFile, usePlayback, usePlaybackToggle } from './use-playback';
import { useSongDuration, useSongTags } from './use-song-details';

export function Song({
  attachment,
  own,
  selectionMode,
  onToggleSelect,
  last,
  ...props
}: AttachmentAudioProps) {
  const styles = useStyles();
  const file = useAudioFile(attachment);
  const playback = usePlayback(attachment);
  const tags = useSongTags(attachment, file.uri);
  const measuredDuration = useSongDuration(attachment, file.uri);
  const { isCurrent, isPlaying, position, duration } = playback;
  const total = duration || measuredDuration;

  const title = songTitleOf({
    name: attachment.name,
    audioTitle: attachment.audioTitle || (tags?.title ?? undefined),
    audioArtist: attachment.audioArtist || (tags?.artist ?? undefined),
  });
  const cover = songCoverOf(attachment) ?? tags?.cover ?? null;
  const play = usePlaybackToggle(attachment, file, {
    title,
    subtitle: '',
    artworkUrl: cover ?? props.senderAvatarUri ?? null,
    isVoice: false,
  });
  const playedFraction = duration > 0 ? Math.min(1, position / duration) : 0;
  const playedPercent = Math.round(playedFraction * 100);
  const hasProgressBar = isCurrent && total > 0;
  return (
    <View style={[styles.card, last && styles.last]}>
      <PressableOverlay
        label={`${isPlaying ? 'Пауза' : 'Слушать'}: ${title}`}
        onPress={selectionMode ? onToggleSelect : play}
        onLongPress={props.onLongPress}
      />
      <Cover
        uri={cover}
        file={file}
        isPlaying={isPlaying}
        own={own}
        onCancel={selectionMode ? onToggleSelect : file.cancel}
      />
      <View style={styles.texts} pointerEvents="none">
        <Text style={[styles.title, own && styles.ownTitle]} numberOfLines={1}>
          {title}
        </Text>
        <View style={[styles.track, own && styles.ownTrack, !hasProgressBar && styles.hidden]}>
          <View style={[styles.played, own && styles.ownPlayed, { width: `${playedPercent}%` }]} />
        </View>
        <Text
          style={[
            styles.time,
            own && styles.ownTime,
            last && (own ? styles.besideTicks : styles.besideClock),
          ]}
          numberOfLines={1}
        >
          {formatSongTime(playback, total, attachment)}
        </Text>
      </View>
    </View>
  );
}

interface CoverProps {
  uri: string | null;
  file: AttachmentFileState;
  isPlaying: boolean;
  own: boolean;
  onCancel?(): void;
}

function Cover({ uri, file: { status, isStopped, progress }, isPlaying, own, onCancel }: CoverProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const isDownloading = status === 'downloading';
  return (
    <View pointerEvents={isDownloading ? 'box-none' : 'none'}>
      <View style={[styles.cover, own && styles.ownCover]} pointerEvents="none">
        {uri ? (
          <ImageView uri={uri} />
        ) : (
          <Feather
            name="music"
            size={24}
            color={own ? colors.bubbleOwnAccent : colors.accent}
            style={styles.note}
          />
        )}
      </View>
      <View style={styles.overCover} pointerEvents={isDownloading ? 'box-none' : 'none'}>
        {isDownloading ? (
          <View style={styles.ring}>
            <CircularProgress progress={progress} trackColor="rgba(255,255,255,0.35)" onPress={onCancel} />
          </View>
        ) : (
          <MediaPlayBadge icon={isPlaying ? 'pause' : 'play'} size={40} />
        )}
      </View>
      {isStopped || status === 'missing' ? (
        <View style={styles.badge}>
          <Feather name={isStopped ? 'refresh-cw' : 'arrow-down'} size={12} color={colors.onAccent} />
        </View>
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  card: { flexDirection: 'row', alignItems: 'center', gap: 10, marginBottom: 4 },
  last: { paddingBottom: 5, marginBottom: -22 }, // the message time is beside it
  cover: {
    width: 56,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 14,
    backgroundColor: colors.fillSubtle,
  },
  ownCover: { backgroundColor: colors.bubbleOwnFill },
  note: { opacity: 0.4 },
  ring: { borderRadius: 20, backgroundColor: 'rgba(0,0,0,0.45)' },
  overCover: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  badge: {
    position: 'absolute',
    right: -4,
    bottom: -4,
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 11,
    backgroundColor: colors.accent,
  },
  texts: { flex: 1, gap: 4 },
  title: { color: colors.bubbleOtherText, fontSize: 14, fontWeight: '600' },
  ownTitle: { color: colors.bubbleOwnText },
  track: {
    width: '88%',
    height: 3,
    overflow: 'hidden',
    borderRadius: 1.5,
    backgroundColor: colors.border,
  },
  ownTrack: { backgroundColor: colors.bubbleOwnTrack },
  hidden: { opacity: 0 },
  played: { height: 3, backgroundColor: colors.accent },
  ownPlayed: { backgroundColor: colors.bubbleOwnAccent },
  time: { color: colors.textSecondary, fontSize: 12 },
  ownTime: { color: colors.bubbleOwnMeta },
  besideClock: { paddingRight: 34 },
  besideTicks: { paddingRight: 56 },
}));
