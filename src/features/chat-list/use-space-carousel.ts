import { useLayoutEffect, useRef, useState } from 'react';
import { usePanGesture } from 'react-native-gesture-handler';
import {
  Easing,
  useAnimatedStyle,
  useDerivedValue,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { useSpacesStore } from '@/store/spaces-store';
import {
  advanced,
  carouselAround,
  type Direction,
  directionTo,
  refilled,
  shownSpace,
  withNext,
} from './carousel-pages';

const COMMIT_DISTANCE = 60;
const COMMIT = { duration: 220, easing: Easing.out(Easing.cubic) };
const CANCEL = { duration: 180, easing: Easing.out(Easing.cubic) };

/** Lets the chat lists of the spaces be swiped through; the list in view is that of the active space. */
export function useSpaceCarousel(width: number, focused: boolean) {
  const spaces = useSpacesStore((state) => state.spaces);
  const activeSpaceId = useSpacesStore((state) => state.activeSpaceId);
  const spaceIds = spaces.map(({ id }) => id);
  const order = spaceIds.join();
  const [carousel, setCarousel] = useState(() => carouselAround(activeSpaceId, spaceIds));
  const shown = shownSpace(carousel);
  const index = spaceIds.indexOf(shown ?? '');
  /** The space that is in view, or that the row is sliding to. */
  const heading = useRef(activeSpaceId);

  const offset = useSharedValue(0);
  const resting = -carousel.at * width;
  const position = useDerivedValue(
    () => Math.max(0, index) - (width > 0 ? (offset.get() - resting) / width : 0),
  );

  const settle = (direction: Direction) => setCarousel((current) => advanced(current, direction, spaceIds));
  /** Back to the active space, wherever a slide that was cut short has left the row. */
  const resnap = () => {
    const active = useSpacesStore.getState().activeSpaceId;
    if (shownSpace(carousel) === active) offset.set(resting);
    else jumpTo(active);
  };
  const jumpTo = (spaceId: string) => {
    setCarousel(carouselAround(spaceId, spaceIds));
    offset.set(0);
  };

  const slideToward = (direction: Direction, onDone: (direction: Direction) => void) => {
    'worklet';
    offset.set(
      withTiming(resting - direction * width, COMMIT, (finished) => {
        'worklet';
        if (finished) scheduleOnRN(onDone, direction);
        else scheduleOnRN(resnap);
      }),
    );
  };

  // Somebody else chose another space: the chips, the tab button, a removed space.
  // biome-ignore lint/correctness/useExhaustiveDependencies: reacts to that choice alone
  useLayoutEffect(() => {
    if (heading.current === activeSpaceId) return;
    heading.current = activeSpaceId;
    const direction = directionTo(shown, activeSpaceId, spaceIds);
    if (direction === null || !focused || width === 0) {
      jumpTo(activeSpaceId);
      return;
    }
    setCarousel((current) => withNext(current, activeSpaceId, direction));
    slideToward(direction, settle);
  }, [activeSpaceId]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `order` stands for the list of spaces
  useLayoutEffect(() => {
    setCarousel((current) => (shownSpace(current) === activeSpaceId ? refilled(current, spaceIds) : current));
  }, [order]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another width moves the row
  useLayoutEffect(() => offset.set(resting), [width]);

  const swiped = (direction: Direction) => {
    const target = carousel.pages.find(({ place }) => place === carousel.at + direction);
    if (!target) return;
    settle(direction);
    heading.current = target.spaceId;
    useSpacesStore.getState().setActiveSpace(target.spaceId);
  };
  const hasNext = index >= 0 && index < spaceIds.length - 1;
  const hasPrevious = index > 0;

  const pan = usePanGesture({
    activeOffsetX: [-16, 16],
    failOffsetY: [-28, 28],
    onUpdate: ({ translationX }) => {
      'worklet';
      const mayMove = translationX < 0 ? hasNext : hasPrevious;
      offset.set(resting + (mayMove ? translationX : translationX / 4));
    },
    onDeactivate: ({ translationX }) => {
      'worklet';
      const direction = translationX < 0 ? 1 : -1;
      const mayMove = translationX < 0 ? hasNext : hasPrevious;
      if (mayMove && Math.abs(translationX) >= COMMIT_DISTANCE) slideToward(direction, swiped);
      else offset.set(withTiming(resting, CANCEL));
    },
  });

  const rowStyle = useAnimatedStyle(() => ({ transform: [{ translateX: offset.get() }] }));
  return { pages: carousel.pages, shown, position, pan, rowStyle, resnap };
}
