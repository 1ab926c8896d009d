import { addVisibilityListener, NavigationBar } from 'expo-navigation-bar';

/** The system's own bar at the foot of a phone. Hiding it twice does nothing: show it in between. */
export const setNavigationBarHidden = (isHidden: boolean) => NavigationBar.setHidden(isHidden);

export function onNavigationBarShown(listener: () => void): () => void {
  const subscription = addVisibilityListener(({ visibility }) => {
    if (visibility === 'visible') listener();
  });
  return () => subscription.remove();
}
