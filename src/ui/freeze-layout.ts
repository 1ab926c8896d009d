import { useEffect } from 'react';
import { Dimensions, useWindowDimensions } from 'react-native';
import { create } from 'zustand';
import { WIDE_LAYOUT_MIN_WIDTH } from './wide-measures';

const isWindowWide = () => Dimensions.get('window').width >= WIDE_LAYOUT_MIN_WIDTH;

/** The layout in which something was opened, while it is open. Null if the window's width decides. */
const useFrozenLayout = create<{ isWide: boolean | null }>(() => ({ isWide: null }));

let freezeCount = 0;

/**
 * Keeps the current layout, whatever happens to the window, until the returned function is called. The other
 * layout has different screens, and anything open or half done in the current ones would be lost.
 */
export function freezeLayout(): () => void {
  freezeCount += 1;
  useFrozenLayout.setState(({ isWide }) => ({ isWide: isWide ?? isWindowWide() }));
  return () => {
    freezeCount -= 1;
    // Deferred, because whatever opens instead in the same update freezes the layout, too.
    queueMicrotask(() => {
      if (freezeCount === 0) useFrozenLayout.setState({ isWide: null });
    });
  };
}

export function useFreezeLayout(active: boolean) {
  useEffect(() => (active ? freezeLayout() : undefined), [active]);
}

/** Returns whether the chat list is displayed beside the open chat. */
export function useWideLayout(): boolean {
  const isWide = useWindowDimensions().width >= WIDE_LAYOUT_MIN_WIDTH;
  return useFrozenLayout((frozen) => frozen.isWide ?? isWide);
}

/** Like `useWideLayout`, for code outside components. */
export const isWideLayout = (): boolean => useFrozenLayout.getState().isWide ?? isWindowWide();
