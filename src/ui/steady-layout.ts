import { useEffect } from 'react';
import { Dimensions, useWindowDimensions } from 'react-native';
import { create } from 'zustand';
import { WIDE_LAYOUT_MIN_WIDTH } from './wide-measures';

/** What closes often makes room for the next thing, and a phone needs a moment to stand upright again. */
const SETTLE_MS = 1000;

const isWindowWide = () => Dimensions.get('window').width >= WIDE_LAYOUT_MIN_WIDTH;

/** The layout in which something was opened, as long as it is; null: the window's width decides. */
const useHeldLayout = create<{ isWide: boolean | null }>(() => ({ isWide: null }));

let holders = 0;
let release: ReturnType<typeof setTimeout> | undefined;

/**
 * While something is open or half done, the screens stay as they are, whatever the window does: the other layout has
 * screens of its own, and what is open in these would be lost.
 */
export function useSteadyLayout(active: boolean) {
  useEffect(() => {
    if (!active) return;
    holders += 1;
    clearTimeout(release);
    useHeldLayout.setState(({ isWide }) => ({ isWide: isWide ?? isWindowWide() }));
    return () => {
      holders -= 1;
      if (holders === 0) release = setTimeout(() => useHeldLayout.setState({ isWide: null }), SETTLE_MS);
    };
  }, [active]);
}

/** The chat list stands beside the open chat. */
export function useWideLayout(): boolean {
  const isWide = useWindowDimensions().width >= WIDE_LAYOUT_MIN_WIDTH;
  return useHeldLayout((held) => held.isWide ?? isWide);
}

/** The same for callers outside the screens. */
export const isWideLayout = (): boolean => useHeldLayout.getState().isWide ?? isWindowWide();
