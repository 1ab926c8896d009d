import { createContext, type ReactNode, useContext } from 'react';
import { type EdgeInsets, SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';

/** Of the whole window, where the screens in it begin lower. */
const WindowInsetsContext = createContext<EdgeInsets | null>(null);

/**
 * To the screens inside, and to the modal windows that they open, something across the top of the window is part of the
 * system's bar there.
 */
export function BelowBar({ height, children }: { height: number; children: ReactNode }) {
  const insets = useSafeAreaInsets();
  const lowered = height > 0 ? { ...insets, top: insets.top + height } : insets;
  return (
    <WindowInsetsContext value={insets}>
      <SafeAreaInsetsContext value={lowered}>{children}</SafeAreaInsetsContext>
    </WindowInsetsContext>
  );
}

/** For what lies across the top itself. */
export function WholeWindow({ children }: { children: ReactNode }) {
  const screen = useContext(SafeAreaInsetsContext);
  return (
    <SafeAreaInsetsContext value={useContext(WindowInsetsContext) ?? screen}>
      {children}
    </SafeAreaInsetsContext>
  );
}
