import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { MediaViewerActions } from '@/model/types/media';
import { makeStyles } from '@/ui/theme/make-styles';

const SHOWN_REACTIONS = 3;

interface PictureNotesProps {
  actions: MediaViewerActions | null;
  index: number;
  count: number;
}

/** What lies on the picture to be read. */
export function PictureNotes({ actions, index, count }: PictureNotesProps) {
  const themed = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const { caption, onReact, imageReactions = [] } = actions ?? {};
  return (
    <View style={styles.layer}>
      {caption && !onReact ? (
        <View style={[styles.caption, { paddingBottom: bottom + 16 }]}>
          <Text style={styles.captionText}>{caption}</Text>
        </View>
      ) : null}
      <View style={[styles.reactions, { bottom: bottom + 92 }]}>
        {imageReactions.slice(0, SHOWN_REACTIONS).map(({ emoji, count: times, isOwn }) => (
          <View key={emoji} style={[themed.reaction, isOwn && themed.ownReaction]}>
            <Text style={styles.emoji}>{emoji}</Text>
            {times > 1 ? <Text style={[themed.times, isOwn && themed.ownTimes]}>{times}</Text> : null}
          </View>
        ))}
      </View>
      {count > 1 ? (
        <View style={[styles.page, { top: top + 64 }]}>
          <Text style={styles.pageText}>
            {index + 1} / {count}
          </Text>
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, pointerEvents: 'none' },
  caption: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    paddingTop: 14,
    paddingHorizontal: 20,
    backgroundColor: 'rgba(0,0,0,0.72)',
  },
  captionText: { color: '#FFFFFF', fontSize: 15, lineHeight: 20, textAlign: 'center' },
  reactions: { position: 'absolute', left: 16, flexDirection: 'row', gap: 6 },
  emoji: { fontSize: 15, lineHeight: 20 },
  page: {
    position: 'absolute',
    alignSelf: 'center',
    paddingHorizontal: 10,
    paddingVertical: 4,
    borderRadius: 12,
    backgroundColor: 'rgba(0,0,0,0.4)',
  },
  pageText: { color: '#FFFFFF', fontSize: 13, lineHeight: 17, fontVariant: ['tabular-nums'] },
});

const useStyles = makeStyles((colors) => ({
  reaction: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 8,
    paddingVertical: 3,
    borderRadius: 13,
    backgroundColor: colors.bubbleOther,
  },
  ownReaction: { backgroundColor: colors.accent },
  times: { color: colors.bubbleOtherText, fontSize: 12, fontWeight: '700' },
  ownTimes: { color: colors.onAccent },
}));
