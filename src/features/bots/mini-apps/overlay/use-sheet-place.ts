import { useEffect } from 'react';
import { type SharedValue, useAnimatedStyle, withTiming } from 'react-native-reanimated';
import { miniAppPull, NO_PULL } from './pull';

/** Far above every window: a page out of view runs on there. From below it could scroll itself into view. */
const AWAY = -10_000;
const RISE = { duration: 160 };

interface Place {
  isActive: boolean;
  isHidden: boolean;
  /** How far the sheet's top lies above the bar of the minimised ones. */
  heightAboveBar: number;
  dragY: SharedValue<number>;
}

/** The styles follow fingers without the page being drawn anew. */
export function useSheetPlace({ isActive, isHidden, heightAboveBar, dragY }: Place) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: a sheet comes up once, to where it is then
  useEffect(() => {
    if (isHidden) {
      if (isActive) miniAppPull.set(NO_PULL); // the last bar may have gone in the middle of a pull
    } else if (miniAppPull.get() !== NO_PULL) {
      miniAppPull.set(
        withTiming(heightAboveBar, RISE, (isFinished) => {
          'worklet';
          if (isFinished) miniAppPull.set(NO_PULL);
        }),
      );
    }
  }, [isHidden]);

  const layerStyle = useAnimatedStyle(() => {
    const isInView = isActive && (!isHidden || miniAppPull.get() !== NO_PULL);
    return { transform: [{ translateY: isInView ? 0 : AWAY }] };
  });
  const sheetStyle = useAnimatedStyle(() => {
    const pull = miniAppPull.get();
    const behindBar = pull === NO_PULL ? 0 : Math.max(0, heightAboveBar - pull);
    return { transform: [{ translateY: dragY.get() + behindBar }] };
  });
  return { layerStyle, sheetStyle };
}
