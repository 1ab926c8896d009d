import { useState } from 'react';
import { useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

const OPENING_MS = 240;
const CLOSING_MS = 200;

export type PickerExpansion = ReturnType<typeof usePickerExpansion>;

/** Expands the quick reactions to the full picker, and collapses them again. */
export function usePickerExpansion() {
  const [isOpen, setOpen] = useState(false);
  /** Stays true until the picker has closed. */
  const [hasGrid, setHasGrid] = useState(false);
  const progress = useSharedValue(0);

  const toggle = () => {
    setOpen(!isOpen);
    if (!isOpen) {
      setHasGrid(true);
      progress.set(withTiming(1, { duration: OPENING_MS }));
      return;
    }
    const onClosed = (finished?: boolean) => {
      'worklet';
      if (finished) scheduleOnRN(setHasGrid, false);
    };
    progress.set(withTiming(0, { duration: CLOSING_MS }, onClosed));
  };
  return { isOpen, hasGrid, progress, toggle };
}
