import { usePathname, useRootNavigationState, useRouter } from 'expo-router';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { openAccountStores } from '@/core/account-store';
import { resetNavigation } from '@/features/auth/reset-navigation';
import { hasPendingShare } from '@/features/chat-list/sharing/pending-share';
import { startShareTargetSync, stopShareTargets } from '@/features/chat-list/sharing/share-targets';
import { cancelChatOpening } from '@/features/navigation/open-chat';
import { rehideRevealedSpaces } from '@/features/spaces/space-visibility';
import { useAppReviewStore } from '@/features/updates/app-review-store';
import { useAppUpdateStore } from '@/features/updates/app-update-store';
import { missingRequiredProfileFields, phoneNeedsVerification } from '@/model/profile-rules';
import { applyBaseAudioMode } from '@/platform/audio-mode';
import { preloadScripts } from '@/platform/outdated-build';
import { registerServiceWorker } from '@/platform/service-worker';
import { useAppLockStore } from '@/store/app-lock-store';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { preloadLinkPreviews } from '@/store/link-previews';
import { startAutoDeleteSweep } from '@/store/message-store/arriving/expiry-sweep';
import { preloadWallpaperPhotos } from '@/ui/theme/wallpaper-photo';
import { startAutoLock } from './auto-lock';
import { startPushHandling } from './push-handling';
import { listenForShares, openSharedContent } from './share-intake';
import { releaseSplash } from './splash';
import { subscribeToOtherTabs } from './switch-decoy-mode';
import { useCloseRemovedChats } from './use-close-removed-chats';

/** Paths that are available without a session. */
const PUBLIC_ROUTES: ReadonlySet<string> = new Set([
  '/',
  '/login',
  '/activate-invite',
  '/forgot-password',
  '/onboarding/verify',
  '/verify',
  '/space-invite',
  '/group-invite',
]);

/** A sign-in replaces these screens, and whatever has opened above them, with the chats. */
const SIGN_IN_SCREENS: ReadonlySet<string> = new Set(['/', '/login', '/activate-invite', '/forgot-password']);

const FILE_CLEANUP_DELAY_MS = 15_000;
const CHATS_RENDER_TIMEOUT_MS = 500;

// biome-ignore lint/suspicious/noConfusingVoidType: most steps need no clean-up
type Step = () => void | (() => void);

/**
 * Run in this order after every sign-in. The function that a step returns is called when the session ends.
 */
const SIGNED_IN_STEPS: Step[] = [
  openAccountStores,
  preloadLinkPreviews,
  rehideRevealedSpaces,
  startAutoDeleteSweep,
  offerShareTargets,
  clearOldFiles,
  () => void useAppReviewStore.getState().maybePrompt(),
];

/** Delayed, so that it does not run during the first render. */
function clearOldFiles() {
  const clear = async () =>
    (await preloadScripts(() => import('@/messaging/storage-usage'))).applyStorageLimits();
  const timer = setTimeout(() => clear().catch(() => {}), FILE_CLEANUP_DELAY_MS);
  return () => clearTimeout(timer);
}

/** The system keeps share targets after the app was closed, but they must not outlive a sign-out. */
function offerShareTargets() {
  const cleanup = startShareTargetSync();
  return () => {
    cleanup();
    void stopShareTargets();
  };
}

/** Runs everything that is independent of the open screen, for the lifetime of the app. */
export function useStartupSteps() {
  useBootstrap();
  useSignedInSteps();
  useEffect(listenForShares, []);
  usePushHandling();
  useEffect(startAutoLock, []);
  useEffect(subscribeToOtherTabs, []);
  useRouteGuard();
  useMissingProfilePrompt();
  useSplashRelease();
  useCloseRemovedChats();
  useCancelChatOpeningOnLeave();
}

function useBootstrap() {
  useEffect(() => {
    void useAuthStore.getState().bootstrap();
    void useAppLockStore.getState().bootstrap();
    registerServiceWorker();
    preloadWallpaperPhotos();
    applyBaseAudioMode().catch(() => {}); // on failure sounds follow the system's settings
    void useAppUpdateStore.getState().checkForUpdate();
  }, []);
}

