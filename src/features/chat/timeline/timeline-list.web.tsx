import { useVirtualizer, type Virtualizer } from '@tanstack/react-virtual';
import { memo, type ReactNode, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef } from 'react';
import type { TimelineEntry } from './entries';
import { estimateHeight } from './estimate-height';
import type { EntryPlace, TimelineListProps } from './timeline-list-types';

/** As near to the end as this, a new message is followed. */
const END_THRESHOLD = 40;
const PADDING = 12;
const SETTLE_MS = 250;

type List = Virtualizer<HTMLDivElement, HTMLDivElement, string>;

export function TimelineList({ entries, renderEntry, start, followsEnd, onReport, ref }: TimelineListProps) {
  'use no memo'; // the virtualizer is one object that changes inside

  const scroller = useRef<HTMLDivElement>(null);
  const width = useRef(window.innerWidth);
  /** Where the list was told to stand. Heights are guessed at first, so it is put there until they are known. */
  const wanted = useRef<EntryPlace | null>(start);
  const settled = useRef<ReturnType<typeof setTimeout>>(undefined);
  const startsAtEnd = useRef(start === null);

  const list: List = useVirtualizer<HTMLDivElement, HTMLDivElement, string>({
    count: entries.length,
    getScrollElement: () => scroller.current,
    getItemKey: (index) => entries[index]!.key,
    estimateSize: (index) => estimateHeight(entries[index]!, width.current),
    initialRect: { width: width.current, height: window.innerHeight },
    paddingStart: PADDING,
    paddingEnd: PADDING,
    overscan: 6,
    anchorTo: 'end',
    followOnAppend: followsEnd,
    scrollEndThreshold: END_THRESHOLD,
    onChange: () => scheduleReport(),
  });

  const report = useEffectEvent(() => {
    const element = scroller.current;
    if (!element || element.clientHeight === 0) return;
    if (wanted.current) put(wanted.current);
    const offset = element.scrollTop;
    const height = element.clientHeight;
    const visible = list
      .getVirtualItems()
      .filter((item) => item.end > offset && item.start < offset + height && entries[item.index])
      .map((item) => ({ entry: entries[item.index]!, top: item.start - offset, bottom: item.end - offset }));
    onReport({
      height,
      visible,
      toStart: offset - PADDING,
      toEnd: Math.max(0, element.scrollHeight - offset - height - PADDING),
    });
  });
  const frame = useRef(0);
  const scheduleReport = () => {
    if (frame.current) return;
    frame.current = requestAnimationFrame(() => {
      frame.current = 0;
      report();
    });
  };

  const put = (place: EntryPlace): boolean => {
    const index = entries.findIndex((entry) => entry.key === place.key);
    if (index < 0) return false;
    if ('middle' in place) {
      list.scrollToIndex(index, { align: 'center' });
    } else {
      const itemStart = list.measurementsCache[index]?.start ?? 0;
      list.scrollToOffset(Math.max(0, itemStart - place.top));
    }
    return true;
  };

  const settle = (place: EntryPlace) => {
    if (put(place)) settled.current ??= setTimeout(letGo, SETTLE_MS);
  };
  /** The reader moves the list himself, or everything in view has its height. */
  const letGo = () => {
    clearTimeout(settled.current);
    settled.current = undefined;
    wanted.current = null;
  };

  // A place can be asked for before its entry is there: it is taken as soon as it is.
  useLayoutEffect(() => {
    if (startsAtEnd.current && entries.length > 0) {
      startsAtEnd.current = false;
      list.scrollToEnd();
    } else if (wanted.current) {
      settle(wanted.current);
    }
  });

  // The composer grows and the keyboard opens: the newest message stays in view.
  // biome-ignore lint/correctness/useExhaustiveDependencies: `scheduleReport` does the same every time
  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    let height = element.clientHeight;
    const observer = new ResizeObserver(() => {
      const shrunk = height - element.clientHeight;
      width.current = element.clientWidth;
      height = element.clientHeight;
      if (shrunk !== 0) element.scrollTop += shrunk;
      scheduleReport();
    });
    observer.observe(element);
    return () => {
      observer.disconnect();
      cancelAnimationFrame(frame.current);
    };
  }, []);

  useImperativeHandle(ref, () => ({
    scrollToEnd: ({ animated = false } = {}) => list.scrollToEnd({ behavior: animated ? 'smooth' : 'auto' }),
    place: (place) => {
      clearTimeout(settled.current);
      settled.current = undefined;
      wanted.current = place;
      settle(place);
    },
  }));

  return (
    <div
      ref={scroller}
      style={SCROLLER}
      onWheel={letGo}
      onPointerDown={letGo}
      onKeyDown={letGo}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: people scroll with the keyboard
      tabIndex={0}
      role="log"
      aria-label="Сообщения"
    >
      <div style={{ position: 'relative', width: '100%', height: list.getTotalSize() }}>
        {list.getVirtualItems().map((item) => {
          const entry = entries[item.index];
          if (!entry) return null;
          return (
            <div
              key={item.key}
              data-index={item.index}
              ref={list.measureElement}
              style={{
                position: 'absolute',
                top: 0,
                left: 0,
                display: 'flex',
                flexDirection: 'column',
                width: '100%',
                transform: `translateY(${item.start}px)`,
              }}
            >
              <Cell entry={entry} render={renderEntry} />
            </div>
          );
        })}
      </div>
    </div>
  );
}

const SCROLLER = {
  position: 'absolute',
  inset: 0,
  overflowY: 'auto',
  overflowX: 'hidden',
  overflowAnchor: 'none',
  overscrollBehavior: 'contain',
  outline: 'none',
} as const;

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
