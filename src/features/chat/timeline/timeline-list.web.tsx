import { measureElement, useVirtualizer, type Virtualizer } from '@tanstack/react-virtual';
import { useIsFocused } from 'expo-router';
import {
  memo,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useFocusFallback } from '@/ui/focus-recovery.web';
import { isUncovered } from '@/ui/uncovered.web';
import { useHasRendered } from '@/ui/use-has-rendered';
import { getCentredTop } from './centred-top';
import type { TimelineEntry } from './entries';
import { estimateHeight } from './estimate-height';
import { hasNewEntriesAtEnd } from './new-entries-at-end';
import { observeScrollOffset } from './observe-scroll-offset.web';
import { getRemainingSlide, slideIn, stopSliding } from './slide-in.web';
import {
  AT_END_PX,
  type EntryPosition,
  type TimelineListProps,
  type ViewportReport,
} from './timeline-list-types';
import { hasSize, useBottomEdgeShift } from './use-bottom-edge-shift.web';
import { type ListPosition, useProgrammaticScroll } from './use-programmatic-scroll.web';
import { useUserScroll } from './use-user-scroll.web';
import '@/ui/horizontal-swipe-props.css';
import './timeline-list.css';

const PADDING = 12;
/** Entries rendered above and below the view. */
const OVERSCAN = 6;
/** In viewport heights. Over longer distances, the list jumps instead of scrolling. */
const MAX_ANIMATED_DISTANCE = 2;

/** Half the height of a short message. */
const HALF_ROW_PX = 30;

/** Less than the height of any keyboard or emoji panel, but more than that of a bar above the messages. */
const MIN_KEYBOARD_PX = 120;

type List = Virtualizer<HTMLDivElement, HTMLDivElement, string>;

