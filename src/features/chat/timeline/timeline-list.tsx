import { LegendList, type LegendListRef, type LegendListState } from '@legendapp/list/react-native';
import { useIsFocused } from 'expo-router';
import { useEffect, useImperativeHandle, useRef, useState } from 'react';
import { View } from 'react-native';
import { afterNextFrame } from '@/ui/after-next-frame';
import { useIsCovered } from '@/ui/cover';
import { getCentredTop } from './centred-top';
import { hasNewEntriesAtEnd } from './new-entries-at-end';
import type { ScrollPhase } from './scroll-activity';
import type { EntryPosition, TimelineListProps, VisibleEntry } from './timeline-list-types';

const PADDING = 12;

/** Relative to the top of the view. The list itself measures from below its top padding. */
const getEntryTop = ({ positionAtIndex, scroll }: LegendListState, index: number) =>
  PADDING + (positionAtIndex(index) ?? 0) - scroll;

export function TimelineList({
  entries,
  renderEntry,
  start,
  followsEnd,
  coveredTop,
  coveredBottom,
  footer,
  onReport,
  onScrollPhase,
  ref,
}: TimelineListProps) {
  const list = useRef<LegendListRef>(null);
  const startTop = start && 'top' in start ? start.top : 0;
  const startIndex = start ? entries.findIndex((entry) => entry.key === start.key) : -1;
  /** The user is touching or scrolling the list, which then follows nothing. */
  const isUserScrolling = useRef(false);
  const [lastPlacement] = useState(() => ({ at: Date.now() }));
  const isCovered = useIsCovered();

  const getCentredOffset = (index: number) => {
    const state = list.current?.getState();
    if (!state) return coveredTop;
    const height = state.scrollLength - coveredTop - coveredBottom;
    return getCentredTop(getEntryTop(state, index), state.sizeAtIndex(index) ?? 0, coveredTop, height);
  };
  const scrollToEntry = async (position: EntryPosition) => {
    const index = entries.findIndex((entry) => entry.key === position.key);
    if (index < 0) return;
    isUserScrolling.current = false;
    // The first call may land short while rows above are unmeasured; a second one corrects it.
    for (let attempt = 0; attempt < 2 && !isUserScrolling.current; attempt++) {
      const viewOffset = 'top' in position ? position.top : getCentredOffset(index);
      await list.current?.scrollToIndex({ index, viewPosition: 0, viewOffset, animated: false });
    }
  };

  useImperativeHandle(ref, () => ({
    scrollToEnd: ({ animated = false, yieldsToUser = false } = {}) => {
      if (!yieldsToUser || !isUserScrolling.current) void list.current?.scrollToEnd({ animated });
    },
    scrollToEntry: (position) => {
      lastPlacement.at = Date.now();
      void scrollToEntry(position);
    },
    getPositionedAt: () => lastPlacement.at,
    isInSight: () => !isCovered,
  }));

  const report = () => {
    const state = list.current?.getState();
    if (!state || state.scrollLength === 0) return;
    const { scroll, contentLength } = state;
    const height = state.scrollLength - coveredBottom;
    const visible: VisibleEntry[] = [];
    for (let index = Math.max(0, state.start); index <= state.end && index < entries.length; index++) {
      const entry = entries[index]!;
      const top = getEntryTop(state, index);
      const bottom = top + (state.sizeAtIndex(index) ?? 0);
      if (bottom > 0 && top < height) visible.push({ entry, top, bottom });
    }
    onReport({
      height,
      visible,
      isUserScroll: isUserScrolling.current,
      toStart: scroll - PADDING,
      toEnd: Math.max(0, contentLength - scroll - state.scrollLength - PADDING),
    });
  };

  // Content at the bottom edge stays there when the composer grows or the keyboard opens. Phones scroll
  // before the new layout, and only as far as the old one allows, so the scroll waits for the next frames.
  const lastCoveredBottom = useRef(coveredBottom);
  /** The list has reached its initial position. Scrolling it earlier would keep it from getting there. */
  const isPositioned = useRef(false);
  useEffect(() => {
    const keepBottomEdge = () => {
      const growth = coveredBottom - lastCoveredBottom.current;
      lastCoveredBottom.current = coveredBottom;
      const state = list.current?.getState();
      if (growth !== 0 && state && isPositioned.current) {
        void list.current?.scrollToOffset({ offset: state.scroll + growth, animated: false });
      }
    };
    return coveredBottom > lastCoveredBottom.current ? afterNextFrame(keepBottomEdge) : keepBottomEdge();
  }, [coveredBottom]);

  // While another screen covers the chat, Android detaches the list, and changes above move it. Back in
  // front, it scrolls to the offset it should have.
  const isFocused = useIsFocused();
  useEffect(() => {
    const state = list.current?.getState();
    if (!isFocused || !state || !isPositioned.current) return;
    if (state.isFollowingEnd) void list.current?.scrollToEnd({ animated: false });
    else void list.current?.scrollToOffset({ offset: state.scroll, animated: false });
  }, [isFocused]);

  /** The list follows new messages on its own, but not those that arrive while the user is touching it. */
  const hasArrivals = useRef(false);
  const lastEntries = useRef(entries);
  useEffect(() => {
    if (isUserScrolling.current && hasNewEntriesAtEnd(lastEntries.current, entries))
      hasArrivals.current = true;
    lastEntries.current = entries;
  }, [entries]);
  const handleScrollPhase = (phase: ScrollPhase) => {
    isUserScrolling.current = phase !== 'rest';
    onScrollPhase(phase);
    if (isUserScrolling.current || !hasArrivals.current) return;
    hasArrivals.current = false;
    if (list.current?.getState().isFollowingEnd) void list.current.scrollToEnd({ animated: true });
  };

  return (
    <LegendList
      ref={list}
      data={entries}
      keyExtractor={(entry) => entry.key}
      renderItem={({ item }) => <View>{renderEntry(item)}</View>}
      estimatedItemSize={72}
      recycleItems={false}
      initialScrollAtEnd={startIndex < 0}
      initialScrollIndex={startIndex < 0 ? undefined : { index: startIndex, viewOffset: startTop }}
      alignItemsAtEnd
      maintainScrollAtEnd={followsEnd && { animated: true }}
      maintainScrollAtEndThreshold={0.15}
      maintainVisibleContentPosition
      contentContainerStyle={{ paddingTop: PADDING, paddingBottom: PADDING + coveredBottom }}
      keyboardShouldPersistTaps="handled"
      ListFooterComponent={footer ? <View>{footer}</View> : null}
      onLoad={() => {
        isPositioned.current = true;
      }}
      onScroll={report}
      onScrollBeginDrag={() => handleScrollPhase('start')}
      onScrollEndDrag={() => handleScrollPhase('release')}
      onMomentumScrollBegin={() => handleScrollPhase('start')}
      onMomentumScrollEnd={() => handleScrollPhase('rest')}
      onLayout={report}
      onItemSizeChanged={report}
    />
  );
}
