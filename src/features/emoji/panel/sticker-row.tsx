import { useRouter } from 'expo-router';
import { memo } from 'react';
import { Pressable, Text, View } from 'react-native';
import type { StickerLink } from '@/model/contents/sticker';
import { MaterialCommunityIcons } from '@/ui/icon-sets';
import { suppressClickAfterPress } from '@/ui/suppress-click';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { StickerImage } from '../stickers/sticker-image';

const PREVIEW_DELAY_MS = 300;

interface StickerRowProps {
  stickers: StickerLink[];
  /** Starts with the tile for creating a sticker. */
  create?: boolean;
  /** Side length of a cell. */
  cell: number;
  onSelect(sticker: StickerLink): void;
  onPreview(sticker: StickerLink): void;
}

export const StickerRow = memo(function StickerRow(props: StickerRowProps) {
  const { stickers, create, cell, onSelect, onPreview } = props;
  const styles = useStyles();
  const size = { width: cell, height: cell };
  return (
    <View style={styles.row}>
      {create ? (
        <View style={[styles.cell, size]}>
          <CreateTile />
        </View>
      ) : null}
      {stickers.map((sticker) => (
        <Pressable
          key={sticker.id}
          accessibilityRole="button"
          accessibilityLabel={['Стикер', sticker.emojis].filter(Boolean).join(' ')}
          style={[styles.cell, size]}
          delayLongPress={PREVIEW_DELAY_MS}
          onPress={() => onSelect(sticker)}
          onLongPress={() => {
            suppressClickAfterPress(); // a click would close the preview again
            onPreview(sticker);
          }}
        >
          <StickerImage uri={sticker.url} mime={sticker.mime} style={styles.image} />
        </Pressable>
      ))}
    </View>
  );
});

function CreateTile() {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  return (
    <Pressable
      accessibilityRole="button"
      style={styles.create}
      onPress={() => router.push('/stickers/create')}
    >
      <MaterialCommunityIcons name="sticker-plus-outline" size={24} color={colors.textSecondary} />
      <Text style={styles.caption}>Создать</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row' },
  cell: { padding: 4 },
  image: { flex: 1 },
  create: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 2,
    borderRadius: 12,
    backgroundColor: colors.surfaceElevated,
  },
  caption: { color: colors.textSecondary, fontSize: 11 },
}));
