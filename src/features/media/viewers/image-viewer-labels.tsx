import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { MediaViewerActions } from '@/model/types/media';
import { makeStyles } from '@/ui/theme/make-styles';

const MAX_REACTIONS = 3;

export function PageCount({ index, count }: { index: number; count: number }) {
  const { top } = useSafeAreaInsets();
  return (
    <View style={[styles.page, { top: top + 64 }]}>
      <Text style={styles.pageText}>
        {index + 1} / {count}
      </Text>
    </View>
  );
}

export function ImageCaption({ text }: { text: string }) {
  const { bottom } = useSafeAreaInsets();
  return (
    <View style={[styles.caption, { paddingBottom: bottom + 16 }]}>
      <Text style={styles.captionText}>{text}</Text>
    </View>
  );
}

/** Reactions to one of several images, placed directly above the parent element, whatever its height. */
export function ImageReactions({ reactions }: { reactions: MediaViewerActions['imageReactions'] }) {
  const themed = useStyles();
  return (
    <View style={styles.reactions}>
      {reactions?.slice(0, MAX_REACTIONS).map(({ emoji, count, isOwn }) => (
        <View key={emoji} style={[themed.reaction, isOwn && themed.ownReaction]}>
          <Text style={styles.emoji}>{emoji}</Text>
          {count > 1 ? <Text style={[themed.count, isOwn && themed.ownCount]}>{count}</Text> : null}
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  page: {
    position: 'absolute',
    alignSelf: 'center',
    paddingHorizontal: 10,
    paddingVertical: 4,
    borderRadius: 12,
    backgroundColor: 'rgba(0,0,0,0.6)',
    pointerEvents: 'none',
  },
  pageText: { color: '#FFFFFF', fontSize: 13, lineHeight: 17, fontVariant: ['tabular-nums'] },
  caption: {
    paddingTop: 14,
    paddingHorizontal: 20,
    backgroundColor: 'rgba(0,0,0,0.72)',
    pointerEvents: 'none',
  },
  captionText: { color: '#FFFFFF', fontSize: 15, lineHeight: 20, textAlign: 'center' },
  reactions: {
    position: 'absolute',
    left: 16,
    bottom: '100%',
    flexDirection: 'row',
    gap: 6,
    marginBottom: 12,
    pointerEvents: 'none',
  },
  emoji: { fontSize: 15, lineHeight: 20 },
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
  count: { color: colors.bubbleOtherText, fontSize: 12, fontWeight: '700' },
  ownCount: { color: colors.onAccent },
}));
