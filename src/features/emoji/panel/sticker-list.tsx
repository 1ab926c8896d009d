import { useRouter } from 'expo-router';
import { type Ref, useImperativeHandle, useRef, useState } from 'react';
import { ActivityIndicator, FlatList, type ListViewToken, Text, View } from 'react-native';
import type { StickerLink } from '@/model/contents/sticker';
import { IconButton } from '@/ui/icon-button';
import { SHOW_DESKTOP_SCROLLBAR } from '@/ui/scroll-helpers';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { StickerSkeleton } from '../stickers/sticker-skeleton';
import { StickerVisibilityContext, useStickerVisibilityController } from '../stickers/sticker-visibility';
import { PanelPlaceholder } from './panel-placeholder';
import {
  entryHeight,
  SIDE_PADDING,
  SKELETON_ROWS,
  type StickerGrid,
  type StickerListEntry,
} from './sticker-entries';
import { StickerRow } from './sticker-row';
import { type ListDragHandlers, useListDragEvents } from './use-list-drag-events';

export interface StickerListHandle {
  jumpTo(section: string): void;
}

interface StickerListProps extends ListDragHandlers {
  ref: Ref<StickerListHandle>;
  entries: StickerListEntry[];
  grid: StickerGrid;
  bottomPad?: number;
  onSelect(sticker: StickerLink): void;
  onPreview(sticker: StickerLink): void;
  onScrollY(offset: number): void;
  /** Called when another section scrolls to the top. */
  onSectionChange(section: string): void;
  onClearRecent(): void;
}

export function StickerList(props: StickerListProps) {
  const {
    ref,
    entries,
    grid,
    bottomPad = 0,
    onSelect,
    onPreview,
    onScrollY,
    onSectionChange,
    onClearRecent,
  } = props;
  const list = useRef<FlatList<StickerListEntry>>(null);
  const { cell } = grid;
  const visibility = useStickerVisibilityController();
  const dragHandlers = useListDragEvents(props);
  const offsets = entryOffsets(entries, cell);
  // FlatList does not accept a new listener after its first render.
  const [handleViewableItems] = useState(() => ({ viewableItems }: { viewableItems: ListViewToken[] }) => {
    const section = viewableItems[0]?.item.section as string | undefined;
    if (section) onSectionChange(section);
  });

  useImperativeHandle(ref, () => ({
    jumpTo(section) {
      const index = entries.findIndex((entry) => entry.kind === 'header' && entry.section === section);
      if (index >= 0) list.current?.scrollToIndex({ index, animated: true });
    },
  }));

  return (
    <StickerVisibilityContext value={visibility.ctx}>
      <FlatList
        {...dragHandlers}
        ref={list}
        data={entries}
        keyExtractor={({ key }) => key}
        renderItem={({ item }) =>
          item.kind === 'row' ? (
            <StickerRow
              stickers={item.stickers}
              create={item.create}
              cell={cell}
              onSelect={onSelect}
              onPreview={onPreview}
            />
          ) : (
            <View style={{ height: entryHeight(item, cell), justifyContent: 'center' }}>
              <EntryView entry={item} grid={grid} onClearRecent={onClearRecent} />
            </View>
          )
        }
        getItemLayout={(_, index) => ({
          index,
          offset: offsets[index] ?? 0,
          length: (offsets[index + 1] ?? 0) - (offsets[index] ?? 0),
        })}
        style={{ flex: 1, marginTop: 6 }}
        contentContainerStyle={{ paddingHorizontal: SIDE_PADDING, paddingBottom: bottomPad }}
        keyboardShouldPersistTaps="handled"
        nestedScrollEnabled
        showsVerticalScrollIndicator={SHOW_DESKTOP_SCROLLBAR}
        initialNumToRender={6}
        maxToRenderPerBatch={4}
        updateCellsBatchingPeriod={40}
        windowSize={3}
        viewabilityConfig={VIEWABILITY}
        onViewableItemsChanged={handleViewableItems}
        scrollEventThrottle={32}
        onScroll={({ nativeEvent }) => {
          visibility.notify();
          onScrollY(nativeEvent.contentOffset.y);
        }}
        onContentSizeChange={visibility.notify}
      />
    </StickerVisibilityContext>
  );
}

const VIEWABILITY = { itemVisiblePercentThreshold: 10 };

/** Returns the offset of each entry, and the end of the last one. */
function entryOffsets(entries: StickerListEntry[], cell: number): number[] {
  const offsets = [0];
  for (const entry of entries) offsets.push((offsets.at(-1) ?? 0) + entryHeight(entry, cell));
  return offsets;
}

interface EntryViewProps {
  entry: Exclude<StickerListEntry, { kind: 'row' }>;
  grid: StickerGrid;
  onClearRecent(): void;
}

function EntryView({ entry, grid, onClearRecent }: EntryViewProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const router = useRouter();
  switch (entry.kind) {
    case 'header':
      return (
        <View style={styles.header}>
          <Text style={styles.title} accessibilityRole="header" numberOfLines={1}>
            {entry.title}
          </Text>
          {entry.clearable ? (
            <IconButton
              icon="x"
              size={18}
              color={colors.textSecondary}
              hitSlop={8}
              label="Очистить недавние"
              onPress={onClearRecent}
            />
          ) : null}
        </View>
      );
    case 'label':
      return <Text style={styles.label}>{entry.text}</Text>;
    case 'spinner':
      return <ActivityIndicator />;
    case 'text':
      return (
        <PanelPlaceholder
          text={entry.text}
          onPress={entry.opensPackSettings ? () => router.push('/stickers/settings') : undefined}
        />
      );
    case 'skeleton':
      return (
        <View style={styles.skeleton}>
          {Array.from({ length: SKELETON_ROWS * grid.columns }, (_, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: all placeholders are the same
            <View key={index} style={{ width: grid.cell, height: grid.cell }}>
              <StickerSkeleton />
            </View>
          ))}
        </View>
      );
  }
}

const useStyles = makeStyles((colors) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: 8,
  },
  title: { flexShrink: 1, color: colors.text, fontSize: 15, fontWeight: '600' },
  label: { paddingHorizontal: 8, color: colors.textSecondary, fontSize: 14, fontWeight: '600' },
  skeleton: { flexDirection: 'row', flexWrap: 'wrap' },
}));
