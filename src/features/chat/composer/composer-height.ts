import { useLayoutEffect } from 'react';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useViewHeight } from '@/ui/view-height';
import { useChatView } from '../chat-view';

/** The next chat reserves this height from its first frame. */
let lastHeight = 0;
export const getLastComposerHeight = () => lastHeight;

/**
 * Keeps the messages clear of the composer bar and of the emoji panel below it, whose height is 0 while it is
 * closed. Suggestions that float above the bar do not count: the messages do not move for them.
 */
export function useComposerHeight(panelHeight: number) {
  const { store } = useChatView();
  const { bottom } = useSafeAreaInsets();
  const { height, measureProps } = useViewHeight(Math.max(0, lastHeight - bottom));
  const barHeight = Math.round(height);
  useLayoutEffect(() => {
    if (barHeight === 0) return;
    lastHeight = barHeight + bottom;
    store.setState({ panelHeight, composerHeight: barHeight + Math.max(bottom, panelHeight) });
  }, [store, barHeight, panelHeight, bottom]);
  return { barHeight, measureProps };
}
