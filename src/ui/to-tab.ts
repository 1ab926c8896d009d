import { router } from 'expo-router';
import { isWideLayout } from './steady-layout';

/**
 * For a screen that steps aside for a tab. On a wide window the tabs with their pane lie below every screen, and another
 * set of them would show the same page twice. On a narrow one the way back leads to where the screen was opened.
 */
export function toTab(tab: 'chats' | 'profile') {
  if (!isWideLayout() || !router.canDismiss()) return router.replace(`/(tabs)/${tab}`);
  router.dismissAll();
  router.navigate(`/(tabs)/${tab}`);
}
