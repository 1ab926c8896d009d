import { lockAsync, OrientationLock } from 'expo-screen-orientation';
import { useEffect } from 'react';
import { Dimensions, useWindowDimensions } from 'react-native';
import { holdLayout } from './steady-layout';
import { TABLET_MIN_SHORT_SIDE } from './wide-measures';

/** Views that are shown now and may be looked at from any side. */
let turningViews = 0;

/** Phones stay upright, tablets turn. False where nothing can be locked: such a device or browser simply turns. */
function applyPolicy(): Promise<boolean> {
  const { width, height } = Dimensions.get('window');
  const tablet = Math.min(width, height) >= TABLET_MIN_SHORT_SIDE;
  const usual = tablet ? OrientationLock.DEFAULT : OrientationLock.PORTRAIT_UP;
  return lockAsync(turningViews > 0 ? OrientationLock.ALL : usual).then(
    () => true,
    () => false,
  );
}

function isPhoneAcross(): boolean {
  const { width, height } = Dimensions.get('window');
  return height < Math.min(width, TABLET_MIN_SHORT_SIDE);
}

/** The system turns a phone back a moment later. Until then its screens stay as they are, or they would change twice. */
async function returnToPolicy() {
  const release = holdLayout();
  const isLocked = await applyPolicy();
  if (!isLocked || turningViews > 0 || !isPhoneAcross()) return release();
  const turn = Dimensions.addEventListener('change', () => {
    if (isPhoneAcross()) return;
    turn.remove();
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
    turningViews += 1;
    void applyPolicy();
    return () => {
      turningViews -= 1;
      void returnToPolicy();
    };
  }, []);
}
