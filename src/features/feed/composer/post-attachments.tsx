import Feather from '@expo/vector-icons/Feather';
import { Image } from 'expo-image';
import { Text, View } from 'react-native';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import type { AttachmentKind } from '@/model/contents/attachments';
import type { GlyphName } from '@/ui/glyphs';
import { IconButton } from '@/ui/icon-button';
import { PillTabsScroller } from '@/ui/pill-tabs-scroller';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useFeedDraftStore } from './feed-draft-store';

const TILE_SIZE = 72;

/** The files and the poll attached to the post. */
export function PostAttachments() {
  const styles = useStyles();
  const staged = useFeedDraftStore((state) => state.staged);
  const poll = useFeedDraftStore((state) => state.poll);
  return (
    <>
      {staged.length > 0 ? (
        <PillTabsScroller keyboardShouldPersistTaps="always" contentContainerStyle={styles.tiles}>
          {staged.map((file, index) => (
            // The same file may have been attached twice.
            // biome-ignore lint/suspicious/noArrayIndexKey: tiles keep no state
            <Tile key={index} file={file} />
          ))}
        </PillTabsScroller>
      ) : null}
      {poll ? <PollChip question={poll.poll.question} /> : null}
    </>
  );
}

const ICONS: Partial<Record<AttachmentKind, GlyphName>> = {
  video: 'film',
  video_note: 'film',
  audio: 'music',
};

function Tile({ file }: { file: StagedAttachment }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { kind, uri, name } = file;
  return (
    <View style={styles.tile}>
      {kind === 'image' ? (
        <Image source={uri} style={styles.image} contentFit="cover" accessibilityLabel={name} />
      ) : (
        <View style={styles.file}>
          <Feather name={ICONS[kind] ?? 'file'} size={20} color={colors.accent} />
          <Text style={styles.name} numberOfLines={2}>
            {name}
          </Text>
        </View>
      )}
      <IconButton
        icon="x"
        size={12}
        color="#FFFFFF"
        hitSlop={6}
        keepsFocus
        style={styles.remove}
        label={`Убрать ${name}`}
        onPress={() => useFeedDraftStore.getState().unstage(file)}
      />
    </View>
  );
}

function PollChip({ question }: { question: string }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={styles.poll}>
      <Feather name="bar-chart-2" size={16} color={colors.accent} />
      <Text style={styles.question} numberOfLines={1}>
        {question}
      </Text>
      <IconButton
        icon="x"
        size={16}
        color={colors.textSecondary}
        keepsFocus
        hitSlop={10}
        label="Убрать опрос"
        onPress={() => useFeedDraftStore.getState().setPoll(null)}
      />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  tiles: { flexDirection: 'row', gap: 8 },
  tile: {
    width: TILE_SIZE,
    height: TILE_SIZE,
    overflow: 'hidden',
    borderRadius: 12,
    backgroundColor: colors.fillSubtle,
  },
  image: { width: TILE_SIZE, height: TILE_SIZE },
  file: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 4, padding: 6 },
  name: { color: colors.text, fontSize: 11, lineHeight: 14, textAlign: 'center' },
  remove: {
    position: 'absolute',
    top: 4,
    right: 4,
    width: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
    backgroundColor: 'rgba(0,0,0,0.6)',
  },
  poll: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 12,
    paddingVertical: 9,
    borderRadius: 12,
    backgroundColor: colors.fillSubtle,
  },
  question: { flex: 1, color: colors.text, fontSize: 14, lineHeight: 18 },
}));
