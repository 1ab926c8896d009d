import { router } from 'expo-router';
import { isWideLayout } from './freeze-layout';

/**
 * Replaces the current screen with a tab. In a wide window, the tabs and their pane are below every screen,
 * so all screens are closed: a second set of tabs would show the same page twice. In a narrow window, going
 * back leads to where the current screen was opened.
 */
export function goToTab(tab: 'chats' | 'profile') {
  if (!isWideLayout() || !router.canDismiss()) return router.replace(`/(tabs)/${tab}`);
  router.dismissAll();
  router.navigate(`/(tabs)/${tab}`);
}
