import { measureElement, useVirtualizer, type Virtualizer } from '@tanstack/react-virtual';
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
import { useFocusHeir } from '@/ui/lost-focus.web';
import { useIsShown } from '@/ui/use-is-shown';
import type { TimelineEntry } from './entries';
import { estimateHeight } from './estimate-height';
import { hasGrownBelow } from './grown-below';
import { middlePlace } from './middle-place';
import { slideIn, stopSliding } from './slide-in.web';
import { AT_END_PX, type EntryPlace, type TimelineListProps, type ViewReport } from './timeline-list-types';
import { hasRoom, useLowerEdge } from './use-lower-edge.web';
import { type ListPlace, useOwnWay } from './use-own-way.web';
import { useReaderHand } from './use-reader-hand.web';
import '@/ui/sideways-swipes.css';
import './timeline-list.css';

const PADDING = 12;
/** Entries that are drawn above and below the view. */
const OVERSCAN = 6;
/** In views. A longer way is not scrolled but jumped. */
const ANIMATED_WAY = 2;

type List = Virtualizer<HTMLDivElement, HTMLDivElement, string>;

export function TimelineList({
  entries,
  renderEntry,
  start,
  followsEnd,
  hasSenders,
  coveredTop,
  endRoom,
  footer,
  onReport,
  onReaderMove,
  ref,
}: TimelineListProps) {
  'use no memo'; // the virtualizer is one object that changes inside

  const scroller = useRef<HTMLDivElement>(null);
  const layer = useRef<HTMLDivElement>(null);
  const foot = useRef<HTMLDivElement>(null);
  const [footerHeight, setFooterHeight] = useState(0);
  const width = useRef(window.innerWidth);
  const last = useRef<ViewReport | null>(null);

  /** A chat opens with what is in view; its surroundings are drawn right after. */
  const overscan = useIsShown() ? OVERSCAN : 0;
  const heightOf = (entry: TimelineEntry) => estimateHeight(entry, width.current, hasSenders);

  const measured = useRef(new WeakSet<Element>());
  /** Until now the height of the row that is measured was guessed, or has changed unseen. */
  const isJustDrawn = useRef(false);

  const list: List = useVirtualizer<HTMLDivElement, HTMLDivElement, string>({
    count: entries.length,
    getScrollElement: () => scroller.current,
    getItemKey: (index) => entries[index]!.key,
    estimateSize: (index) => heightOf(entries[index]!),
    initialOffset: () => guessOffset(entries, start, heightOf),
    initialRect: { width: width.current, height: window.innerHeight },
    paddingStart: PADDING,
    paddingEnd: PADDING + endRoom + footerHeight,
    overscan,
    anchorTo: 'end', // older messages move nothing
    scrollEndThreshold: -1, // `staysAtEnd` says who does
    measureElement: (row, entry, of) => {
      isJustDrawn.current = !measured.current.has(row);
      if (entry) measured.current.add(row);
      const height = measureElement(row, entry, of);
      if (height > 0 || !scroller.current || hasRoom(scroller.current)) return height;
      // The rows of a hidden list are as high as they were.
      const index = of.indexFromElement(row);
      return of.itemSizeCache.get(of.options.getItemKey(index)) ?? of.options.estimateSize(index);
    },
    onChange: () => scheduleReport(),
  });

  const report = useEffectEvent(() => {
    const element = scroller.current;
    if (!element || !hasRoom(element)) return;
    const held = ownWay.heldAt();
    if (held) put(held);
    const height = element.clientHeight - endRoom;
    // Few messages stand at the lower edge, with room above them.
    const offset = element.scrollTop - Math.max(0, element.clientHeight - list.getTotalSize());
    const visible = list
      .getVirtualItems()
      .filter((item) => item.end > offset && item.start < offset + height && entries[item.index])
      .map((item) => ({ entry: entries[item.index]!, top: item.start - offset, bottom: item.end - offset }));
    last.current = {
      height,
      visible,
      toStart: offset - PADDING,
      toEnd: Math.max(0, list.getTotalSize() - offset - element.clientHeight - PADDING),
    };
    onReport(last.current);
  });
  const frame = useRef(0);
  const scheduleReport = () => {
    frame.current ||= requestAnimationFrame(() => {
      frame.current = 0;
      report();
    });
  };

  const put = (place: ListPlace): boolean => {
    if (place === 'end') {
      list.scrollToEnd();
      return entries.length > 0;
    }
    const index = entries.findIndex((entry) => entry.key === place.key);
    const item = list.measurementsCache[index];
    const element = scroller.current;
    if (!item || !element) return false;
    const height = element.clientHeight - coveredTop - endRoom;
    const top =
      'top' in place ? place.top : middlePlace(item.start - element.scrollTop, item.size, coveredTop, height);
    list.scrollToOffset(Math.max(0, item.start - top));
    return true;
  };

  const ownWay = useOwnWay(start, put);
  const standAt = (place: ListPlace) => {
    hand.takeOff();
    ownWay.holdAt(place);
  };

  const hand = useReaderHand({
    onTouch: () => {
      ownWay.letGo();
      // New messages that still rise stop where the hand meets them, unless all of them are in view.
      const left = scroller.current!.scrollTop > 0 ? stopSliding(layer.current!) : 0;
      if (left === 0) return;
      list.scrollBy(-left);
      hasArrivals.current = true;
    },
    onMove: () => {
      // Nobody tells how the wheel goes on: each step is a short fling.
      onReaderMove('begins');
      onReaderMove('comes to rest');
    },
    onLeave: () => followArrivals(),
  });

  /** Whoever stands at the end stays there while his hands are off. Nothing else moves what somebody reads. */
  const staysAtEnd = () => {
    const held = ownWay.heldAt();
    if (held) return held === 'end';
    if (!followsEnd || hand.isOn()) return false;
    return ownWay.isGliding() || (last.current !== null && last.current.toEnd <= AT_END_PX);
  };

  /** The one entry that loses its date now. What is drawn with that has reasons of its own. */
  const losesDate = useRef<TimelineEntry['key'] | null>(null);
  list.shouldAdjustScrollPositionOnItemSizeChange = ({ key, start: top, end }) => {
    const offset = list.scrollOffset ?? 0;
    if (key === losesDate.current) return top <= offset + PADDING;
    return staysAtEnd() || (isJustDrawn.current ? top < offset : end <= offset);
  };
  /** Older messages of the same day take the date from the one that was the first. Its text stays where it is. */
  const passDateOn = (first: TimelineEntry | undefined) => {
    const index = entries.findIndex(({ key }) => key === first?.key);
    const now = entries[index];
    const height = now && list.itemSizeCache.get(now.key);
    if (!first?.date || !now || now.date || !height) return;
    // At once, for it may not be drawn; but only when all the others are.
    queueMicrotask(() => {
      losesDate.current = now.key;
      list.resizeItem(index, height + heightOf(now) - heightOf(first));
      losesDate.current = null;
    });
  };

  /** Those that came while the reader's hand was on the list are followed once it is off. */
  const hasArrivals = useRef(false);
  const followArrivals = useEffectEvent(() => {
    if (!hasArrivals.current || hand.isOn()) return;
    hasArrivals.current = false;
    const lowest = last.current?.visible.at(-1);
    if (ownWay.heldAt() || !lowest || !staysAtEnd()) return;
    const { clientHeight } = scroller.current!;
    const end = list.getTotalSize() - clientHeight;
    const item = list.measurementsCache[entries.findIndex(({ key }) => key === lowest.entry.key)];
    list.scrollToEnd();
    if (item) slideIn(layer.current!, Math.min(clientHeight, lowest.top - (item.start - end)));
  });

  const shown = useRef(entries);
  const showEntries = useEffectEvent(() => {
    hasArrivals.current ||= hasGrownBelow(shown.current, entries);
    passDateOn(shown.current[0]);
    shown.current = entries;
    ownWay.settle();
    followArrivals();
    scheduleReport();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for every new list of entries
  useLayoutEffect(() => showEntries(), [entries]);

  useLowerEdge(scroller, endRoom, footerHeight, (sunk) => {
    width.current = scroller.current!.clientWidth;
    if (ownWay.heldAt()) ownWay.settle();
    else if (staysAtEnd()) standAt('end');
    else if (sunk !== 0) list.scrollBy(-sunk);
    scheduleReport();
  });
  useLayoutEffect(() => {
    const height = foot.current?.offsetHeight ?? 0;
    if (height !== footerHeight) setFooterHeight(height);
  });
  useEffect(() => () => cancelAnimationFrame(frame.current), []);

  // A message that was only scrolled away leaves its keys to the list.
  useFocusHeir(scroller, (lost) => {
    const cell = lost.closest<HTMLElement>('[data-entry]');
    const isThere = cell !== null && entries.some(({ key }) => key === cell.dataset.entry);
    if (isThere) scroller.current?.focus({ preventScroll: true });
    return isThere;
  });

  useImperativeHandle(ref, () => ({
    scrollToEnd: ({ animated = false, yields = false } = {}) => {
      if (yields && hand.isOn()) return;
      const { toEnd = 0, height = 0 } = last.current ?? {};
      if (!animated || toEnd > height * ANIMATED_WAY) return standAt('end');
      hand.takeOff();
      ownWay.glide();
      list.scrollToEnd({ behavior: 'smooth' });
    },
    place: standAt,
  }));

  return (
    <div
      ref={scroller}
      // What the keyboard reaches comes to rest between them.
      style={{ ...SCROLLER, scrollPaddingTop: coveredTop, scrollPaddingBottom: endRoom }}
      {...hand.events}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: people scroll with the keyboard
      tabIndex={0}
      role="log"
      aria-label="Сообщения"
      data-swipes-sideways=""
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
          <div ref={foot} style={{ ...FOOTER, bottom: endRoom + PADDING }}>
            {footer}
          </div>
        ) : null}
      </div>
    </div>
  );
}

/** Where the start will stand, so that the first rows drawn are those that stay. */
function guessOffset(
  entries: TimelineEntry[],
  start: EntryPlace | null,
  heightOf: (entry: TimelineEntry) => number,
): number {
  const heightOfAll = (above: TimelineEntry[]) =>
    above.reduce((sum, entry) => sum + heightOf(entry), PADDING);
  const index = start ? entries.findIndex((entry) => entry.key === start.key) : -1;
  if (index === -1) return Math.max(0, heightOfAll(entries) - window.innerHeight);
  return Math.max(0, heightOfAll(entries.slice(0, index)) - (start && 'top' in start ? start.top : 0));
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
  overscrollBehavior: 'contain',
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

/** Drawn again only when the entry itself is another one. */
const Cell = memo(function Cell({
  entry,
  render,
}: {
  entry: TimelineEntry;
  render(entry: TimelineEntry): ReactNode;
}) {
  return render(entry);
});
