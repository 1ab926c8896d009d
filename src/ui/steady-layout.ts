import { useEffect } from 'react';
import { Dimensions, useWindowDimensions } from 'react-native';
import { create } from 'zustand';
import { WIDE_LAYOUT_MIN_WIDTH } from './wide-measures';

const isWindowWide = () => Dimensions.get('window').width >= WIDE_LAYOUT_MIN_WIDTH;

/** The layout in which something was opened, as long as it is; null: the window's width decides. */
const useHeldLayout = create<{ isWide: boolean | null }>(() => ({ isWide: null }));

let holders = 0;

/**
 * Until the answer is called, the screens stay as they are, whatever the window does: the other layout has screens of
 * its own, and what is open or half done in these would be lost.
 */
export function holdLayout(): () => void {
  holders += 1;
  useHeldLayout.setState(({ isWide }) => ({ isWide: isWide ?? isWindowWide() }));
  return () => {
    holders -= 1;
    // What takes its place is drawn with the same change, and holds the same layout.
    queueMicrotask(() => {
      if (holders === 0) useHeldLayout.setState({ isWide: null });
    });
  };
}

export function useSteadyLayout(active: boolean) {
  useEffect(() => (active ? holdLayout() : undefined), [active]);
}

/** The chat list stands beside the open chat. */
export function useWideLayout(): boolean {
  const isWide = useWindowDimensions().width >= WIDE_LAYOUT_MIN_WIDTH;
  return useHeldLayout((held) => held.isWide ?? isWide);
}

/** The same for callers outside the screens. */
export const isWideLayout = (): boolean => useHeldLayout.getState().isWide ?? isWindowWide();
