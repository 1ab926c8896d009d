import { memo, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import type { FeedItem } from '@/model/types/feed';
import { type CardListProps, FIRST_CARD_GAP, NEAR_TOP } from './card-list-types';
import { firstPart, type RenderedRange, skipRemovedCards, updateRenderedRange } from './rendered-range';

const SCROLLER = {
  position: 'absolute',
  inset: 0,
  display: 'flex',
  flexDirection: 'column',
  overflowX: 'hidden',
  overflowY: 'auto',
  overflowAnchor: 'none',
  overscrollBehavior: 'contain',
  scrollbarWidth: 'none',
  touchAction: 'pan-y',
} as const;
const CONTENT = { display: 'flex', flexDirection: 'column', flexGrow: 1, flexShrink: 0 } as const;
const CELL = { display: 'flex', flexDirection: 'column', flexShrink: 0, overflow: 'clip' } as const;

const ROOM = { flexShrink: 0 } as const;

const keysOf = (items: FeedItem[]) => items.map(({ messageId }) => messageId);
const topOf = (element: Element) => element.getBoundingClientRect().top;

/** A user who has not scrolled for this long is reading. */
const REST_MS = 150;

/**
 * Virtualised list: renders only the cards around the viewport, with spacers in place of the others. The
 * upper spacer absorbs every change above the card being read, because we must not scroll a list while the
 * user is scrolling it.
 */
export function CardList(props: CardListProps) {
  'use no memo'; // heights are measured and kept outside React state

  const { items, renderCard, top, bottom, empty, header, isScrolled, startOffset, onMeasure, ref } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const roomAbove = useRef<HTMLDivElement>(null);
  const [part, setPart] = useState<RenderedRange>(() => firstPart(items.length));
  const [itemsBefore, setItemsBefore] = useState(items);
  if (itemsBefore !== items) {
    setItemsBefore(items);
    setPart(skipRemovedCards(part, keysOf(itemsBefore), keysOf(items))); // before anything is rendered
  }
  const [heights] = useState(() => new Map<string, number>());
  const room = useRef(0);
  /** Positions of the cards being read. Empty at the top, where new cards push the others down. */
  const places = useRef<{ key: string; top: number; bottom: number }[]>([]);
  /** An automatic scroll to the top, which has to render the top first. */
  const rise = useRef<'asked' | 'at once' | 'under way' | null>(null);
  const frame = useRef(0);
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);

  const cells = () => [...(content.current?.querySelectorAll<HTMLElement>(':scope > [data-card]') ?? [])];
  const setRoom = (height: number) => {
    room.current = height;
    roomAbove.current!.style.height = `${height}px`;
  };

  const notePlaces = useEffectEvent(() => {
    const element = scroller.current!;
    const readingLine = topOf(element) + header.height;
    const isHeld = !rise.current && (part.from !== null || element.scrollTop >= NEAR_TOP);
    places.current = isHeld
      ? cells()
          .filter((cell) => cell.getBoundingClientRect().bottom > readingLine)
          .map((cell) => {
            const { top, bottom } = cell.getBoundingClientRect();
            return { key: cell.dataset.card!, top, bottom };
          })
      : [];
  });
  const holdPlaces = useEffectEvent(() => {
    const drawn = new Map(cells().map((cell) => [cell.dataset.card, cell]));
    const held = places.current.find(({ key }) => drawn.has(key));
    if (!held) {
      // The reader has jumped, or is at the top.
      if (places.current.length > 0 || part.from === null) setRoom(part.above);
      return;
    }
    const { top, height } = drawn.get(held.key)!.getBoundingClientRect();
    const view = scroller.current!.getBoundingClientRect();
    let place = held.top;
    // Keeps the end of a long text in view when it collapses: the next cards would move past unseen.
    if (held.top < view.top) place = Math.max(place, Math.min(held.bottom, view.bottom) - height);
    const moved = top - place;
    if (Math.abs(moved) < 0.1) return;
    const missing = Math.max(0, moved - room.current);
    setRoom(Math.max(0, room.current - moved));
    if (missing > 0) scroller.current!.scrollTop += missing;
  });
  /** At rest, gives the upper spacer the height that its cards will need. */
  const settle = useEffectEvent(() => {
    const change = Math.round(part.above - room.current);
    if (change === 0 || rise.current) return;
    setRoom(room.current + change);
    scroller.current!.scrollTop += change;
    notePlaces();
  });
  const settleSoon = () => {
    clearTimeout(resting.current);
    resting.current = setTimeout(() => settle(), REST_MS);
  };

  /** Renders what has come into view immediately, and cards further ahead one per frame. */
  const look = useEffectEvent(() => {
    const element = scroller.current;
    if (!element || element.clientHeight === 0) return; // hidden behind another screen
    const drawn = cells();
    for (const cell of drawn) heights.set(cell.dataset.card!, cell.offsetHeight);
    const first = drawn[0];
    const wanted = updateRenderedRange(part, {
      keys: keysOf(items),
      heights,
      firstTop: first ? topOf(first) - topOf(element) : header.height,
      viewHeight: element.clientHeight,
      isAtTop: element.scrollTop < NEAR_TOP,
    });
    if (wanted.part !== part) setPart(wanted.part);
    if (!wanted.isComplete) lookSoon();
    const { scrollTop: offset, clientHeight: height, scrollHeight: contentHeight } = element;
    onMeasure({ offset, height, contentHeight });
  });
  const lookSoon = () => {
    cancelAnimationFrame(frame.current);
    frame.current = requestAnimationFrame(() => look());
  };

  const beginRise = () => {
    const element = scroller.current!;
    const isSmooth = rise.current === 'asked';
    rise.current = isSmooth && element.scrollTop > 0 ? 'under way' : null;
    places.current = [];
    setRoom(0);
    // The distance is short, through cards that are rendered.
    element.scrollTop = isSmooth ? Math.min(element.scrollTop, element.clientHeight / 2) : 0;
    if (isSmooth) element.scrollTo({ top: 0, behavior: 'smooth' });
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when other cards are rendered
  useLayoutEffect(() => {
    if (rise.current === 'asked' || rise.current === 'at once') beginRise();
    else holdPlaces();
  }, [part]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other cards may have other heights
  useLayoutEffect(() => {
    lookSoon();
    settleSoon();
  }, [items, part]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only on mount
  useLayoutEffect(() => {
    scroller.current!.scrollTop = startOffset;
    look();
    const observer = new ResizeObserver(() => {
      holdPlaces();
      lookSoon();
    });
    observer.observe(content.current!);
    observer.observe(scroller.current!);
    return () => {
      observer.disconnect();
      cancelAnimationFrame(frame.current);
      clearTimeout(resting.current);
    };
  }, []);

  const scroll = () => {
    const offset = scroller.current!.scrollTop;
    if (offset <= 0) rise.current = null;
    if (isScrolled) header.reset(offset);
    notePlaces();
    look();
    settleSoon();
  };
  const letGo = () => {
    rise.current = null;
  };
  useImperativeHandle(ref, () => ({
    scrollToTop(animated) {
      rise.current = animated ? 'asked' : 'at once';
      setPart(firstPart(items.length));
    },
  }));

  const start = part.from
    ? Math.max(
        0,
        items.findIndex(({ messageId }) => messageId === part.from),
      )
    : 0;
  return (
    <div
      ref={scroller}
      style={SCROLLER}
      onScroll={scroll}
      onWheel={letGo}
      onPointerDown={letGo}
      role="feed"
      aria-label="Записи"
    >
      <div ref={content} style={{ ...CONTENT, paddingTop: header.height + FIRST_CARD_GAP }}>
        {top}
        {items.length === 0 ? empty : null}
        <div ref={roomAbove} style={ROOM} />
        {items.slice(start, start + part.count).map((item) => (
          <Cell key={item.messageId} item={item} renderCard={renderCard} />
        ))}
        <div style={{ ...ROOM, height: items.length > start + part.count ? part.below : 0 }} />
        {bottom}
      </div>
    </div>
  );
}

const Cell = memo(function Cell({
  item,
  renderCard,
}: Pick<CardListProps, 'renderCard'> & { item: FeedItem }) {
  return (
    <article data-card={item.messageId} style={CELL}>
      {renderCard(item)}
    </article>
  );
});
