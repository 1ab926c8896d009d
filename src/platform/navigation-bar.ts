import { addVisibilityListener, NavigationBar } from 'expo-navigation-bar';

/**
 * Hides or shows the system's bar at the bottom of the screen. Hiding it twice has no effect: show it in
 * between.
 */
export const setNavigationBarHidden = (isHidden: boolean) => NavigationBar.setHidden(isHidden);

/** Uses light buttons on dark backgrounds. */
export const setNavigationBarStyle = (isDark: boolean) => NavigationBar.setStyle(isDark ? 'light' : 'dark');

export function onNavigationBarShown(listener: () => void): () => void {
  const subscription = addVisibilityListener(({ visibility }) => {
    if (visibility === 'visible') listener();
  });
  return () => subscription.remove();
}
