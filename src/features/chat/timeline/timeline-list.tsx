import { LegendList, type LegendListRef } from '@legendapp/list/react-native';
import { useEffect, useImperativeHandle, useRef } from 'react';
import { View } from 'react-native';
import type { EntryPlace, TimelineListProps, VisibleEntry } from './timeline-list-types';

const PADDING = 12;
/** Of an entry that is taller than the view. */
const TALL_ENTRY_TOP = 8;

export function TimelineList({
  entries,
  renderEntry,
  start,
  followsEnd,
  coveredTop,
  endRoom,
  footer,
  onReport,
  onReaderMove,
  ref,
}: TimelineListProps) {
  const list = useRef<LegendListRef>(null);
  const startIndex = start ? entries.findIndex((entry) => entry.key === start.key) : -1;

  /** In the middle of what nothing covers, unless all of it is there to be seen. */
  const middle = (index: number) => {
    const state = list.current?.getState();
    const height = (state?.scrollLength ?? 0) - coveredTop - endRoom;
    const size = state?.sizeAtIndex(index) ?? 0;
    const top = (state?.positionAtIndex(index) ?? 0) - (state?.scroll ?? 0);
    if (top >= coveredTop && top + size <= coveredTop + height) return top;
    return coveredTop + Math.max(TALL_ENTRY_TOP, (height - size) / 2);
  };
  const place = async (wanted: EntryPlace) => {
    const index = entries.findIndex((entry) => entry.key === wanted.key);
    if (index < 0) return;
    // The first call may land short while rows above are unmeasured; a second one corrects it.
    for (let attempt = 0; attempt < 2; attempt++) {
      const viewOffset = 'top' in wanted ? wanted.top : middle(index);
      await list.current?.scrollToIndex({ index, viewPosition: 0, viewOffset, animated: false });
    }
  };

  useImperativeHandle(ref, () => ({
    scrollToEnd: ({ animated = false } = {}) => void list.current?.scrollToEnd({ animated }),
    place: (wanted) => void place(wanted),
  }));

  const report = () => {
    const state = list.current?.getState();
    if (!state || state.scrollLength === 0) return;
    const { scroll, contentLength } = state;
    const height = state.scrollLength - endRoom;
    const visible: VisibleEntry[] = [];
    for (let index = Math.max(0, state.start); index <= state.end && index < entries.length; index++) {
      const entry = entries[index]!;
      const top = (state.positionAtIndex(index) ?? 0) - scroll;
      const bottom = top + (state.sizeAtIndex(index) ?? 0);
      if (bottom > 0 && top < height) visible.push({ entry, top, bottom });
    }
    onReport({
      height,
      visible,
      toStart: scroll,
      toEnd: Math.max(0, contentLength - scroll - state.scrollLength - PADDING),
    });
  };

  // What stands at the lower edge stays there when the composer grows or the keyboard opens. A phone scrolls before
  // it lays out anew, and no further than the old content reaches: there is more room only after the next frames.
  const lastEndRoom = useRef(endRoom);
  /** Until then the list is on its way to where it starts, and any other way would end this one. */
  const isPlaced = useRef(false);
  useEffect(() => {
    const keepLowerEdge = () => {
      const grown = endRoom - lastEndRoom.current;
      lastEndRoom.current = endRoom;
      const state = list.current?.getState();
      if (grown !== 0 && state && isPlaced.current) {
        void list.current?.scrollToOffset({ offset: state.scroll + grown, animated: false });
      }
    };
    if (endRoom <= lastEndRoom.current) return keepLowerEdge();
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(keepLowerEdge);
    });
    return () => cancelAnimationFrame(frame);
  }, [endRoom]);

  return (
    <LegendList
      ref={list}
      data={entries}
      keyExtractor={(entry) => entry.key}
      renderItem={({ item }) => <View>{renderEntry(item)}</View>}
      estimatedItemSize={72}
      recycleItems={false}
      initialScrollAtEnd={startIndex < 0}
      initialScrollIndex={
        startIndex < 0
          ? undefined
          : { index: startIndex, viewOffset: start && 'top' in start ? start.top : 0 }
      }
      alignItemsAtEnd
      maintainScrollAtEnd={followsEnd && { animated: true }}
      maintainScrollAtEndThreshold={0.15}
      maintainVisibleContentPosition
      contentContainerStyle={{ paddingTop: PADDING, paddingBottom: PADDING + endRoom }}
      keyboardShouldPersistTaps="handled"
      ListFooterComponent={footer ? <View>{footer}</View> : null}
      onLoad={() => {
        isPlaced.current = true;
      }}
      onScroll={report}
      onScrollBeginDrag={() => onReaderMove('begins')}
      onScrollEndDrag={() => onReaderMove('is let go')}
      onMomentumScrollBegin={() => onReaderMove('begins')}
      onMomentumScrollEnd={() => onReaderMove('comes to rest')}
      onLayout={report}
      onItemSizeChanged={report}
    />
  );
}
