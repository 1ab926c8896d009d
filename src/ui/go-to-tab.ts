import { router } from 'expo-router';
import { isWideLayout } from './freeze-layout';

/**
 * For a screen that makes way for a tab. In a wide window, the tabs and their pane are below every screen,
 * and a second set of them would show the same page twice. In a narrow one, going back leads to where the
 * screen was opened.
 */
export function goToTab(tab: 'chats' | 'profile') {
  if (!isWideLayout() || !router.canDismiss()) return router.replace(`/(tabs)/${tab}`);
  router.dismissAll();
  router.navigate(`/(tabs)/${tab}`);
}