export function TimelineList({
  entries,
  renderEntry,
  start,
  followsEnd,
  hasSenders,
  coveredTop,
  coveredBottom,
  panelHeight,
  footer,
  onReport,
  onScrollPhase,
  ref,
}: TimelineListProps) {
  'use no memo'; // the virtualizer is a single mutable object

  const scroller = useRef<HTMLDivElement>(null);
  const layer = useRef<HTMLDivElement>(null);
  const footerElement = useRef<HTMLDivElement>(null);
  const [footerHeight, setFooterHeight] = useState(0);
  const width = useRef(window.innerWidth);
  const lastReport = useRef<ViewportReport | null>(null);
  const [lastPlacement] = useState(() => ({ at: Date.now() }));

  /** A chat opens with what is in view; the entries around it render right after. */
  const overscan = useHasRendered() ? OVERSCAN : 0;
  const estimateEntryHeight = (entry: TimelineEntry) => estimateHeight(entry, width.current, hasSenders);

  const measuredRows = useRef(new WeakSet<Element>());
  /** The row being measured has only just rendered: its height was an estimate, or is outdated. */
  const isFirstMeasurement = useRef(false);

  const list: List = useVirtualizer<HTMLDivElement, HTMLDivElement, string>({
    count: entries.length,
    getScrollElement: () => scroller.current,
    getItemKey: (index) => entries[index]!.key,
    estimateSize: (index) => estimateEntryHeight(entries[index]!),
    initialOffset: () => estimateOffset(entries, start, estimateEntryHeight),
    initialRect: { width: width.current, height: window.innerHeight },
    paddingStart: PADDING,
    paddingEnd: PADDING + coveredBottom + footerHeight,
    overscan,
    anchorTo: 'end', // older messages do not move the view
    scrollEndThreshold: -1, // `staysAtEnd` decides whether the list follows its end
    observeElementOffset: observeScrollOffset,
    measureElement: (row, resizeEntry, virtualizer) => {
      isFirstMeasurement.current = !measuredRows.current.has(row);
      if (resizeEntry) measuredRows.current.add(row);
      // The rows of a hidden list keep their height.
      if (row.clientWidth === 0)
        return virtualizer.measurementsCache[virtualizer.indexFromElement(row)]!.size;
      return measureElement(row, resizeEntry, virtualizer);
    },
    onChange: () => scheduleReport(),
  });

  const report = useEffectEvent(() => {
    const element = scroller.current;
    if (!element || !hasSize(element)) return;
    const heldPosition = programmaticScroll.getHeldPosition();
    if (heldPosition) scrollToPosition(heldPosition);
    const height = element.clientHeight - coveredBottom;
    // If there are only a few messages, they are at the bottom edge, with space above them.
    const offset = element.scrollTop - Math.max(0, element.clientHeight - list.getTotalSize());
    const inView = list
      .getVirtualItems()
      .filter((item) => item.end > offset && item.start < offset + height && entries[item.index]);
    const visible = inView.map(({ index, start: top, end }) => ({
      entry: entries[index]!,
      top: top - offset,
      bottom: end - offset,
    }));
    lastReport.current = {
      height,
      visible,
      isUserScroll: userScroll.isScrolling(),
      isSettling:
        hasUnrenderedEntries.current ||
        inView.some(({ key, size }) => !hasHeight(list.elementsCache.get(key), size)),
      isSliding: getRemainingSlide(layer.current!) > HALF_ROW_PX,
      toStart: offset - PADDING,
      toEnd: Math.max(0, list.getTotalSize() - offset - element.clientHeight - PADDING),
    };
    hasUnrenderedEntries.current = false;
    onReport(lastReport.current);
    if (lastReport.current.isSettling || lastReport.current.isSliding) scheduleReport();
  });
  const frame = useRef(0);
  const scheduleReport = () => {
    frame.current ||= requestAnimationFrame(() => {
      frame.current = 0;
      report();
    });
  };

  const scrollToPosition = (position: ListPosition): boolean => {
    const element = scroller.current;
    if (!element || !hasSize(element)) return false; // a hidden list goes there once it is shown
    if (position === 'end') {
      list.scrollToEnd();
      return entries.length > 0;
    }
    const index = entries.findIndex((entry) => entry.key === position.key);
    const item = list.measurementsCache[index];
    if (!item) return false;
    const height = element.clientHeight - coveredTop - coveredBottom;
    // A list at its end moves on to new messages, unless the entry would leave the view.
    const isAtEnd = followsEnd && lastReport.current?.toEnd === 0;
    const offset = isAtEnd ? Math.max(0, list.getTotalSize() - element.clientHeight) : element.scrollTop;
    const top =
      'top' in position ? position.top : getCentredTop(item.start - offset, item.size, coveredTop, height);
    list.scrollToOffset(Math.max(0, item.start - top));
    return true;
  };

  const isFocused = useIsFocused();
  // When a notification brings the chat to the front, the browser scrolls it to the top without an event.
  useLayoutEffect(() => {
    const element = scroller.current;
    if (isFocused && element?.scrollTop === 0) element.scrollTop = list.scrollOffset ?? 0;
  }, [isFocused, list]);

  const programmaticScroll = useProgrammaticScroll(start, scrollToPosition);
  const holdPosition = (position: ListPosition) => {
    userScroll.reset();
    programmaticScroll.holdPosition(position);
  };

  const userScroll = useUserScroll({
    onInput: () => {
      const isScrollingSmoothly = programmaticScroll.isScrollingSmoothly();
      programmaticScroll.release();
      // Any input stops new messages that are still sliding up, unless the whole list is in view.
      const remainingSlide = scroller.current!.scrollTop > 0 ? stopSliding(layer.current!) : 0;
      if (remainingSlide === 0) {
        if (isScrollingSmoothly) list.cancelScroll();
        return;
      }
      // `cancelScroll` must not come first: the list would no longer know its latest position.
      list.scrollBy(-remainingSlide);
      hasArrivals.current = true;
    },
    onScroll: () => {
      // Nothing reports when the wheel stops: each step counts as a short fling.
      onScrollPhase('start');
      onScrollPhase('rest');
    },
    onEnd: () => {
      followArrivals();
      if (lastReport.current?.isUserScroll) scheduleReport();
    },
  });

  const isAtEnd = (tolerance = AT_END_PX) =>
    lastReport.current !== null && lastReport.current.toEnd <= tolerance;
  /**
   * Returns whether the list stays at its end as it grows: it is there now, and the user is not scrolling.
   */
  const staysAtEnd = (tolerance = AT_END_PX) => {
    const heldPosition = programmaticScroll.getHeldPosition();
    if (heldPosition) return heldPosition === 'end';
    if (!followsEnd || userScroll.isScrolling()) return false;
    return programmaticScroll.isScrollingSmoothly() || isAtEnd(tolerance);
  };

  /** The entry that is losing its date right now. Other rows rendered meanwhile follow the usual rule. */
  const entryLosingDate = useRef<TimelineEntry['key'] | null>(null);
  /** The height of the space above the chat's first message when it was last measured. */
  const measuredCoveredTop = useRef(coveredTop);
  list.shouldAdjustScrollPositionOnItemSizeChange = ({ index, key, start: top, end }, growth) => {
    const offset = list.scrollOffset ?? 0;
    if (key === entryLosingDate.current) return top <= offset + PADDING;
    if (entries[index]?.isFirstInChat && coveredTop !== measuredCoveredTop.current) {
      measuredCoveredTop.current = coveredTop;
      if (!isFirstMeasurement.current) return true;
    }
    if (staysAtEnd()) return true;
    // A row at the top edge keeps its bottom in place when it first renders, and its top on later changes.
    if (isFirstMeasurement.current) return top < offset;
    // What a tap expands at the end of the list grows upwards, as long as its top stays in view.
    return end <= offset || (isAtEnd(0) && top - growth > offset);
  };
  /** When older messages of the day load, the date moves up to the first. The text below must not move. */
  const compensateMovedDate = (previousFirst: TimelineEntry | undefined) => {
    const index = entries.findIndex(({ key }) => key === previousFirst?.key);
    const current = entries[index];
    const height = current && list.itemSizeCache.get(current.key);
    const hasLostDate = previousFirst?.date && current && !current.date;
    if (!hasLostDate || !height) return;
    // The entry may be out of view, where nothing measures it, and the other entries must render first.
    queueMicrotask(() => {
      entryLosingDate.current = current.key;
      list.resizeItem(index, height + estimateEntryHeight(current) - estimateEntryHeight(previousFirst));
      entryLosingDate.current = null;
    });
  };

  /** New messages not scrolled to yet: the list waits until it follows its end and the user has let go. */
  const hasArrivals = useRef(false);
  const followArrivals = useEffectEvent(() => {
    if (!hasArrivals.current || !followsEnd || userScroll.isScrolling()) return;
    hasArrivals.current = false;
    const lastVisible = lastReport.current?.visible.at(-1);
    if (programmaticScroll.getHeldPosition() || !lastVisible || !staysAtEnd()) return;
    const { clientHeight } = scroller.current!;
    const endOffset = list.getTotalSize() - clientHeight;
    const item = list.measurementsCache[entries.findIndex(({ key }) => key === lastVisible.entry.key)];
    list.scrollToEnd();
    if (!item) return;
    // The rows are in their final position now, and slide there from their previous one.
    const distance = lastVisible.top - (item.start - endOffset);
    slideIn(layer.current!, Math.min(clientHeight, distance));
  });

  /** The next frame is the first to show some messages. */
  const hasUnrenderedEntries = useRef(false);
  const lastEntries = useRef(entries);
  const handleNewEntries = useEffectEvent(() => {
    const hasGrown = hasNewEntriesAtEnd(lastEntries.current, entries);
    hasUnrenderedEntries.current ||= hasGrown;
    hasArrivals.current ||= hasGrown;
    compensateMovedDate(lastEntries.current[0]);
    lastEntries.current = entries;
    programmaticScroll.settle();
    followArrivals();
    scheduleReport();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for every new list of entries
  useLayoutEffect(() => handleNewEntries(), [entries, followsEnd]);

  /** Height above the keyboard or the emoji panel. Includes the composer, which a draft makes taller. */
  const heightAbovePanel = useRef(0);
  useBottomEdgeShift(scroller, coveredBottom, footerHeight, (distance) => {
    const { clientWidth, clientHeight } = scroller.current!;
    const hasRotated = clientWidth !== width.current;
    width.current = clientWidth;
    const previousHeight = heightAbovePanel.current;
    heightAbovePanel.current = clientHeight - panelHeight;
    const hasKeyboardOpened = !hasRotated && previousHeight - heightAbovePanel.current >= MIN_KEYBOARD_PX;
    // A user who replies right after opening the chat still sees the newest messages.
    if (hasKeyboardOpened && isAtEnd()) programmaticScroll.release();
    if (programmaticScroll.getHeldPosition()) programmaticScroll.settle();
    // A list slightly above its end moves there for the keyboard, but not for a bar above the messages.
    else if (staysAtEnd(hasKeyboardOpened ? AT_END_PX : 0)) holdPosition('end');
    // At its end, the browser itself has moved the list down with the edge.
    else if (distance < 0 || (distance > 0 && !isAtEnd(0))) list.scrollBy(-distance);
    // When sending a message makes the composer smaller, the rows slide from their current position.
    if (distance > 0) slideIn(layer.current!, stopSliding(layer.current!) - distance);
    scheduleReport();
  });
  useLayoutEffect(() => {
    const height = footerElement.current?.offsetHeight ?? 0;
    if (height !== footerHeight) setFooterHeight(height);
  });
  useEffect(() => () => cancelAnimationFrame(frame.current), []);

  // When the focused message is scrolled out of the rendered rows, the list takes the focus.
  useFocusFallback(scroller, (lost) => {
    const cell = lost.closest<HTMLElement>('[data-entry]');
    const isEntry = cell !== null && entries.some(({ key }) => key === cell.dataset.entry);
    if (isEntry) scroller.current?.focus({ preventScroll: true });
    return isEntry;
  });

  useImperativeHandle(ref, () => ({
    scrollToEnd: ({ animated = false, yieldsToUser = false } = {}) => {
      if (yieldsToUser && userScroll.isScrolling()) return;
      const { toEnd = 0, height = 0 } = lastReport.current ?? {};
      if (!animated || toEnd > height * MAX_ANIMATED_DISTANCE) return holdPosition('end');
      userScroll.reset();
      programmaticScroll.startSmoothScroll();
      list.scrollToEnd({ behavior: 'smooth' });
    },
    scrollToEntry: (position) => {
      lastPlacement.at = Date.now();
      stopSliding(layer.current!); // messages that are sliding in are not in their final position
      holdPosition(position);
    },
    getPositionedAt: () => lastPlacement.at,
    isInSight: ({ top, bottom }) => {
      const visibleTop = Math.max(top, coveredTop);
      const visibleBottom = Math.min(bottom, lastReport.current?.height ?? 0);
      if (visibleBottom <= visibleTop) return true;
      return isUncovered(scroller.current!, (visibleTop + visibleBottom) / 2);
    },
  }));

  return (
    <div
      ref={scroller}
      // Elements focused with the Tab key are scrolled clear of the header and the composer.
      style={{ ...SCROLLER, scrollPaddingTop: coveredTop, scrollPaddingBottom: coveredBottom }}
      {...userScroll.events}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: needed for scrolling with the keyboard
      tabIndex={0}
      role="log"
      aria-live="off" // rows mount and unmount while it scrolls
      aria-label="Сообщения"
      data-horizontal-swipes=""
    >
      <div style={{ ...SIZER, height: list.getTotalSize() }}>
        <div ref={layer}>
          {list.getVirtualItems().map((item) => {
            const entry = entries[item.index];
            if (!entry) return null;
            return (
              <div
                key={item.key}
                data-index={item.index}
                data-entry={entry.key}
                ref={list.measureElement}
                style={{ ...CELL, transform: `translateY(${item.start}px)` }}
              >
                <Cell entry={entry} render={renderEntry} />
              </div>
            );
          })}
        </div>
        {footer ? (
          <div ref={footerElement} style={{ ...FOOTER, bottom: coveredBottom + PADDING }}>
            {footer}
          </div>
        ) : null}
      </div>
    </div>
  );
}

/** Heights are reported a frame after a row renders or changes, and are rounded. */
const hasHeight = (row: HTMLElement | undefined, height: number) =>
  row !== undefined && Math.abs(row.offsetHeight - height) <= 1;

/** Estimates the initial offset, so that the first rows to render are those that will be in view. */
function estimateOffset(
  entries: TimelineEntry[],
  start: EntryPosition | null,
  estimateEntryHeight: (entry: TimelineEntry) => number,
): number {
  const estimateEnd = (above: TimelineEntry[]) =>
    above.reduce((sum, entry) => sum + estimateEntryHeight(entry), PADDING);
  const index = start ? entries.findIndex((entry) => entry.key === start.key) : -1;
  if (index === -1) return Math.max(0, estimateEnd(entries) - window.innerHeight);
  const startTop = start && 'top' in start ? start.top : 0;
  return Math.max(0, estimateEnd(entries.slice(0, index)) - startTop);
}

const SCROLLER = {
  position: 'absolute',
  inset: 0,
  display: 'flex',
  flexDirection: 'column',
  overflowY: 'auto',
  overflowX: 'hidden',
  overflowAnchor: 'none',
  scrollbarWidth: 'none',
  outlineOffset: -2,
} as const;

const SIZER = {
  position: 'relative',
  flexShrink: 0,
  width: '100%',
  marginTop: 'auto',
  overflow: 'clip',
} as const;

const FOOTER = {
  position: 'absolute',
  left: 0,
  display: 'flex',
  flexDirection: 'column',
  width: '100%',
} as const;

const CELL = { ...FOOTER, top: 0 } as const;

/** Re-renders only when the entry itself changes. */
const Cell = memo(function Cell({
  entry,
  render,
}: {
  entry: TimelineEntry;
  render(entry: TimelineEntry): ReactNode;
}) {
  return render(entry);
});
