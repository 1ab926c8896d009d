import { createContext, type ReactNode, useContext } from 'react';
import { type EdgeInsets, SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';

/** Insets of the whole window, for when the screens inside start lower. */
const WindowInsetsContext = createContext<EdgeInsets | null>(null);

/**
 * Makes something across the top of the window count as part of the system's bar, for the screens inside and
 * the modal windows that they open.
 */
export function TopBarInset({ height, children }: { height: number; children: ReactNode }) {
  const insets = useSafeAreaInsets();
  const innerInsets = height > 0 ? { ...insets, top: insets.top + height } : insets;
  return (
    <WindowInsetsContext value={insets}>
      <SafeAreaInsetsContext value={innerInsets}>{children}</SafeAreaInsetsContext>
    </WindowInsetsContext>
  );
}

/** Restores the insets of the whole window, for the content across the top itself. */
export function WithoutTopBarInset({ children }: { children: ReactNode }) {
  const screen = useContext(SafeAreaInsetsContext);
  return (
    <SafeAreaInsetsContext value={useContext(WindowInsetsContext) ?? screen}>
      {children}
    </SafeAreaInsetsContext>
  );
}
