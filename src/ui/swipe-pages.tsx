import { type ReactNode, useEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { GestureDetector, usePanGesture } from 'react-native-gesture-handler';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { outOfReach } from './out-of-reach';
import { swipesSideways } from './sideways-swipes';

const COMMIT_DISTANCE = 60;
const COMMIT = { duration: 150, easing: Easing.out(Easing.quad) };
const CANCEL = { duration: 180, easing: Easing.out(Easing.cubic) };
const CHANGE = { duration: 220, easing: Easing.out(Easing.cubic) };

interface SwipePagesProps {
  /** Of the page in view. */
  index: number;
  count: number;
  width: number;
  onChange(index: number): void;
  /** Only for the page in view and the ones beside it. */
  renderPage(index: number): ReactNode;
}

/** Pages side by side, swiped through or chosen from outside. */
export function SwipePages({ index, count, width, onChange, renderPage }: SwipePagesProps) {
  const offset = useSharedValue(-index * width);
  const before = useRef({ index, width });
  useEffect(() => {
    const isNeighbour = before.current.width === width && Math.abs(before.current.index - index) === 1;
    before.current = { index, width };
    const target = -index * width;
    if (offset.get() !== target) offset.set(isNeighbour ? withTiming(target, CHANGE) : target);
  }, [index, width, offset]);

  const pan = usePanGesture({
    activeOffsetX: [-16, 16],
    failOffsetY: [-28, 28],
    onUpdate: ({ translationX }) => {
      'worklet';
      const hasPage = translationX < 0 ? index < count - 1 : index > 0;
      offset.set(-index * width + (hasPage ? translationX : translationX / 4));
    },
    onDeactivate: ({ translationX }) => {
      'worklet';
      const next = translationX < 0 ? index + 1 : index - 1;
      if (next < 0 || next >= count || Math.abs(translationX) < COMMIT_DISTANCE) {
        offset.set(withTiming(-index * width, CANCEL));
        return;
      }
      offset.set(
        withTiming(-next * width, COMMIT, (finished) => {
          'worklet';
          if (finished) scheduleOnRN(onChange, next);
        }),
      );
    },
  });
  const row = useAnimatedStyle(() => ({ transform: [{ translateX: offset.get() }] }));
  return (
    <View style={styles.viewport} {...swipesSideways}>
      <GestureDetector gesture={pan}>
        {/* It stands still: where the row has gone, a browser would not look for the next finger. */}
        <View style={styles.viewport} collapsable={false}>
          <Animated.View style={[styles.viewport, row]}>
            {Array.from({ length: count }, (_, page) => (
              <View
                // biome-ignore lint/suspicious/noArrayIndexKey: a page is its place
                key={page}
                style={[styles.page, { left: page * width, width }]}
                ref={outOfReach(page !== index)}
                aria-hidden={page !== index}
              >
                {Math.abs(page - index) <= 1 ? renderPage(page) : null}
              </View>
            ))}
          </Animated.View>
        </View>
      </GestureDetector>
    </View>
  );
}

const styles = StyleSheet.create({
  viewport: { flex: 1 },
  page: { position: 'absolute', top: 0, bottom: 0 },
});
