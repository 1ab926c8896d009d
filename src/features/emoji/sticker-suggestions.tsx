import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import {
  FlatList,
  type ListViewToken,
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  Pressable,
  useWindowDimensions,
} from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import type { StickerLink } from '@/model/contents/sticker';
import { useStickersStore } from '@/store/stickers-store';
import { useEscapeKey } from '@/ui/back-press';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { isMouseDevice } from '@/ui/pointer';
import { makeStyles } from '@/ui/theme/make-styles';
import { useQuery } from '@/ui/use-query';
import { useStickerSuggestionsOpen } from './sticker-suggestions-open';
import { findGifStickers, findServerStickers } from './stickers/find-stickers';
import { StickerImage } from './stickers/sticker-image';
import { suggestStickers } from './suggested-stickers';

/** Debounces the search: a user who types fast replaces an emoji before it is searched for. */
const SUGGESTION_DELAY_MS = 250;
const SUGGESTION_COLUMNS = 5;
const COLLAPSED_ROWS = 2;
const EXPANDED_ROWS = 5;
/** Share of the window's height: wide windows have large cells, which must not cover the chat's header. */
const MAX_HEIGHT_FRACTION = 0.5;
const GRID_PADDING = 4;
const BORDER = 1;
/** Smaller offsets do not count as scrolling. */
const SCROLL_THRESHOLD_PX = 6;
const HEIGHT_ANIMATION = { duration: 180, easing: Easing.out(Easing.cubic) };

interface StickerSuggestionsProps {
  emoji: string;
  onSend(sticker: StickerLink): void;
}

/** Stickers for the single emoji in the composer, shown above it until the user closes them with Escape. */
export function StickerSuggestions({ emoji, onSend }: StickerSuggestionsProps) {
  const packs = useStickersStore((state) => state.packs);
  useEffect(() => void useStickersStore.getState().refresh(), []);
  const serverStickers = useStickerQuery(emoji, findServerStickers);
  const gifs = useStickerQuery(emoji, findGifStickers);
  const stickers = suggestStickers(emoji, packs, [...serverStickers, ...gifs]);
  const [closedFor, setClosedFor] = useState<string | null>(null);
  const isOpen = stickers.length > 0 && closedFor !== emoji;
  useEscapeKey(isOpen && isMouseDevice(), () => setClosedFor(emoji), /* keepsLayout */ false);
  if (!isOpen) return null;
  return <Panel emoji={emoji} stickers={stickers} onSend={onSend} />;
}

function useStickerQuery(emoji: string, find: (emoji: string) => Promise<StickerLink[]>): StickerLink[] {
  const { status, value } = useQuery(emoji, () => find(emoji), SUGGESTION_DELAY_MS);
  return status === 'success' && value ? value : [];
}

function Panel({ emoji, stickers, onSend }: StickerSuggestionsProps & { stickers: StickerLink[] }) {
  const styles = useStyles();
  const [width, setWidth] = useState(0);
  const cell = Math.floor((width - 2 * (BORDER + GRID_PADDING)) / SUGGESTION_COLUMNS);
  const { list, rows, onScroll } = useExpansion(emoji, stickers.length, cell);
  const [viewport, setViewport] = useState<{ viewableItems: ListViewToken[] } | null>(null);
  const visibleIds = viewport && new Set(viewport.viewableItems.map(({ item }) => item.id));

  const height = useSharedValue(0);
  const targetHeight = width > 0 ? rows * cell + 2 * (BORDER + GRID_PADDING) : 0;
  useEffect(() => height.set(withTiming(targetHeight, HEIGHT_ANIMATION)), [height, targetHeight]);
  const heightStyle = useAnimatedStyle(() => ({ height: height.get() }));

  useLayoutEffect(() => {
    useStickerSuggestionsOpen.setState({ open: true });
    return () => useStickerSuggestionsOpen.setState({ open: false });
  }, []);

  return (
    <Animated.View
      {...keepFocusOnPress}
      style={[styles.panel, heightStyle]}
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
    >
      {width > 0 ? (
        <FlatList
          key={emoji}
          ref={list}
          data={stickers}
          keyExtractor={({ id }) => id}
          numColumns={SUGGESTION_COLUMNS}
          contentContainerStyle={styles.grid}
          keyboardShouldPersistTaps="always"
          initialNumToRender={COLLAPSED_ROWS + 1}
          windowSize={2}
          extraData={viewport}
          onViewableItemsChanged={setViewport}
          scrollEventThrottle={16}
          onScroll={onScroll}
          renderItem={({ item }) => (
            <Pressable
              accessibilityRole="button"
              accessibilityLabel={`Стикер ${emoji}`}
              style={({ pressed }) => [styles.cell, { width: cell, height: cell }, pressed && styles.pressed]}
              onPress={() => onSend(item)}
            >
              <StickerImage
                uri={item.url}
                mime={item.mime}
                style={styles.sticker}
                autoPlay={!visibleIds || visibleIds.has(item.id)}
              />
            </Pressable>
          )}
        />
      ) : null}
    </Animated.View>
  );
}

/** Displays more rows once the user scrolls down, and fewer again after scrolling back to the top. */
function useExpansion(emoji: string, count: number, cell: number) {
  const list = useRef<FlatList<StickerLink>>(null);
  const { height: windowHeight } = useWindowDimensions();
  const [expandedFor, setExpandedFor] = useState<string | null>(null);
  const hasScrolledDown = useRef(false);
  const isExpanded = expandedFor === emoji;
  const maxVisibleRows = Math.max(1, Math.floor((windowHeight * MAX_HEIGHT_FRACTION) / cell));
  const limitRows = (limit: number) => Math.min(Math.ceil(count / SUGGESTION_COLUMNS), limit, maxVisibleRows);

  const onScroll = ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
    const { y } = nativeEvent.contentOffset;
    if (isExpanded) {
      if (y > SCROLL_THRESHOLD_PX) hasScrolledDown.current = true;
      else if (y <= 0 && hasScrolledDown.current) setExpandedFor(null);
    } else if (y > SCROLL_THRESHOLD_PX && limitRows(EXPANDED_ROWS) > limitRows(COLLAPSED_ROWS)) {
      hasScrolledDown.current = false;
      setExpandedFor(emoji);
      list.current?.scrollToOffset({ offset: 0, animated: false });
    }
  };
  return { list, rows: limitRows(isExpanded ? EXPANDED_ROWS : COLLAPSED_ROWS), onScroll };
}

const useStyles = makeStyles((colors) => ({
  panel: {
    overflow: 'hidden',
    borderRadius: 16,
    borderWidth: BORDER,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  grid: { padding: GRID_PADDING },
  cell: { padding: 4, borderRadius: 10 },
  pressed: { backgroundColor: colors.border },
  sticker: { flex: 1 },
}));
