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
import { isAllowedMiniAppUrl } from './pages';

const NO_CONNECTION = 'Нет сети или не удалось загрузить данные. Проверьте соединение и попробуйте снова.';
/** Lets the page load before its copy is cached. */
const CACHE_DELAY_MS = 4000;
/** Bots accept the signed launch data only for a short time. */
const LAUNCH_LIFETIME_MS = 30 * 60_000;
/** Prefix of session ids unknown to the server. */
export const OFFLINE_SESSION = 'offline-';

/**
 * Opens a bot's mini app, showing a loading screen meanwhile, or restores the one that the same button has
 * opened. If the server refuses, throws an `ApiError` for the caller to report.
 */
export async function openMiniApp(request: MiniAppLaunchRequest): Promise<void> {
  const waiting = openedBy(request);
  if (waiting && !(isOutOfDate(waiting) && useConnectionStore.getState().isOnline)) return bringBack(waiting);

  const { botUserId, botAvatarUri = null } = request;
  const isSameAccount = createAccountCheck();
  const cached = await getCachedMiniAppSession(botUserId);
  // Belongs to this account: after sign-out its actions have no effect.
  const store = useMiniAppStore.getState();
  const id = store.startLaunching({ botUserId, botName: cached?.botName ?? null, botAvatarUri });
  const isWanted = () => isSameAccount() && useMiniAppStore.getState().launching?.id === id;

  let session: MiniAppSession;
  try {
    session = sessionOf(request, await requestMiniApp(request));
    refuseClientAddress(session);
  } catch (error) {
    if (error instanceof ApiError) {
      if (!isWanted()) return;
      store.clearLaunching(id);
      throw error;
    }
    if (!isWanted()) return;
    const open = openedBy(request);
    if (open) return bringBack(open);
    if (!cached) return store.failLaunching(id, NO_CONNECTION);
    void rememberMiniAppOpened(botUserId, null);
    store.clearLaunching(id);
    session = offlineSession(request, cached);
    refuseClientAddress(session);
    return show(session);
  }
  // Checking the terms may need another request; the loading screen stays until then.
  const isAccepted = isWanted() && (await ensureMiniAppConsent(session, isWanted));
  if (!isWanted()) return;
  store.clearLaunching(id);
  if (!isAccepted) return;
  keepCopy(session, isSameAccount);
  await show(session);
}

const sameText = (one = '', other = '') => one === other;

/** Returns the open mini app of the same button or link. */
function openedBy(wanted: MiniAppLaunchRequest): MiniAppEntry | undefined {
  return useMiniAppStore
    .getState()
    .entries.find(
      ({ session: { request } }) =>
        request.botUserId === wanted.botUserId &&
        request.source === wanted.source &&
        request.buttonIndex === wanted.buttonIndex &&
        sameText(request.chatId, wanted.chatId) &&
        sameText(request.messageId, wanted.messageId) &&
        sameText(request.startParam, wanted.startParam),
    );
}

/** Includes cached copies, which the page itself replaces. */
const isOutOfDate = ({ session, openedAt }: MiniAppEntry) =>
  session.sessionId.startsWith(OFFLINE_SESSION) || isOver(openedAt, LAUNCH_LIFETIME_MS);

function bringBack({ session }: MiniAppEntry) {
  const store = useMiniAppStore.getState();
  store.clearLaunching();
  store.activate(session.sessionId);
}

function sessionOf(request: MiniAppLaunchRequest, opened: OpenedMiniApp): MiniAppSession {
  const { sessionId, url, mode, initData, startParam, launchScreen, bot } = opened;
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

const offlineSession = (request: MiniAppLaunchRequest, cached: MiniAppCachedSession): MiniAppSession => ({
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
function refuseClientAddress({ url }: MiniAppSession) {
  if (!isAllowedMiniAppUrl(url)) throw new ApiError(403, { error: 'not an address for a mini app' });
}

function keepCopy(session: MiniAppSession, isSameAccount: () => boolean) {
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
async function show(session: MiniAppSession) {
  const store = useMiniAppStore.getState();
  const hasWindow =
    canOpenMiniAppWindows() &&
    (await getDesktopShell()
      ?.openMiniAppWindow?.(session)
      .catch(() => false));
  if (hasWindow) return;
  const inTheWay = selectMiniAppToReplace(useMiniAppStore.getState(), session.botUserId);
  if (inTheWay?.ui.closingConfirmation) {
    const { sessionId } = inTheWay.session;
    store.activate(sessionId); // shows the user what they may lose
    if (!(await closeMiniApp(sessionId))) return;
  }
  store.open(session);
}
