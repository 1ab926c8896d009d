import { useState } from 'react';
import { useSharedValue, withTiming } from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';

const EXPANSION_MS = 240;
const COLLAPSE_MS = 200;

export type PickerExpansion = ReturnType<typeof usePickerExpansion>;

/** Expands the quick reactions to the full picker, and collapses them again. */
export function usePickerExpansion() {
  const [isExpanded, setExpanded] = useState(false);
  /** Stays true until the collapse animation has finished. */
  const [isGridVisible, setGridVisible] = useState(false);
  const progress = useSharedValue(0);

  const toggle = () => {
    setExpanded(!isExpanded);
    if (!isExpanded) {
      setGridVisible(true);
      progress.set(withTiming(1, { duration: EXPANSION_MS }));
      return;
    }
    const onCollapsed = (finished?: boolean) => {
      'worklet';
      if (finished) scheduleOnRN(setGridVisible, false);
    };
    progress.set(withTiming(0, { duration: COLLAPSE_MS }, onCollapsed));
  };
  return { isExpanded, isGridVisible, progress, toggle };
}
