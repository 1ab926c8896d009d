import { memo, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef, useState } from 'react';
import { perAccountAndMode } from '@/core/account-store';
import type { FeedItem } from '@/model/types/feed';
import { type CardListProps, FIRST_CARD_GAP, NEAR_TOP } from './card-list-types';
import { getInitialRange, type RenderedRange, skipRemovedCards, updateRenderedRange } from './rendered-range';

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

const SPACER = { flexShrink: 0 } as const;

const getKeys = (items: FeedItem[]) => items.map(({ messageId }) => messageId);
const getTop = (element: Element) => element.getBoundingClientRect().top;

/**
 * Heights of the cards that have been rendered once, for each width of the window. A list that is mounted
 * again, as after a search, needs them to find the cards at its offset.
 */
const getHeightsByWidth = perAccountAndMode(() => new Map<number, Map<string, number>>());
function getHeights() {
  const heights = getHeightsByWidth().get(window.innerWidth) ?? new Map<string, number>();
  getHeightsByWidth().set(window.innerWidth, heights);
  return heights;
}

/** Smaller differences between measured positions are rounding errors. */
const MIN_SHIFT = 0.1;
/** Scrolling has stopped after this long without a scroll event. */
const SCROLL_END_MS = 150;

/**
 * Virtualised list: renders only the cards around the viewport, with spacers in place of the others. The
 * upper spacer absorbs every change above the card being read, because we must not scroll a list while the
 * user is scrolling it.
 */
