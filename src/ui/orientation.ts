import { lockAsync, OrientationLock } from 'expo-screen-orientation';
import { useEffect } from 'react';
import { Dimensions, useWindowDimensions } from 'react-native';
import { TABLET_MIN_SHORT_SIDE } from './wide-layout';

// A device or browser that cannot be locked simply turns.
const ignore = () => {};

/** Views that are shown now and may be looked at from any side. */
let turningViews = 0;

/** Phones stay upright, tablets turn. */
function applyPolicy() {
  const { width, height } = Dimensions.get('window');
  const tablet = Math.min(width, height) >= TABLET_MIN_SHORT_SIDE;
  const usual = tablet ? OrientationLock.DEFAULT : OrientationLock.PORTRAIT_UP;
  lockAsync(turningViews > 0 ? OrientationLock.ALL : usual).catch(ignore);
}

export function useDefaultOrientationPolicy() {
  const { width, height } = useWindowDimensions();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rule depends on the window's size
  useEffect(applyPolicy, [width, height]);
}

/** For viewers of full-screen media. */
export function useAllowLandscapeWhileMounted() {
  useEffect(() => {
    turningViews += 1;
    applyPolicy();
    return () => {
      turningViews -= 1;
      applyPolicy();
    };
  }, []);
}
