import { waitMiniAppAnswered } from '@/api/mini-apps-api';
import { perAccount } from '@/core/account-store';
import { OFFLINE_SESSION } from '@/features/mini-app-launch/open-mini-app';
import type { MiniAppSession } from '@/model/types/bots';
import { ApiError } from '@/session/api-client';
import { useMiniAppStore } from '@/store/mini-app-store';

const POLL_INTERVAL_MS = 1000;
const RETRY_DELAY_MS = 5000;

/** Sessions the server no longer knows. */
const expiredSessions = perAccount(() => new Set<string>());

/**
 * Closes a mini app as soon as its bot has responded. Waits with a long poll, so this is only for the mini
 * app in the foreground: browsers allow few connections per server. Returns a function that stops waiting.
 */
export function closeOnBotResponse({ sessionId, source }: MiniAppSession): () => void {
  const controller = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const expired = expiredSessions();

  const poll = async () => {
    let delay = POLL_INTERVAL_MS;
    try {
      const isAnswered = await waitMiniAppAnswered(sessionId, controller.signal);
      if (controller.signal.aborted) return;
      if (isAnswered) return useMiniAppStore.getState().close(sessionId);
    } catch (error) {
      if (error instanceof ApiError && error.status === 404) expired.add(sessionId);
      delay = RETRY_DELAY_MS;
    }
    if (!controller.signal.aborted && !expired.has(sessionId)) timer = setTimeout(poll, delay);
  };
  const isKnownToServer = !sessionId.startsWith(OFFLINE_SESSION) && !expired.has(sessionId);
  const closesOnSentData = source === 'keyboard';
  if (isKnownToServer && !closesOnSentData) void poll();
  return () => {
    clearTimeout(timer);
    controller.abort();
  };
}