export function CardList(props: CardListProps) {
  'use no memo'; // heights are measured and stored outside React state

  const { items, renderCard, top, bottom, empty, header, controlsHeader, startOffset, onMeasure, ref } =
    props;
  const scroller = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const upperSpacer = useRef<HTMLDivElement>(null);
  const heights = getHeights();
  const [range, setRange] = useState<RenderedRange>(() => {
    const initialRange = getInitialRange(items.length);
    if (startOffset === 0) return initialRange;
    const firstTop = header.height + FIRST_CARD_GAP - startOffset;
    const view = { keys: getKeys(items), heights, firstTop, viewHeight: window.innerHeight, isAtTop: false };
    return updateRenderedRange(initialRange, view).range;
  });
  const [previousItems, setPreviousItems] = useState(items);
  // Must run before the new items are rendered: the first card of the range may no longer exist.
  if (previousItems !== items) {
    setPreviousItems(items);
    setRange(skipRemovedCards(range, getKeys(previousItems), getKeys(items)));
  }
  const spacerHeight = useRef(0);
  /** Positions at which to keep the visible cards. Empty at the top, where new cards push the others down. */
  const anchors = useRef<{ key: string; top: number; bottom: number }[]>([]);
  /** A requested scroll to the top, which starts once the first cards are rendered, or is `running`. */
  const topScroll = useRef<'smooth' | 'instant' | 'running' | null>(null);
  const frame = useRef(0);
  const scrollEndTimer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const getCells = () => [...(content.current?.querySelectorAll<HTMLElement>(':scope > [data-card]') ?? [])];
  const setSpacerHeight = (height: number) => {
    spacerHeight.current = height;
    upperSpacer.current!.style.height = `${height}px`;
  };

  const saveAnchors = useEffectEvent(() => {
    const element = scroller.current!;
    const headerBottom = getTop(element) + header.height;
    const isAtTop = range.from === null && element.scrollTop < NEAR_TOP;
    anchors.current = [];
    if (isAtTop || topScroll.current) return;
    for (const cell of getCells()) {
      const { top, bottom } = cell.getBoundingClientRect();
      if (bottom > headerBottom) anchors.current.push({ key: cell.dataset.card!, top, bottom });
    }
  });
  const restoreAnchor = useEffectEvent(() => {
    const renderedCells = new Map(getCells().map((cell) => [cell.dataset.card, cell]));
    const anchor = anchors.current.find(({ key }) => renderedCells.has(key));
    if (!anchor) {
      // The user has jumped to other cards, or is at the top.
      if (anchors.current.length > 0 || range.from === null) setSpacerHeight(range.above);
      return;
    }
    const { top, height } = renderedCells.get(anchor.key)!.getBoundingClientRect();
    const viewport = scroller.current!.getBoundingClientRect();
    let targetTop = anchor.top;
    // Keeps the end of a long text in view when it collapses. Otherwise the user would skip the next cards.
    if (anchor.top < viewport.top)
      targetTop = Math.max(targetTop, Math.min(anchor.bottom, viewport.bottom) - height);
    const shift = top - targetTop;
    if (Math.abs(shift) < MIN_SHIFT) return;
    // A spacer cannot be smaller than 0. Scrolling makes up for the rest.
    const remainingShift = Math.max(0, shift - spacerHeight.current);
    setSpacerHeight(Math.max(0, spacerHeight.current - shift));
    if (remainingShift > 0) scroller.current!.scrollTop += remainingShift;
  });
  /** Gives the upper spacer the height that its cards will need. Only while the user is not scrolling. */
  const correctSpacer = useEffectEvent(() => {
    const change = Math.round(range.above - spacerHeight.current);
    if (change === 0 || topScroll.current) return;
    setSpacerHeight(spacerHeight.current + change);
    scroller.current!.scrollTop += change;
    saveAnchors();
  });
  const scheduleSpacerCorrection = () => {
    clearTimeout(scrollEndTimer.current);
    scrollEndTimer.current = setTimeout(() => correctSpacer(), SCROLL_END_MS);
  };

  /** Renders what has come into view immediately, and cards further ahead one per frame. */
  const updateRange = useEffectEvent(() => {
    const element = scroller.current;
    if (!element || element.clientHeight === 0) return; // hidden behind another screen
    const renderedCells = getCells();
    for (const cell of renderedCells) heights.set(cell.dataset.card!, cell.offsetHeight);
    const first = renderedCells[0];
    const { range: newRange, isComplete } = updateRenderedRange(range, {
      keys: getKeys(items),
      heights,
      firstTop: first ? getTop(first) - getTop(element) : header.height,
      viewHeight: element.clientHeight,
      isAtTop: element.scrollTop < NEAR_TOP,
    });
    if (newRange !== range) setRange(newRange);
    if (!isComplete) scheduleUpdate();
    const { scrollTop: offset, clientHeight: height, scrollHeight: contentHeight } = element;
    onMeasure({ offset, height, contentHeight });
  });
  const scheduleUpdate = () => {
    cancelAnimationFrame(frame.current);
    frame.current = requestAnimationFrame(() => updateRange());
  };

  const startScrollToTop = () => {
    const element = scroller.current!;
    const isSmooth = topScroll.current === 'smooth';
    topScroll.current = isSmooth && element.scrollTop > 0 ? 'running' : null;
    anchors.current = [];
    setSpacerHeight(0);
    // Scrolls only a short distance, through cards that are already rendered.
    element.scrollTop = isSmooth ? Math.min(element.scrollTop, element.clientHeight / 2) : 0;
    if (isSmooth) element.scrollTo({ top: 0, behavior: 'smooth' });
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when other cards are rendered
  useLayoutEffect(() => {
    if (topScroll.current === 'smooth' || topScroll.current === 'instant') startScrollToTop();
    else restoreAnchor();
  }, [range]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other cards may have other heights
  useLayoutEffect(() => {
    scheduleUpdate();
    scheduleSpacerCorrection();
  }, [items, range]);
  const isHeaderMeasured = header.height > 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once the cards are below their header
  useLayoutEffect(() => {
    setSpacerHeight(range.above);
    scroller.current!.scrollTop = startOffset;
    saveAnchors();
  }, [isHeaderMeasured]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs only on mount
  useLayoutEffect(() => {
    updateRange();
    const observer = new ResizeObserver(() => {
      restoreAnchor();
      scheduleUpdate();
    });
    observer.observe(content.current!);
    observer.observe(scroller.current!);
    return () => {
      observer.disconnect();
      cancelAnimationFrame(frame.current);
      clearTimeout(scrollEndTimer.current);
    };
  }, []);

  const onScroll = () => {
    const offset = scroller.current!.scrollTop;
    if (offset <= 0) topScroll.current = null;
    if (controlsHeader) header.reset(offset);
    saveAnchors();
    updateRange();
    scheduleSpacerCorrection();
  };
  const cancelScrollToTop = () => {
    topScroll.current = null;
  };
  useImperativeHandle(ref, () => ({
    scrollToTop(animated) {
      topScroll.current = animated ? 'smooth' : 'instant';
      setRange(getInitialRange(items.length));
    },
  }));

  const start = range.from
    ? Math.max(
        0,
        items.findIndex(({ messageId }) => messageId === range.from),
      )
    : 0;
  return (
    <div
      ref={scroller}
      style={SCROLLER}
      onScroll={onScroll}
      onWheel={cancelScrollToTop}
      onPointerDown={cancelScrollToTop}
      role="feed"
      aria-label="Записи"
    >
      <div ref={content} style={{ ...CONTENT, paddingTop: header.height + FIRST_CARD_GAP }}>
        {top}
        {items.length === 0 ? empty : null}
        <div ref={upperSpacer} style={SPACER} />
        {items.slice(start, start + range.count).map((item) => (
          <Cell key={item.messageId} item={item} renderCard={renderCard} />
        ))}
        <div style={{ ...SPACER, height: items.length > start + range.count ? range.below : 0 }} />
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
