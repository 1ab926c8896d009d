import { lockAsync, OrientationLock } from 'expo-screen-orientation';
import { useEffect } from 'react';
import { Dimensions, useWindowDimensions } from 'react-native';
import { TABLET_MIN_SHORT_SIDE } from './wide-layout';

// A device or browser that cannot be locked simply turns.
const ignore = () => {};

/** Phones stay upright, tablets turn. */
export function lockToDefaultOrientation() {
  const { width, height } = Dimensions.get('window');
  const tablet = Math.min(width, height) >= TABLET_MIN_SHORT_SIDE;
  lockAsync(tablet ? OrientationLock.DEFAULT : OrientationLock.PORTRAIT_UP).catch(ignore);
}

export function useDefaultOrientationPolicy() {
  const { width, height } = useWindowDimensions();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rule depends on the window's size
  useEffect(lockToDefaultOrientation, [width, height]);
}

/** For viewers of full-screen media. */
export function useAllowLandscapeWhileMounted() {
  useEffect(() => {
    lockAsync(OrientationLock.ALL).catch(ignore);
    return lockToDefaultOrientation;
  }, []);
}
