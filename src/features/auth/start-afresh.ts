import { router } from 'expo-router';

/** Leads to a screen with nothing below it: the way back must not cross a sign-in or a sign-out. */
export function startAfresh(screen: '/chats' | '/login') {
  if (router.canDismiss()) router.dismissAll();
  router.replace(screen);
}
