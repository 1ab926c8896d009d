/** What a page may do to the screen around it: only while the user sees the mini app. */
import { perAccount } from '@/core/account-store';
import { delegateToMainWindow, isMiniAppWindow } from '@/features/mini-app-launch/desktop-windows';
import { openPage } from '@/features/mini-app-launch/pages';
import type { MiniAppSharedUser, MiniAppUsersRequest } from '@/model/types/bots';
import { confirmAndShareToFeed, type FeedShare } from '@/store/publish-to-feed';
import { openMiniAppInternalLink, showPopup } from './client-actions';
import type { MiniAppBridgeContext } from './context';
import { isInView } from './in-view';

type ScreenActions = Pick<
  MiniAppBridgeContext,
  'openExternalLink' | 'openInternalLink' | 'showPopup' | 'shareToFeed' | 'requestUsers'
>;
type AskForUsers = (request: MiniAppUsersRequest) => Promise<MiniAppSharedUser[] | null>;

/** A page can follow a thousand links at once, its user only one. */
const LINK_PAUSE_MS = 500;
let lastLinkAt = Number.NEGATIVE_INFINITY;
function mayFollowLink(sessionId: string): boolean {
  const now = performance.now();
  if (!isInView(sessionId) || now - lastLinkAt < LINK_PAUSE_MS) return false;
  lastLinkAt = now;
  return true;
}

const ANSWER_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 4000;
const ROW_ENDS_MS = 10_000;

interface Asking {
  isBusy: boolean;
  pause: number;
  answeredAt: number;
}
const NEVER: Asking = { isBusy: false, pause: 0, answeredAt: Number.NEGATIVE_INFINITY };
/** By session: the bridge is made anew with each drawing. */
const askings = perAccount(() => new Map<string, Asking>());

/**
 * A page that asks anew as soon as it is answered would never be closed. Its next question waits a second, and each
 * further one in a row longer. What is asked meanwhile is refused.
 */
async function patiently<Answer>(sessionId: string, refused: Answer, ask: () => Promise<Answer>) {
  const last = askings().get(sessionId) ?? NEVER;
  if (last.isBusy || !isInView(sessionId)) return refused;
  const peace = performance.now() - last.answeredAt;
  const pause = peace > ROW_ENDS_MS ? 0 : Math.min(last.pause * 2 || ANSWER_PAUSE_MS, LONGEST_PAUSE_MS);
  const asking = { ...last, isBusy: true, pause };
  askings().set(sessionId, asking);
  try {
    if (peace < pause) await new Promise((resolve) => setTimeout(resolve, pause - peace));
    return isInView(sessionId) ? await ask() : refused;
  } finally {
    asking.isBusy = false;
    asking.answeredAt = performance.now();
  }
}

/** What would not be shown is answered at once: the page waits for it. */
export function screenActions(sessionId: string, askForUsers: AskForUsers): ScreenActions {
  const { openInternalLink, shareToFeed, requestUsers } = isMiniAppWindow()
    ? MAIN_WINDOW
    : {
        openInternalLink: openMiniAppInternalLink,
        shareToFeed: (text: string) => confirmAndShareToFeed(text, [], sessionId),
        requestUsers: askForUsers,
      };
  return {
    openExternalLink(url) {
      if (mayFollowLink(sessionId)) openPage(url);
    },
    openInternalLink(path) {
      if (mayFollowLink(sessionId)) openInternalLink(path);
    },
    showPopup: (...question) => patiently(sessionId, null, () => showPopup(sessionId, ...question)),
    shareToFeed: (text) => patiently<FeedShare>(sessionId, 'cancelled', () => shareToFeed(text)),
    requestUsers: (request) => patiently(sessionId, null, () => requestUsers(request)),
  };
}

/** The window of a single mini app has no other screens. */
const MAIN_WINDOW = {
  openInternalLink: (path: string) => void delegateToMainWindow('openInternalLink', { path }),
  shareToFeed: async (text: string) =>
    ((await delegateToMainWindow('shareToFeed', { text })) as FeedShare | null) ?? 'failed',
  requestUsers: async (request: MiniAppUsersRequest) =>
    (await delegateToMainWindow('requestUsers', { request })) as MiniAppSharedUser[] | null,
};
