import { type ComponentRef, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import Animated, {
  Easing,
  useAnimatedStyle,
  useDerivedValue,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import {
  advanceRow,
  createCarouselRow,
  type Direction,
  getSlideDirection,
  getVisiblePage,
  insertNextPage,
  updatePageOrder,
} from './carousel-pages';
import { CoverableArea } from './cover';
import { horizontalSwipeProps } from './horizontal-swipe-props';
import { inertRef } from './inert-ref';
import { useTrackpadPaging } from './trackpad-paging';

/** A drag of at least this distance changes the page. */
const COMMIT_DISTANCE = 60;
const SLIDE_ANIMATION = { duration: 220, easing: Easing.out(Easing.cubic) };
const CANCEL_ANIMATION = { duration: 180, easing: Easing.out(Easing.cubic) };

/** Returns how far the row follows a drag: with resistance where there is no page. */
function applyResistance(distance: number, hasPrevious: boolean, hasNext: boolean): number {
  'worklet';
  const hasPageThere = distance < 0 ? hasNext : hasPrevious;
  return hasPageThere ? distance : distance / 4;
}

interface CarouselProps {
  /** All pages; only the active one and its neighbours are rendered. */
  order: string[];
  activeId: string;
  /** Called when a swipe has changed the page. */
  onChoose(id: string): void;
  width: number;
  /** False while it is out of sight, where it jumps instead of sliding. */
  focused: boolean;
}

export type Carousel = ReturnType<typeof useCarousel>;

/**
 * Lets the user swipe between lists that are side by side. When another page is chosen elsewhere, the row
 * slides to it.
 */
export function useCarousel({ order, activeId, onChoose, width, focused }: CarouselProps) {
  const [row, setRow] = useState(() => createCarouselRow(activeId, order));
  const visibleId = getVisiblePage(row);
  const index = order.indexOf(visibleId ?? '');
  /** The visible page, or the one that the row is sliding to. */
  const targetId = useRef(activeId);

  const offset = useSharedValue(0);
  const restingOffset = -row.position * width;
  /** The index of the visible page, and a fraction for how far it has been swiped. */
  const position = useDerivedValue(
    () => Math.max(0, index) - (width > 0 ? (offset.get() - restingOffset) / width : 0),
  );

  const finishSlide = (direction: Direction) => setRow((current) => advanceRow(current, direction, order));
  /** Returns to the active page, wherever an interrupted slide has left the row. */
  const resnap = () => {
    if (visibleId === targetId.current) offset.set(restingOffset);
    else jumpTo(targetId.current);
  };
  const jumpTo = (id: string) => {
    setRow(createCarouselRow(id, order));
    offset.set(0);
  };

  const slideToward = (direction: Direction, onFinish: (direction: Direction) => void) => {
    'worklet';
    offset.set(
      withTiming(restingOffset - direction * width, SLIDE_ANIMATION, (finished) => {
        'worklet';
        if (finished) scheduleOnRN(onFinish, direction);
        else scheduleOnRN(resnap);
      }),
    );
  };

  // The page was changed elsewhere: by tabs, a button, or because a page was removed.
  // biome-ignore lint/correctness/useExhaustiveDependencies: reacts only to that choice
  useLayoutEffect(() => {
    if (targetId.current === activeId) return;
    targetId.current = activeId;
    const direction = getSlideDirection(visibleId, activeId, order);
    if (direction === null || !focused || width === 0) {
      jumpTo(activeId);
      return;
    }
    setRow((current) => insertNextPage(current, activeId, direction));
    slideToward(direction, finishSlide);
  }, [activeId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text represents the list of pages
  useLayoutEffect(() => {
    setRow((current) => (getVisiblePage(current) === activeId ? updatePageOrder(current, order) : current));
  }, [order.join()]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new width moves the row
  useLayoutEffect(() => offset.set(restingOffset), [width]);

  const handleSwipe = (direction: Direction) => {
    const target = row.pages.find(({ position }) => position === row.position + direction);
    if (!target) return;
    finishSlide(direction);
    targetId.current = target.id;
    onChoose(target.id);
  };
  const hasNext = index >= 0 && index < order.length - 1;
  const hasPrevious = index > 0;

  // Both handlers must refer to `restingOffset` themselves: the library keeps the previous handler unless a
  // value that the handler refers to directly has changed.
  const pan = usePanGesture({
    activeOffsetX: [-16, 16],
    failOffsetY: [-28, 28],
    onUpdate: ({ translationX }) => {
      'worklet';
      offset.set(restingOffset + applyResistance(translationX, hasPrevious, hasNext));
    },
    onDeactivate: ({ translationX }) => {
      'worklet';
      const canMove = translationX < 0 ? hasNext : hasPrevious;
      if (canMove && Math.abs(translationX) >= COMMIT_DISTANCE)
        slideToward(translationX < 0 ? 1 : -1, handleSwipe);
      else offset.set(withTiming(restingOffset, CANCEL_ANIMATION));
    },
  });
  const springBack = () => offset.set(withTiming(restingOffset, CANCEL_ANIMATION));
  const trackpad = {
    swipeTo: (distance: number) =>
      offset.set(restingOffset + applyResistance(distance, hasPrevious, hasNext)),
    turnPage: (direction: Direction) => {
      if (direction > 0 ? hasNext : hasPrevious) slideToward(direction, handleSwipe);
      else springBack();
    },
    springBack,
  };

  const rowStyle = useAnimatedStyle(() => ({ transform: [{ translateX: offset.get() }] }));
  return { pages: row.pages, visibleId, width, position, pan, trackpad, rowStyle, resnap };
}

interface PageCarouselProps {
  carousel: Carousel;
  renderPage(id: string, isVisible: boolean): ReactNode;
}

export function PageCarousel({ carousel, renderPage }: PageCarouselProps) {
  const { pages, visibleId, width } = carousel;
  const viewport = useRef<ComponentRef<typeof View>>(null);
  useTrackpadPaging(viewport, carousel.trackpad);
  return (
    <View ref={viewport} style={styles.viewport} {...horizontalSwipeProps}>
      <GestureDetector gesture={carousel.pan}>
        {/* This view does not move: a browser would not detect the next touch where the row has moved to. */}
        <View style={styles.row} collapsable={false}>
          <Animated.View style={[styles.row, carousel.rowStyle]}>
            {pages.map(({ id, position }) => (
              <View
                key={id}
                ref={inertRef(id !== visibleId)}
                style={[styles.page, { left: position * width, width }]}
              >
                <CoverableArea isCovered={id !== visibleId}>{renderPage(id, id === visibleId)}</CoverableArea>
              </View>
            ))}
          </Animated.View>
        </View>
      </GestureDetector>
    </View>
  );
}

const styles = StyleSheet.create({
  viewport: { flex: 1, overflow: 'hidden' },
  row: { flex: 1 },
  page: { position: 'absolute', top: 0, bottom: 0 },
});