function useSignedInSteps() {
  const isSignedIn = useIsSignedIn();
  const firstPath = useRef(usePathname());
  useEffect(() => {
    if (!isSignedIn) return;
    let cleanups: ReturnType<Step>[] = [];
    const start = () => {
      cleanups = SIGNED_IN_STEPS.map((step) => step());
    };
    const startsWithChats = firstPath.current === '/chats';
    const cancel = startsWithChats ? runAfterChatsRender(start) : start();
    return () => {
      cancel?.();
      for (const cleanup of cleanups) cleanup?.();
    };
  }, [isSignedIn]);
}

/** Loading what other screens need must not delay the first one. Returns a function that cancels it. */
function runAfterChatsRender(start: () => void): () => void {
  let isDone = false;
  const cancel = () => {
    isDone = true;
    clearTimeout(timer);
    stopWatching();
  };
  const run = () => {
    if (isDone) return;
    cancel();
    start();
  };
  const timer = setTimeout(run, CHATS_RENDER_TIMEOUT_MS);
  const stopWatching = useConversationListStore.subscribe(({ isLoadingInitial }) => {
    if (!isLoadingInitial) requestAnimationFrame(() => setTimeout(run));
  });
  return cancel;
}

/** Nothing can be opened before the lock state has been read, because there are no screens yet. */
function useIsSignedIn(): boolean {
  const isSignedIn = useAuthStore((state) => state.status === 'authenticated');
  const hasScreens = useAppLockStore((state) => state.isRead);
  return isSignedIn && hasScreens;
}

/** Opens what invites, notifications and links request, once the user is past the sign-in. */
function usePushHandling() {
  const isSignedIn = useIsSignedIn();
  const path = usePathname();
  const [isPastSignIn, setPastSignIn] = useState(false);
  if (isPastSignIn && !isSignedIn) setPastSignIn(false);
  if (!isPastSignIn && isSignedIn && !SIGN_IN_SCREENS.has(path)) setPastSignIn(true);
  useEffect(() => (isPastSignIn ? startPushHandling() : undefined), [isPastSignIn]);
  useEffect(() => (isPastSignIn ? openSharedContent() : undefined), [isPastSignIn]);
}

/** Without a session, every other route redirects to the sign-in screen. */
function useRouteGuard() {
  const path = usePathname();
  const isReady = useRootNavigationState()?.key !== undefined;
  const isSignedOut = useAuthStore((state) => state.status === 'unauthenticated');
  useEffect(() => {
    if (isReady && isSignedOut && !PUBLIC_ROUTES.has(path)) resetNavigation('/login');
  }, [isReady, isSignedOut, path]);
}

/** Asks users for missing profile data, once per start of the app. */
function useMissingProfilePrompt() {
  const router = useRouter();
  const path = usePathname();
  const done = useRef(false);
  const isSignedIn = useIsSignedIn();
  const user = useAuthStore((state) => state.user);
  useEffect(() => {
    // Does not interrupt a user who is sharing something.
    if (hasPendingShare() || path === '/share') done.current = true;
    if (!isSignedIn || done.current || PUBLIC_ROUTES.has(path) || path.startsWith('/profile')) return;
    if (missingRequiredProfileFields(user).length === 0 || phoneNeedsVerification(user)) return;
    done.current = true;
    router.push('/profile/account');
  }, [isSignedIn, user, path, router]);
}

/**
 * A name that is being resolved is not a destination yet: its screen is replaced by the chat that it opens.
 */
const isDestination = (path: string) => !path.startsWith('/profile/u/');

/** Cancels a chat that is still loading once the user goes elsewhere, before the next screen is usable. */
function useCancelChatOpeningOnLeave() {
  const path = usePathname();
  useLayoutEffect(() => (isDestination(path) ? cancelChatOpening : undefined), [path]);
}

/** Releases the splash screen for the sign-in screen and the lock; the chat list releases it itself. */
function useSplashRelease() {
  const isSignedOut = useAuthStore((state) => state.status === 'unauthenticated');
  const isLocked = useAppLockStore((state) => state.locked);
  useEffect(() => {
    if (isSignedOut || isLocked) releaseSplash();
  }, [isSignedOut, isLocked]);
}
