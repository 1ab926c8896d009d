import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ActivityIndicator, FlatList, Keyboard, type ScrollViewProps, Text, View } from 'react-native';
import { useStore } from 'zustand';
import type { GifResult } from '@/model/types/stickers';
import { onBackOnline } from '@/session/server-events';
import { loadRecentGifs } from '@/store/recent-gifs';
import { ListSearchField } from '@/ui/list-search-field';
import { makeStyles } from '@/ui/theme/make-styles';
import { GifAttribution } from './gif-attribution';
import { createGifResults } from './gif-results';
import { GifRowView } from './gif-row-view';
import { GIF_GAP, type GifRow, layoutRows } from './gif-rows';
import { PanelBottomFade } from './panel-bottom-fade';
import { PanelPlaceholder } from './panel-placeholder';
import type { PanelTabProps } from './panel-tab-props';
import { useListDragEvents } from './use-list-drag-events';
import { useMeasuredWidth } from './use-measured-width';

const SEARCH_DEBOUNCE_MS = 450;
/** Distance from the end of the list at which the next page is requested. */
const LOAD_MORE_DISTANCE = 400;

type GifEntry = { key: string; label: string } | { key: string; row: GifRow };

export function GifPicker(props: PanelTabProps<GifResult>) {
  const { onSelect, onScrollY, bottomPad = 0, bottomInset = 0, onSearchFocusChange } = props;
  const styles = useStyles();
  const [text, setText] = useState('');
  const [results] = useState(createGifResults);
  const { query, gifs } = useStore(results.store);
  const [recent, setRecent] = useState<GifResult[]>([]);
  const { width, measureProps } = useMeasuredWidth();
  const [height, setHeight] = useState(0);
  const scrollOffset = useRef(0);
  const dragHandlers = useListDragEvents(props);
  const entries = buildGifEntries(gifs, query === '' ? recent : [], width);

  useEffect(() => {
    void results.search('');
    void loadRecentGifs().then(setRecent);
    return onBackOnline(() => results.store.getState().hasFailed && results.retry());
  }, [results]);
  useEffect(() => {
    const timer = setTimeout(() => {
      if (text.trim() !== results.store.getState().query) void results.search(text.trim());
    }, SEARCH_DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [text, results]);
  const leaveSearch = useEffectEvent(() => onSearchFocusChange(false));
  useEffect(() => () => leaveSearch(), []);

  const loadMoreIfNear = (remaining: number) => {
    if (remaining < LOAD_MORE_DISTANCE) results.loadMore();
  };
  const loadMoreIfShort = useEffectEvent(() =>
    loadMoreIfNear(getTotalHeight(entries) - scrollOffset.current - height),
  );
  // A list that does not fill the view cannot be scrolled, so it loads more itself.
  // biome-ignore lint/correctness/useExhaustiveDependencies: anything that changes how much content is below
  useEffect(() => {
    if (width > 0 && height > 0) loadMoreIfShort();
  }, [gifs, width, height]);

  const select = (gif: GifResult) => {
    Keyboard.dismiss();
    onSelect(gif);
  };
  const handleScroll: ScrollViewProps['onScroll'] = ({ nativeEvent }) => {
    const { contentOffset, contentSize, layoutMeasurement } = nativeEvent;
    onScrollY(contentOffset.y);
    scrollOffset.current = contentOffset.y;
    loadMoreIfNear(contentSize.height - layoutMeasurement.height - contentOffset.y);
  };
  return (
    <View style={styles.picker}>
      <ListSearchField
        value={text}
        onChangeText={setText}
        placeholder="Поиск GIF"
        raised
        onClear={() => setText('')}
        onFocus={() => onSearchFocusChange(true)}
      />
      <View style={styles.list}>
        <View {...measureProps} />
        <FlatList
          {...dragHandlers}
          data={entries}
          keyExtractor={({ key }) => key}
          renderItem={({ item }) =>
            'label' in item ? (
              <Text style={styles.label} accessibilityRole="header">
                {item.label}
              </Text>
            ) : (
              <GifRowView row={item.row} onSelect={select} />
            )
          }
          ListFooterComponent={<Footer results={results} />}
          contentContainerStyle={{ paddingBottom: bottomPad }}
          keyboardShouldPersistTaps="handled"
          nestedScrollEnabled
          showsVerticalScrollIndicator={false}
          initialNumToRender={6}
          maxToRenderPerBatch={4}
          windowSize={5}
          scrollEventThrottle={32}
          onScroll={handleScroll}
          onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}
        />
      </View>
      <PanelBottomFade bottomInset={bottomInset} />
      <GifAttribution bottomInset={bottomInset} width={width} />
    </View>
  );
}

function buildGifEntries(gifs: GifResult[], recent: GifResult[], width: number): GifEntry[] {
  const buildRows = (items: GifResult[], keyPrefix: string) =>
    layoutRows(items, width).map((row, index) => ({
      key: `${keyPrefix}${row.items[0]?.id}-${index}`,
      row,
    }));
  const rows = buildRows(gifs, '');
  if (recent.length === 0) return rows;
  return [
    { key: 'label-recent', label: 'Недавние' },
    ...buildRows(recent, 'recent-'),
    { key: 'label-popular', label: 'Популярные' },
    ...rows,
  ];
}

const getTotalHeight = (entries: GifEntry[]) =>
  entries.reduce((total, entry) => total + ('row' in entry ? entry.row.height + GIF_GAP : 0), 0);

function Footer({ results }: { results: ReturnType<typeof createGifResults> }) {
  const styles = useStyles();
  const { isLoading, hasFailed, gifs } = useStore(results.store);
  if (isLoading) return <ActivityIndicator style={styles.spinner} />;
  if (hasFailed) {
    return (
      <PanelPlaceholder text="Не удалось загрузить — нажмите, чтобы повторить" onPress={results.retry} />
    );
  }
  return gifs.length === 0 ? <PanelPlaceholder text="Ничего не нашли" /> : null;
}

const useStyles = makeStyles((colors) => ({
  picker: { flex: 1 },
  list: { flex: 1, paddingTop: 8, marginHorizontal: 8 },
  label: {
    paddingTop: 4,
    paddingBottom: 8,
    paddingHorizontal: 4,
    color: colors.textSecondary,
    fontSize: 12,
    fontWeight: '700',
    textTransform: 'uppercase',
  },
  spinner: { padding: 16 },
}));
