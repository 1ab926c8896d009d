import { createContext, type ReactNode, useContext } from 'react';
import { type EdgeInsets, SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';

/** Safe area of the whole window, while the screens inside have a larger one. */
const WindowInsetsContext = createContext<EdgeInsets | null>(null);

/**
 * Adds a bar across the top of the window to the safe area of the screens inside, and of the modal windows
 * that they open.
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

/** Restores the safe area of the whole window, for content above all screens. */
export function WithoutTopBarInset({ children }: { children: ReactNode }) {
  const screen = useContext(SafeAreaInsetsContext);
  return (
    <SafeAreaInsetsContext value={useContext(WindowInsetsContext) ?? screen}>
      {children}
    </SafeAreaInsetsContext>
  );
}
