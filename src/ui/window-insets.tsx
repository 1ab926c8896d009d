import { createContext, type ReactNode, useContext } from 'react';
import { type EdgeInsets, SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';

/** Of the whole window, where the screens in it begin lower. */
const WindowInsetsContext = createContext<EdgeInsets | null>(null);

/** To the screens inside, something across the top of the window is part of the system's bar there. */
export function BelowBar({ height, children }: { height: number; children: ReactNode }) {
  const insets = useSafeAreaInsets();
  const lowered = height > 0 ? { ...insets, top: insets.top + height } : insets;
  return (
    <WindowInsetsContext value={insets}>
      <SafeAreaInsetsContext value={lowered}>{children}</SafeAreaInsetsContext>
    </WindowInsetsContext>
  );
}

/** For a modal window: it covers what lies across the top of the screens. */
export function WholeWindow({ children }: { children: ReactNode }) {
  const screen = useContext(SafeAreaInsetsContext);
  return (
    <SafeAreaInsetsContext value={useContext(WindowInsetsContext) ?? screen}>
      {children}
    </SafeAreaInsetsContext>
  );
}

/** For whoever opens a modal window and measures it from outside. */
export function useWindowInsets(): EdgeInsets {
  const screen = useSafeAreaInsets();
  return useContext(WindowInsetsContext) ?? screen;
}
