import { measureElement, useVirtualizer, type VirtualItem, type Virtualizer } from '@tanstack/react-virtual';
import {
  memo,
  type ReactNode,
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
import { AT_END_PX, type EntryPlace, type TimelineListProps, type ViewReport } from './timeline-list-types';
import '@/ui/sideways-swipes.css';
import './timeline-list.css';

const PADDING = 12;
/** Entries that are drawn above and below the view. */
const OVERSCAN = 6;
/** Heights are guessed at first: so long the list is put where it should stand again and again. */
const SETTLE_MS = 250;
/** A chat that opens above its end may still get the history around that place. */
const START_SETTLES_MS = 4000;
/** Of an entry that is taller than the view. */
const TALL_ENTRY_TOP = 8;
/** Until the rows that were just drawn have told their heights. */
const REMEASURE_MS = 50;
/** In views. A longer way is not scrolled but jumped. */
const ANIMATED_WAY = 2;
/** Where nobody tells when the reader's hand has let the list come to rest. */
const REST_MS = 150;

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
  const wanted = useRef<EntryPlace | 'end' | null>(start ?? 'end');
  const settled = useRef<ReturnType<typeof setTimeout>>(undefined);
  const last = useRef<ViewReport | null>(null);

  /** A chat opens with what is in view; its surroundings are drawn right after. */
  const overscan = useIsShown() ? OVERSCAN : 0;
  const heightOf = (entry: TimelineEntry) => estimateHeight(entry, width.current, hasSenders);

  /** The reader's hand is on the list, or moves it: then it follows nothing else. */
  const hand = useRef<'on' | 'moves' | null>(null);
  const endReach = () => (hand.current === 'moves' ? -1 : AT_END_PX);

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
    anchorTo: 'end',
    scrollEndThreshold: endReach(),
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

  /** Rows above the view push nothing in it aside, whichever way the reader goes. */
  const growsUpwards = ({ start: top, end }: VirtualItem<string>) =>
    isJustDrawn.current ? top < (list.scrollOffset ?? 0) : end <= (list.scrollOffset ?? 0);
  list.shouldAdjustScrollPositionOnItemSizeChange ??= growsUpwards;

  const report = useEffectEvent(() => {
    const element = scroller.current;
    if (!element || !hasRoom(element)) return;
    if (wanted.current) put(wanted.current);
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
    if (frame.current) return;
    frame.current = requestAnimationFrame(() => {
      frame.current = 0;
      report();
    });
  };

  const put = (place: EntryPlace | 'end'): boolean => {
    if (place === 'end') {
      list.scrollToEnd();
      return entries.length > 0;
    }
    const index = entries.findIndex((entry) => entry.key === place.key);
    const item = list.measurementsCache[index];
    const element = scroller.current;
    if (!item || !element) return false;
    if ('top' in place) {
      list.scrollToOffset(Math.max(0, item.start - place.top));
      return true;
    }
    const height = element.clientHeight - coveredTop - endRoom;
    const top = item.start - element.scrollTop;
    if (top >= coveredTop && top + item.size <= coveredTop + height) return true;
    const middle = coveredTop + Math.max(TALL_ENTRY_TOP, (height - item.size) / 2);
    list.scrollToOffset(Math.max(0, item.start - middle));
    return true;
  };

  /** Until the reader moves the list himself. */
  const isOnWayToEnd = useRef(false);
  /** The reader moves the list himself, or everything in view has its height. */
  const letGo = () => {
    clearTimeout(settled.current);
    settled.current = undefined;
    wanted.current = null;
    isOnWayToEnd.current = false;
  };
  const settle = () => {
    if (!wanted.current || !put(wanted.current)) return;
    settled.current ??= setTimeout(letGo, wanted.current === start ? START_SETTLES_MS : SETTLE_MS);
  };
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  const setHand = (now: typeof hand.current) => {
    clearTimeout(rest.current);
    hand.current = now;
    list.options.scrollEndThreshold = endReach();
  };
  const hold = () => {
    hand.current ??= 'on';
  };
  const comeToRest = () => {
    setHand(null);
    followArrivals();
  };
  const tellMove = () => {
    if (!hand.current) return;
    setHand('moves');
    if (!TELLS_REST) rest.current = setTimeout(comeToRest, REST_MS);
    // Nobody tells how the wheel goes on: each step is a short fling.
    onReaderMove('begins');
    onReaderMove('comes to rest');
  };
  const standAt = (place: EntryPlace | 'end') => {
    letGo();
    setHand(null);
    wanted.current = place;
    settle();
  };

  const lastKey = useRef<string>(undefined);
  const slideNewIn = () => {
    const before = lastKey.current;
    lastKey.current = entries.at(-1)?.key;
    if (before === lastKey.current || wanted.current || !followsEnd) return;
    if (!last.current || last.current.toEnd > AT_END_PX) return;
    const firstNew = entries.findLastIndex((entry) => entry.key === before) + 1;
    if (firstNew > 0) slideIn(layer.current, firstNew);
  };

  /** At the end the list stays there also when something comes above the newest message, as an own one that waits. */
  const shown = useRef(entries);
  const hasArrivals = useRef(false);
  const followInsertion = () => {
    const [oldest] = shown.current;
    const older = Math.max(
      0,
      entries.findIndex(({ key }) => key === oldest?.key),
    );
    hasArrivals.current ||= entries.length - older > shown.current.length;
    shown.current = entries;
    followArrivals();
  };
  const followArrivals = useEffectEvent(() => {
    const isSeen = scroller.current && hasRoom(scroller.current);
    if (!hasArrivals.current || !isSeen || hand.current === 'moves') return;
    hasArrivals.current = false;
    const isAtEnd = last.current !== null && last.current.toEnd <= AT_END_PX;
    if (followsEnd && isAtEnd && !wanted.current) standAt('end');
  });

  /** Older messages of the same day take the date from the one that stood under it. Its text stays where it is. */
  const holdTextUnderDate = () => {
    const top = last.current?.visible[0]?.entry;
    const now = top && entries.find((entry) => entry.key === top.key);
    if (!now || (now.date === null) === (top.date === null)) return;
    list.shouldAdjustScrollPositionOnItemSizeChange = (item) =>
      item.key === top.key || item.start < (list.scrollOffset ?? 0);
    setTimeout(() => {
      list.shouldAdjustScrollPositionOnItemSizeChange = growsUpwards;
    }, REMEASURE_MS);
  };

  // A place can be asked for before its entry is there: it is taken as soon as it is.
  const showEntries = useEffectEvent(() => {
    settle();
    slideNewIn();
    followInsertion();
    holdTextUnderDate();
    scheduleReport();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs for every new list of entries
  useLayoutEffect(() => showEntries(), [entries]);

  // The composer grows, the keyboard opens, the window gets narrower: what stands at the lower edge stays there.
  const atLowerEdge = useRef<{ key: string; top: number }>(undefined);
  const keepLowerEdge = useEffectEvent((grown: number) => {
    const lowest = last.current?.visible.at(-1);
    const before =
      wanted.current && wanted.current === atLowerEdge.current
        ? atLowerEdge.current
        : lowest && { key: lowest.entry.key, top: lowest.top };
    const isFree = hand.current !== 'moves';
    const isAtEnd = isOnWayToEnd.current || (last.current !== null && last.current.toEnd <= AT_END_PX);
    if (!last.current || (wanted.current && wanted.current !== before)) settle();
    else if (!before || (isAtEnd && isFree)) standAt('end');
    else {
      atLowerEdge.current = { key: before.key, top: before.top + grown };
      if (isFree) standAt(atLowerEdge.current);
      else put(atLowerEdge.current);
    }
    scheduleReport();
  });
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    let { clientHeight, clientWidth } = element;
    const observer = new ResizeObserver(() => {
      const grown = element.clientHeight - clientHeight;
      if (!hasRoom(element)) return;
      if (grown === 0 && element.clientWidth === clientWidth) return followArrivals();
      ({ clientHeight, clientWidth } = element);
      width.current = clientWidth;
      keepLowerEdge(grown);
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      cancelAnimationFrame(frame.current);
      clearTimeout(settled.current);
      clearTimeout(rest.current);
    };
  }, []);

  useLayoutEffect(() => {
    const height = foot.current?.offsetHeight ?? 0;
    if (height !== footerHeight) setFooterHeight(height);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever stands at the end stays there
  useLayoutEffect(() => keepLowerEdge(0), [footerHeight]);

  const lastEndRoom = useRef(endRoom);
  useLayoutEffect(() => {
    if (endRoom === lastEndRoom.current) return;
    keepLowerEdge(lastEndRoom.current - endRoom);
    lastEndRoom.current = endRoom;
  }, [endRoom]);

  // A message that was only scrolled away leaves its keys to the list.
  useFocusHeir(scroller, (lost) => {
    const cell = lost.closest<HTMLElement>('[data-entry]');
    const isThere = cell !== null && entries.some(({ key }) => key === cell.dataset.entry);
    if (isThere) scroller.current?.focus({ preventScroll: true });
    return isThere;
  });

  useImperativeHandle(ref, () => ({
    scrollToEnd: ({ animated = false } = {}) => {
      const { toEnd = 0, height = 0 } = last.current ?? {};
      if (!animated || toEnd > height * ANIMATED_WAY) return standAt('end');
      letGo();
      setHand(null);
      isOnWayToEnd.current = true;
      list.scrollToEnd({ behavior: 'smooth' });
    },
    place: standAt,
  }));

  return (
    <div
      ref={scroller}
      style={SCROLLER}
      onWheel={() => {
        letGo();
        hold();
      }}
      onTouchMove={hold}
      onScroll={tellMove}
      onScrollEnd={comeToRest}
      onPointerDown={letGo}
      onKeyDown={letGo}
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

/** Not all browsers do. */
const TELLS_REST = 'onscrollend' in window;

/** A list that lies behind other screens, or gives way to a narrow layout, shows nothing anybody reads. */
const hasRoom = ({ clientWidth, clientHeight }: HTMLElement) => clientWidth > 0 && clientHeight > 0;

/** New messages rise from below and push the others up. */
function slideIn(layer: HTMLElement | null, firstNew: number) {
  if (!layer || window.matchMedia('(prefers-reduced-motion: reduce)').matches) return;
  let height = 0;
  for (const cell of layer.querySelectorAll<HTMLElement>('[data-index]')) {
    if (Number(cell.dataset.index) >= firstNew) height += cell.offsetHeight;
  }
  layer.animate([{ transform: `translateY(${height}px)` }, { transform: 'none' }], {
    duration: 340 * Math.min(2.2, Math.max(1, height / 70)),
    easing: 'cubic-bezier(0.215, 0.61, 0.355, 1)',
  });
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
  outline: 'none',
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
