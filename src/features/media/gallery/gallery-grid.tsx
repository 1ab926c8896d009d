import Feather from '@expo/vector-icons/Feather';
import { memo } from 'react';
import {
  ActivityIndicator,
  FlatList,
  Pressable,
  StyleSheet,
  Text,
  useWindowDimensions,
  View,
} from 'react-native';
import { MediaPlayBadge } from '@/features/media/play-badge';
import type { GalleryItem } from '@/model/types/media';
import { ImageView } from '@/ui/image-view';
import { pressFade, pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { formatVideoDuration } from './gallery-texts';
import type { useGalleryPages } from './use-gallery-pages';

const COLUMNS = 3;
const GAP = 2;
/** Maximum width of the sheet, which fills narrower windows. */
export const MAX_SHEET_WIDTH = 640;

interface GalleryGridProps {
  gallery: ReturnType<typeof useGalleryPages>;
  /** Ids in the order of selection. */
  selection: string[];
  onToggle(id: string): void;
  onPickCamera(): void;
  /** Opens the system's own picker if the gallery cannot be read, or only in part. */
  onOpenSystemPicker(): void;
  /** Height of the controls that cover the end of the grid. */
  bottomInset: number;
}

/** The device's photos and videos, after a tile that opens the camera. */
export function GalleryGrid({ gallery, selection, onToggle, bottomInset, ...props }: GalleryGridProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const window = useWindowDimensions();
  if (gallery.status === 'loading') {
    return <ActivityIndicator style={styles.spinner} size="large" color={colors.accent} />;
  }
  if (gallery.status === 'unavailable')
    return <GalleryUnavailable onOpenSystemPicker={props.onOpenSystemPicker} />;
  const renderFooter = () => {
    if (gallery.isLoadingMore) return <ActivityIndicator style={styles.footer} color={colors.accent} />;
    if (gallery.hasFullAccess) return undefined;
    return (
      <View style={[styles.footer, styles.partialAccess]}>
        <SystemPickerButton onPress={props.onOpenSystemPicker} />
      </View>
    );
  };
  const tileSize = Math.floor((Math.min(window.width, MAX_SHEET_WIDTH) - GAP * (COLUMNS - 1)) / COLUMNS);
  return (
    <FlatList<GalleryItem | null>
      data={[/* camera */ null, ...gallery.items]}
      keyExtractor={(item) => item?.id ?? 'camera'}
      extraData={selection}
      numColumns={COLUMNS}
      columnWrapperStyle={styles.row}
      contentContainerStyle={{ paddingBottom: bottomInset }}
      keyboardShouldPersistTaps="always"
      initialNumToRender={7}
      windowSize={7}
      getItemLayout={(_data, index) => ({ length: tileSize + GAP, offset: (tileSize + GAP) * index, index })}
      onEndReachedThreshold={0.6}
      onEndReached={() => void gallery.loadMore()}
      ListFooterComponent={renderFooter()}
      renderItem={({ item }) =>
        item ? (
          <MediaTile
            item={item}
            tileSize={tileSize}
            selectionNumber={selection.indexOf(item.id) + 1}
            onToggle={onToggle}
          />
        ) : (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel="Камера"
            style={pressFill([styles.camera, { width: tileSize, height: tileSize }], colors.fillSubtle)}
            onPress={props.onPickCamera}
          >
            <Feather name="camera" size={30} color={colors.textSecondary} />
          </Pressable>
        )
      }
    />
  );
}

interface MediaTileProps {
  item: GalleryItem;
  tileSize: number;
  /** Position in the selection, from 1; 0 if not selected. */
  selectionNumber: number;
  onToggle(id: string): void;
}

const MediaTile = memo(function MediaTile({ item, tileSize, selectionNumber, onToggle }: MediaTileProps) {
  const styles = useStyles();
  const isVideo = item.kind === 'video';
  return (
    <Pressable
      accessibilityRole="checkbox"
      aria-checked={selectionNumber > 0}
      accessibilityLabel={`${isVideo ? 'Видео' : 'Фото'} ${item.name}`}
      style={[styles.tile, { width: tileSize, height: tileSize }]}
      onPress={() => onToggle(item.id)}
    >
      <ImageView uri={item.uri} recyclingKey={item.id} />
      {isVideo ? (
        <View style={styles.video}>
          <MediaPlayBadge size={20} />
          {item.durationSeconds ? (
            <Text style={styles.duration}>{formatVideoDuration(item.durationSeconds)}</Text>
          ) : null}
        </View>
      ) : null}
      {selectionNumber > 0 ? <View style={styles.shade} /> : null}
      <View style={[styles.ring, selectionNumber > 0 && styles.selected]}>
        {selectionNumber > 0 ? <Text style={styles.selectionNumber}>{selectionNumber}</Text> : null}
      </View>
    </Pressable>
  );
});

function GalleryUnavailable({ onOpenSystemPicker }: { onOpenSystemPicker(): void }) {
  const styles = useStyles();
  return (
    <View style={styles.unavailable}>
      <Text style={styles.unavailableText}>Нет доступа к галерее</Text>
      <SystemPickerButton onPress={onOpenSystemPicker} />
    </View>
  );
}

function SystemPickerButton({ onPress }: { onPress(): void }) {
  const styles = useStyles();
  return (
    <Pressable accessibilityRole="button" style={pressFade(styles.systemPicker)} onPress={onPress}>
      <Text style={styles.systemPickerText}>Выбрать через систему</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  spinner: { flex: 1 },
  row: { gap: GAP, marginBottom: GAP },
  footer: { padding: 16 },
  partialAccess: { alignItems: 'center' },
  camera: { alignItems: 'center', justifyContent: 'center', backgroundColor: colors.searchField },
  tile: { overflow: 'hidden', backgroundColor: colors.searchField },
  video: {
    position: 'absolute',
    left: 4,
    bottom: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingRight: 6,
    borderRadius: 10,
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
  duration: { color: '#FFFFFF', fontSize: 12, lineHeight: 20, fontWeight: '600' },
  shade: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0,0,0,0.35)' },
  ring: {
    position: 'absolute',
    top: 6,
    right: 6,
    width: 24,
    height: 24,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderColor: '#FFFFFF',
    borderRadius: 12,
  },
  selected: { backgroundColor: colors.accent },
  selectionNumber: { color: colors.onAccent, fontSize: 12, lineHeight: 16, fontWeight: '700' },
  unavailable: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 16, padding: 24 },
  unavailableText: { color: colors.textSecondary, fontSize: 15 },
  systemPicker: {
    paddingHorizontal: 20,
    paddingVertical: 12,
    borderRadius: 22,
    backgroundColor: colors.accent,
  },
  systemPickerText: { color: colors.onAccent, fontSize: 15, fontWeight: '600' },
}));
