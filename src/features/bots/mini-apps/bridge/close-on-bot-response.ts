import { waitMiniAppAnswered } from '@/api/mini-apps-api';
import { perAccount } from '@/core/account-store';
import { OFFLINE_SESSION } from '@/features/mini-app-launch/open-mini-app';
import type { MiniAppSession } from '@/model/types/bots';
import { ApiError } from '@/session/api-client';
import { useMiniAppStore } from '@/store/mini-app-store';

const PAUSE_MS = 1000;
const PAUSE_AFTER_FAILURE_MS = 5000;

/** Sessions the server no longer knows. */
const forgotten = perAccount(() => new Set<string>());

/**
 * Closes a mini app as soon as its bot has answered it. This is a long poll, and browsers allow few
 * connections per server, so only the mini app in the foreground may wait. Returns a function that stops
 * waiting.
 */
export function closeOnBotResponse({ sessionId, source }: MiniAppSession): () => void {
  const wait = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const known = forgotten();

  const ask = async () => {
    let pause = PAUSE_MS;
    try {
      const isAnswered = await waitMiniAppAnswered(sessionId, wait.signal);
      if (wait.signal.aborted) return;
      if (isAnswered) return useMiniAppStore.getState().close(sessionId);
    } catch (error) {
      if (error instanceof ApiError && error.status === 404) known.add(sessionId);
      pause = PAUSE_AFTER_FAILURE_MS;
    }
    if (!wait.signal.aborted && !known.has(sessionId)) timer = setTimeout(ask, pause);
  };
  // A mini app opened from the keyboard closes when its page sends data.
  if (source !== 'keyboard' && !sessionId.startsWith(OFFLINE_SESSION) && !known.has(sessionId)) void ask();
  return () => {
    clearTimeout(timer);
    wait.abort();
  };
}
