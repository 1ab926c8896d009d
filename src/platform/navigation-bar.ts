import { addVisibilityListener, NavigationBar } from 'expo-navigation-bar';

/** The system's own bar at the foot of a phone. Hiding it twice does nothing: show it in between. */
export const setNavigationBarHidden = (isHidden: boolean) => NavigationBar.setHidden(isHidden);

/** Its buttons are light on dark grounds. */
export const setNavigationBarStyle = (isDark: boolean) => NavigationBar.setStyle(isDark ? 'light' : 'dark');

export function onNavigationBarShown(listener: () => void): () => void {
  const subscription = addVisibilityListener(({ visibility }) => {
    if (visibility === 'visible') listener();
  });
  return () => subscription.remove();
}
