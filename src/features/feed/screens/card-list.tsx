import { useImperativeHandle, useRef } from 'react';
import { type FlatList, RefreshControl, View } from 'react-native';
import Animated from 'react-native-reanimated';
import type { FeedItem } from '@/model/types/feed';
import { useTheme } from '@/ui/theme/use-theme';
import { type CardListProps, FIRST_CARD_GAP, NEAR_TOP, type ScrollMetrics } from './card-list-types';

export function CardList(props: CardListProps) {
  const { items, renderCard, top, bottom, empty, header, controlsHeader, startOffset } = props;
  const { isRefreshing, onRefresh, onMeasure, ref } = props;
  const { colors } = useTheme();
  const list = useRef<FlatList<FeedItem>>(null);
  const metrics = useRef<ScrollMetrics>({ offset: startOffset, height: 0, contentHeight: 0 });
  const hasRestoredOffset = useRef(startOffset === 0);
  useImperativeHandle(ref, () => ({
    scrollToTop: (animated) => list.current?.scrollToOffset({ offset: 0, animated }),
  }));

  const measure = (change: Partial<ScrollMetrics>) => {
    metrics.current = { ...metrics.current, ...change };
    onMeasure(metrics.current);
  };
  const onScrollEnd = ({ nativeEvent }: { nativeEvent: { contentOffset: { y: number } } }) =>
    measure({ offset: Math.max(0, nativeEvent.contentOffset.y) });
  return (
    <Animated.FlatList
      ref={list}
      data={items}
      keyExtractor={({ messageId }) => messageId}
      renderItem={({ item }) => <View style={{ overflow: 'hidden' }}>{renderCard(item)}</View>}
      ListHeaderComponent={top}
      ListFooterComponent={bottom}
      ListEmptyComponent={empty}
      contentContainerStyle={{ flexGrow: 1, paddingTop: header.height + FIRST_CARD_GAP }}
      refreshControl={
        <RefreshControl
          refreshing={isRefreshing}
          onRefresh={onRefresh}
          progressViewOffset={header.height}
          tintColor={colors.accent}
          colors={[colors.accent]}
        />
      }
      maintainVisibleContentPosition={{ minIndexForVisible: 0, autoscrollToTopThreshold: NEAR_TOP }}
      initialNumToRender={4}
      maxToRenderPerBatch={3}
      windowSize={7}
      showsVerticalScrollIndicator={false}
      onScroll={controlsHeader ? header.scrollHandler : undefined}
      scrollEventThrottle={16}
      onScrollEndDrag={onScrollEnd}
      onMomentumScrollEnd={onScrollEnd}
      onEndReachedThreshold={2}
      onEndReached={({ distanceFromEnd }) => {
        const { height, contentHeight } = metrics.current;
        // `onScrollEnd` is only called once the list has stopped.
        measure({ offset: Math.max(0, contentHeight - height - distanceFromEnd) });
      }}
      onLayout={({ nativeEvent }) => measure({ height: nativeEvent.layout.height })}
      onContentSizeChange={(_width, contentHeight) => {
        if (!hasRestoredOffset.current && contentHeight > metrics.current.height) {
          hasRestoredOffset.current = true;
          list.current?.scrollToOffset({ offset: startOffset, animated: false });
        }
        measure({ contentHeight });
      }}
    />
  );
}
