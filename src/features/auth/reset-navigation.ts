import { router } from 'expo-router';

/** Opens a screen with an empty back stack: going back must not cross a sign-in or sign-out. */
export function resetNavigation(screen: '/chats' | '/login') {
  if (router.canDismiss()) router.dismissAll();
  router.replace(screen);
}
