import type { ReactNode } from 'react';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { stickerFileUrl } from '@/api/stickers-api';
import type { StickerPack } from '@/model/types/stickers';
import { pressFade } from '@/ui/press-fill';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { StickerImage, StickerSkeleton } from '../stickers/sticker-image';
import { stickerCountText } from './pack-texts';

/** Positions of the stickers that preview a pack. */
const SLOTS = [0, 1, 2, 3, 4];

interface CatalogEntryProps {
  pack: StickerPack;
  isBusy: boolean;
  onAdd(): void;
}

/** A public pack with its first stickers. */
export function CatalogEntry({ pack, isBusy, onAdd }: CatalogEntryProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <EntryLayout
      texts={
        <>
          <Text style={styles.title} numberOfLines={1}>
            {pack.title}
          </Text>
          <Text style={styles.count}>{stickerCountText(pack.stickerCount)}</Text>
        </>
      }
      button={
        <Pressable
          style={pressFade(styles.add)}
          onPress={onAdd}
          disabled={isBusy}
          accessibilityRole="button"
          accessibilityLabel="Добавить"
        >
          {isBusy ? (
            <ActivityIndicator size="small" color={colors.onAccent} />
          ) : (
            <Text style={styles.addLabel}>Добавить</Text>
          )}
        </Pressable>
      }
      stickers={pack.stickers.slice(0, SLOTS.length).map(({ id, mime }) => (
        <View key={id} style={styles.cell}>
          <StickerImage uri={stickerFileUrl(id)} mime={mime} style={styles.sticker} />
        </View>
      ))}
    />
  );
}

/** Shown until the first packs have loaded. */
export function CatalogPlaceholder() {
  const styles = useStyles();
  return (
    <EntryLayout
      texts={
        <>
          <SkeletonBar width="55%" height={16} style={styles.titleBar} />
          <SkeletonBar width="30%" height={12} style={styles.countBar} />
        </>
      }
      button={<SkeletonBar width={88} height={32} />}
      stickers={SLOTS.map((slot) => (
        <View key={slot} style={styles.cell}>
          <View style={styles.sticker}>
            <StickerSkeleton />
          </View>
        </View>
      ))}
    />
  );
}

type EntryLayoutProps = Record<'texts' | 'button' | 'stickers', ReactNode>;

function EntryLayout({ texts, button, stickers }: EntryLayoutProps) {
  const styles = useStyles();
  return (
    <View style={styles.entry}>
      <View style={styles.head}>
        <View style={styles.texts}>{texts}</View>
        {button}
      </View>
      <View style={styles.stickers}>{stickers}</View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  entry: { paddingHorizontal: 16, paddingVertical: 10, gap: 8 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  texts: { flex: 1, minWidth: 0 },
  title: { color: colors.text, fontSize: 16, lineHeight: 22, fontWeight: '600' },
  count: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
  titleBar: { marginVertical: 3 },
  countBar: { marginVertical: 3 },
  add: {
    width: 88,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 16,
    backgroundColor: colors.accent,
  },
  addLabel: { color: colors.onAccent, fontSize: 14, lineHeight: 18, fontWeight: '600' },
  stickers: { flexDirection: 'row' },
  cell: { flexGrow: 1, flexBasis: 62, maxWidth: '20%', alignItems: 'center' },
  sticker: { width: 62, height: 62 },
}));
