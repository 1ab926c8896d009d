import { lockAsync, OrientationLock } from 'expo-screen-orientation';
import { useEffect } from 'react';
import { Dimensions, useWindowDimensions } from 'react-native';
import { freezeLayout } from './freeze-layout';
import { TABLET_MIN_SHORT_SIDE } from './wide-measures';

/** Number of visible views that may be used in any orientation. */
let landscapeViews = 0;

/**
 * Locks phones to portrait and lets tablets rotate. Resolves to false where locking is not supported: such a
 * device or browser always rotates.
 */
function applyPolicy(): Promise<boolean> {
  const { width, height } = Dimensions.get('window');
  const isTablet = Math.min(width, height) >= TABLET_MIN_SHORT_SIDE;
  const defaultLock = isTablet ? OrientationLock.DEFAULT : OrientationLock.PORTRAIT_UP;
  return lockAsync(landscapeViews > 0 ? OrientationLock.ALL : defaultLock).then(
    () => true,
    () => false,
  );
}

function isPhoneInLandscape(): boolean {
  const { width, height } = Dimensions.get('window');
  return height < Math.min(width, TABLET_MIN_SHORT_SIDE);
}

/**
 * The system rotates a phone back a moment later. Its screens keep their layout until then, as they would
 * change twice otherwise.
 */
async function restorePolicy() {
  const release = freezeLayout();
  const isLocked = await applyPolicy();
  if (!isLocked || landscapeViews > 0 || !isPhoneInLandscape()) return release();
  const subscription = Dimensions.addEventListener('change', () => {
    if (isPhoneInLandscape()) return;
    subscription.remove();
    release();
  });
}

export function useDefaultOrientationPolicy() {
  const { width, height } = useWindowDimensions();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the rule depends on the window's size
  useEffect(() => void applyPolicy(), [width, height]);
}

/** For viewers of full-screen media. */
export function useAllowLandscapeWhileMounted() {
  useEffect(() => {
    landscapeViews += 1;
    void applyPolicy();
    return () => {
      landscapeViews -= 1;
      void restorePolicy();
    };
  }, []);
}
