import { useEffect } from 'react';
import { type SharedValue, useAnimatedStyle, withTiming } from 'react-native-reanimated';
import { miniAppPull, NO_PULL } from './minimized-bar-pull';

/** Hidden pages keep running, far above the window. From below, they could scroll themselves into view. */
const HIDDEN_OFFSET = -10_000;
const RISE_ANIMATION = { duration: 160 };

interface SheetPosition {
  isActive: boolean;
  isHidden: boolean;
  /** Distance from the minimised bar up to the top of the sheet. */
  heightAboveBar: number;
  dragY: SharedValue<number>;
}

/** Positions the sheet. The styles follow the finger without re-rendering the page. */
export function useSheetPosition({ isActive, isHidden, heightAboveBar, dragY }: SheetPosition) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a sheet rises once, to its position at that moment
  useEffect(() => {
    if (isHidden) {
      if (isActive) miniAppPull.set(NO_PULL); // the bar may have disappeared in the middle of a pull
    } else if (miniAppPull.get() !== NO_PULL) {
      miniAppPull.set(
        withTiming(heightAboveBar, RISE_ANIMATION, (isFinished) => {
          'worklet';
          if (isFinished) miniAppPull.set(NO_PULL);
        }),
      );
    }
  }, [isHidden]);

  const layerStyle = useAnimatedStyle(() => {
    const isInView = isActive && (!isHidden || miniAppPull.get() !== NO_PULL);
    return { transform: [{ translateY: isInView ? 0 : HIDDEN_OFFSET }] };
  });
  const sheetStyle = useAnimatedStyle(() => {
    const pull = miniAppPull.get();
    const offsetBehindBar = pull === NO_PULL ? 0 : Math.max(0, heightAboveBar - pull);
    return { transform: [{ translateY: dragY.get() + offsetBehindBar }] };
  });
  return { layerStyle, sheetStyle };
}
