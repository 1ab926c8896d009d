import { requestMiniApp, resolveMiniAppUrl } from '@/api/mini-apps-api';
import { createAccountCheck } from '@/core/current-account';
import {
  forgetMiniAppCache,
  getCachedMiniAppSession,
  refreshMiniAppCache,
  rememberMiniAppOpened,
} from '@/messaging/mini-app-cache';
import type {
  MiniAppCachedSession,
  MiniAppLaunchRequest,
  MiniAppSession,
  OpenedMiniApp,
} from '@/model/types/bots';
import { ApiError } from '@/session/api-client';
import { getDesktopShell } from '@/session/desktop-shell';
import { useConnectionStore } from '@/store/connection-store';
import { type MiniAppEntry, selectMiniAppToReplace, useMiniAppStore } from '@/store/mini-app-store';
import { isOver } from '@/tools/is-over';
import { closeMiniApp } from './close-mini-app';
import { ensureMiniAppConsent } from './consent';
import { canOpenMiniAppWindows } from './desktop-windows';
import { isAllowedMiniAppUrl } from './web-pages';

const NO_CONNECTION = 'Нет сети или не удалось загрузить данные. Проверьте соединение и попробуйте снова.';
/** Lets the page load before its copy is cached. */
const CACHE_DELAY_MS = 4000;
/** Bots accept the signed launch data only for a short time. */
const LAUNCH_LIFETIME_MS = 30 * 60_000;
/** Prefix of session ids unknown to the server. */
export const OFFLINE_SESSION = 'offline-';

/**
 * Opens a bot's mini app, with a loading screen until it is ready, or restores the one that the same button
 * opened earlier. If the server refuses, throws an `ApiError` for the caller to report.
 */
export async function openMiniApp(request: MiniAppLaunchRequest): Promise<void> {
  const openEntry = findOpenMiniApp(request);
  if (openEntry) {
    const canReplaceExpired = isExpired(openEntry) && useConnectionStore.getState().isOnline;
    if (!canReplaceExpired) return restoreMiniApp(openEntry);
  }

  const { botUserId, botAvatarUri = null } = request;
  const isSameAccount = createAccountCheck();
  const cached = await getCachedMiniAppSession(botUserId);
  // Belongs to this account: after sign-out its actions have no effect.
  const store = useMiniAppStore.getState();
  const id = store.startLaunching({ botUserId, botName: cached?.botName ?? null, botAvatarUri });
  const isStillWanted = () => isSameAccount() && useMiniAppStore.getState().launching?.id === id;

  let session: MiniAppSession;
  try {
    session = createSession(request, await requestMiniApp(request));
    assertAllowedUrl(session);
  } catch (error) {
    if (!isStillWanted()) return;
    if (error instanceof ApiError) {
      store.clearLaunching(id);
      throw error;
    }
    const expiredEntry = findOpenMiniApp(request);
    if (expiredEntry) return restoreMiniApp(expiredEntry);
    if (!cached) return store.failLaunching(id, NO_CONNECTION);
    void rememberMiniAppOpened(botUserId, null);
    store.clearLaunching(id);
    session = createOfflineSession(request, cached);
    assertAllowedUrl(session);
    return showSession(session);
  }
  if (!isStillWanted()) return;
  // Checking the terms may need another request; the loading screen stays until then.
  const isAccepted = await ensureMiniAppConsent(session, isStillWanted);
  if (!isStillWanted()) return;
  store.clearLaunching(id);
  if (!isAccepted) return;
  cacheSession(session, isSameAccount);
  await showSession(session);
}

/** Treats a missing text like an empty one. */
const isSameText = (first = '', second = '') => first === second;

/** Returns the open mini app of the same button or link. */
function findOpenMiniApp(launchRequest: MiniAppLaunchRequest): MiniAppEntry | undefined {
  return useMiniAppStore
    .getState()
    .entries.find(
      ({ session: { request } }) =>
        request.botUserId === launchRequest.botUserId &&
        request.source === launchRequest.source &&
        request.buttonIndex === launchRequest.buttonIndex &&
        isSameText(request.chatId, launchRequest.chatId) &&
        isSameText(request.messageId, launchRequest.messageId) &&
        isSameText(request.startParam, launchRequest.startParam),
    );
}

/** Cached copies count as expired: once online, the page itself replaces them. */
const isExpired = ({ session, openedAt }: MiniAppEntry) =>
  session.sessionId.startsWith(OFFLINE_SESSION) || isOver(openedAt, LAUNCH_LIFETIME_MS);

function restoreMiniApp({ session }: MiniAppEntry) {
  const store = useMiniAppStore.getState();
  store.clearLaunching();
  store.activate(session.sessionId);
}

function createSession(request: MiniAppLaunchRequest, response: OpenedMiniApp): MiniAppSession {
  const { sessionId, url, mode, initData, startParam, launchScreen, bot } = response;
  return {
    sessionId,
    url: resolveMiniAppUrl(url),
    mode,
    initData,
    startParam,
    launchScreen,
    request,
    source: request.source,
    chatId: request.chatId ?? null,
    botUserId: bot.messengerUserId,
    botName: bot.name,
    botUsername: bot.username,
    botAvatarUri: request.botAvatarUri ?? null,
    privacyPolicyUrl: bot.privacyPolicyUrl ?? null,
    offlineCache: bot.offlineCache,
  };
}

const createOfflineSession = (
  request: MiniAppLaunchRequest,
  cached: MiniAppCachedSession,
): MiniAppSession => ({
  ...cached,
  request,
  sessionId: `${OFFLINE_SESSION}${Date.now().toString(36)}`,
  source: request.source,
  chatId: request.chatId ?? null,
  botUserId: request.botUserId,
  startParam: request.startParam || cached.startParam,
  botAvatarUri: request.botAvatarUri ?? cached.botAvatarUri,
});

/** Throws like a server refusal, so that the caller reports it. */
function assertAllowedUrl({ url }: MiniAppSession) {
  if (!isAllowedMiniAppUrl(url)) throw new ApiError(403, { error: 'not an address for a mini app' });
}

function cacheSession(session: MiniAppSession, isSameAccount: () => boolean) {
  const { botUserId, url, offlineCache } = session;
  if (!offlineCache) return void forgetMiniAppCache(botUserId);
  const { mode, initData, startParam, botName, botUsername, botAvatarUri, privacyPolicyUrl, launchScreen } =
    session;
  const cached: MiniAppCachedSession = {
    url,
    mode,
    initData,
    startParam,
    botName,
    botUsername,
    botAvatarUri,
    privacyPolicyUrl,
    launchScreen,
  };
  void rememberMiniAppOpened(botUserId, cached);
  setTimeout(() => isSameAccount() && refreshMiniAppCache(botUserId, url, cached), CACHE_DELAY_MS);
}

/** Opens a separate window in the desktop shell, if the shell supports it. */
async function showSession(session: MiniAppSession) {
  const store = useMiniAppStore.getState();
  const wasWindowOpened =
    canOpenMiniAppWindows() &&
    (await getDesktopShell()
      ?.openMiniAppWindow?.(session)
      .catch(() => false));
  if (wasWindowOpened) return;
  const replacedEntry = selectMiniAppToReplace(useMiniAppStore.getState(), session.botUserId);
  if (replacedEntry?.ui.closingConfirmation) {
    const { sessionId } = replacedEntry.session;
    store.activate(sessionId); // shows the user what they may lose
    if (!(await closeMiniApp(sessionId))) return;
  }
  store.open(session);
}
