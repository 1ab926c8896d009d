import Feather from '@expo/vector-icons/Feather';
import { useDeferredValue } from 'react';
import { type LayoutChangeEvent, Pressable, Text, View } from 'react-native';
import { AttachmentImage, type ImageGallery } from '@/features/media/image';
import { isImageAttachment, isVideoAttachment, type MessageAttachment } from '@/model/contents/attachments';
import { formatPlaybackTime } from '@/model/playback-time';
import type { SharedMediaEntry } from '@/model/types/groups';
import { useVideoViewerStore } from '@/store/viewer-stores';
import { ImageView } from '@/ui/image-view';
import { MediaBlurPlaceholder } from '@/ui/media-blur-placeholder';
import { makeStyles } from '@/ui/theme/make-styles';
import { GRID_GAP, getGrid } from './grid';
import { SelectableItem, selectOnLongPress } from './selectable-item';

/** Rows of the first render. The others are rendered right after it. */
const INITIAL_ROWS = 6;

interface MediaGridProps {
  items: readonly SharedMediaEntry[];
  width: number;
  trackRow(firstItem: SharedMediaEntry): (event: LayoutChangeEvent) => void;
}

export function MediaGrid({ items, width, trackRow }: MediaGridProps) {
  const styles = useStyles();
  const { columns, side } = getGrid(width);
  const renderedItems = useDeferredValue(items, items.slice(0, INITIAL_ROWS * columns));
  const rows = Array.from({ length: Math.ceil(renderedItems.length / columns) }, (_, index) =>
    renderedItems.slice(index * columns, (index + 1) * columns),
  );
  const gallery = (): ImageGallery => {
    const attachments = items.flatMap(({ attachment }) =>
      attachment && isImageAttachment(attachment) ? attachment : [],
    );
    return { attachments, actionsByAttachment: attachments.map(() => null) };
  };
  return rows.map((row) => (
    <View key={row[0]!.key} style={styles.row} onLayout={trackRow(row[0]!)}>
      {row.map((item) => (
        <SelectableItem key={item.key} item={item}>
          {isVideoAttachment(item.attachment!) ? (
            <VideoTile
              attachment={item.attachment!}
              size={side}
              onLongPress={() => selectOnLongPress(item)}
            />
          ) : (
            <AttachmentImage
              attachment={item.attachment!}
              gallery={gallery}
              size={side}
              radius={0}
              onLongPress={() => selectOnLongPress(item)}
            />
          )}
        </SelectableItem>
      ))}
    </View>
  ));
}

interface VideoTileProps {
  attachment: MessageAttachment;
  size: number;
  onLongPress(): void;
}

function VideoTile({ attachment, size, onLongPress }: VideoTileProps) {
  const styles = useStyles();
  const { attachmentId, thumb, poster, durationSeconds } = attachment;
  return (
    <Pressable
      style={{ width: size, height: size, overflow: 'hidden' }}
      accessibilityRole="button"
      accessibilityLabel="Видео"
      onPress={() => useVideoViewerStore.getState().open(attachment)}
      onLongPress={onLongPress}
    >
      {poster ? (
        <ImageView uri={`data:image/jpeg;base64,${poster}`} recyclingKey={attachmentId} />
      ) : (
        <MediaBlurPlaceholder seed={attachmentId} thumb={thumb} />
      )}
      <View style={styles.badge}>
        <Feather name="play" size={11} color="#FFFFFF" />
        {durationSeconds ? (
          <Text style={styles.duration}>{formatPlaybackTime(Math.round(durationSeconds))}</Text>
        ) : null}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(() => ({
  row: { flexDirection: 'row', gap: GRID_GAP, paddingBottom: GRID_GAP },
  badge: {
    position: 'absolute',
    left: 4,
    bottom: 4,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    paddingHorizontal: 6,
    paddingVertical: 3,
    borderRadius: 8,
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
  duration: { color: '#FFFFFF', fontSize: 11, lineHeight: 14, fontWeight: '700' },
}));
