import type { ReactNode } from 'react';
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';
import { useCallBarOffset } from '@/features/calls/minimized-call';

/**
 * To the screens, the bar of a minimised call is part of the system's own at the top. They still reach to the window's
 * edge, so that menus open where they were pressed.
 */
export function BelowCallBar({ children }: { children: ReactNode }) {
  const insets = useSafeAreaInsets();
  const bar = useCallBarOffset();
  const lowered = bar > 0 ? { ...insets, top: insets.top + bar } : insets;
  return <SafeAreaInsetsContext value={lowered}>{children}</SafeAreaInsetsContext>;
}
