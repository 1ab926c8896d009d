/** What a page may do to the screen around it, only while the mini app is visible. */
import { delegateToMainWindow, isMiniAppWindow } from '@/features/mini-app-launch/desktop-windows';
import { openPage } from '@/features/mini-app-launch/web-pages';
import type { MiniAppSharedUser, MiniAppUsersRequest } from '@/model/types/bots';
import { confirmAndShareToFeed, type FeedShare } from '@/store/publish-to-feed';
import { openMiniAppInternalLink, showPopup } from './client-actions';
import type { MiniAppBridgeContext } from './context';
import { isInView } from './in-view';
import { throttleDialog } from './throttle-dialog';

type ScreenActions = Pick<
  MiniAppBridgeContext,
  'openExternalLink' | 'openInternalLink' | 'showPopup' | 'shareToFeed' | 'requestUsers'
>;
type AskForUsers = (request: MiniAppUsersRequest) => Promise<MiniAppSharedUser[] | null>;

/** Minimum time between two links: a page could open a thousand at once. */
const MIN_LINK_INTERVAL_MS = 500;
let lastLinkAt = Number.NEGATIVE_INFINITY;

function throttleLink(sessionId: string, followLink: () => void) {
  const now = performance.now();
  if (!isInView(sessionId) || now - lastLinkAt < MIN_LINK_INTERVAL_MS) return;
  lastLinkAt = now;
  followLink();
}

/** Refuses requests immediately while the mini app is not visible, because the page waits for a response. */
export function createScreenActions(sessionId: string, askForUsers: AskForUsers): ScreenActions {
  const { openInternalLink, shareToFeed, requestUsers } = isMiniAppWindow()
    ? MAIN_WINDOW_ACTIONS
    : {
        openInternalLink: openMiniAppInternalLink,
        shareToFeed: (text: string) => confirmAndShareToFeed(text, [], sessionId),
        requestUsers: askForUsers,
      };
  return {
    openExternalLink: (url) => throttleLink(sessionId, () => openPage(url)),
    openInternalLink: (path) => throttleLink(sessionId, () => openInternalLink(path)),
    showPopup: (...popup) => throttleDialog(sessionId, null, () => showPopup(sessionId, ...popup)),
    shareToFeed: (text) => throttleDialog<FeedShare>(sessionId, 'cancelled', () => shareToFeed(text)),
    requestUsers: (request) => throttleDialog(sessionId, null, () => requestUsers(request)),
  };
}

/** For mini app windows, which have no other screens. */
const MAIN_WINDOW_ACTIONS = {
  openInternalLink: (path: string) => void delegateToMainWindow('openInternalLink', { path }),
  shareToFeed: async (text: string) =>
    ((await delegateToMainWindow('shareToFeed', { text })) as FeedShare | null) ?? 'failed',
  requestUsers: async (request: MiniAppUsersRequest) =>
    (await delegateToMainWindow('requestUsers', { request })) as MiniAppSharedUser[] | null,
};
