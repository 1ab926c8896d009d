import { markConversationRead } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { createSignInGuard } from '@/core/current-account';
import { debouncePerAccount } from '@/core/debounce';
import { ApiError, isRetriableRequestFailure } from '@/session/api-client';
import { getAccountDb } from '@/storage/local-db';
import { advanceOwnReadMarks, listUnsentReadMarks, type OwnReadMark } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { createRetry } from './retry';

/** Stores how far the user has read until the server knows it. */

const log = createDevLogger('read-marks');

export const sendReadMarksDebounced = debouncePerAccount(() => sendReadMarks());
const sendReadMarksLater = createRetry(() => sendReadMarks());

const accountTelling = perAccount(() => ({
  running: null as Promise<void> | null,
  isWanted: false,
  /** Consecutive failed attempts. */
  failures: 0,
  /** By chat, how often sending its mark has failed. */
  failuresOf: new Map<string, number>(),
}));

/**
 * Sends all read marks that the server does not have yet. Resolves when it has them, or cannot accept them
 * now.
 */
export function sendReadMarks(): Promise<void> {
  const telling = accountTelling();
  telling.isWanted = true;
  telling.running ??= tellAll(telling);
  return telling.running;
}

/**
 * Continues until the server seems to be down. The cause may still be a single chat, so the next attempt
 * starts with the chats that have failed least often, as with pending changes.
 */
async function tellAll(telling: ReturnType<typeof accountTelling>): Promise<void> {
  const checkSignIn = createSignInGuard();
  let refused: ApiError | null = null;
  const { failuresOf } = telling;
  const failures = ({ conversationId }: OwnReadMark) => failuresOf.get(conversationId) ?? 0;
  try {
    while (telling.isWanted) {
      telling.isWanted = false;
      const marks = await listUnsentReadMarks();
      for (const mark of marks.sort((one, other) => failures(one) - failures(other))) {
        await tell(mark, checkSignIn).catch((error) => {
          failuresOf.set(mark.conversationId, failures(mark) + 1);
          // Certainly a problem of this chat: the others go ahead.
          if (!(error instanceof ApiError && error.status === 500)) throw error;
          refused = error;
        });
      }
    }
    if (refused) throw refused;
    failuresOf.clear();
    telling.failures = 0;
  } catch (error) {
    log('sending read marks failed', { error });
    if (telling === accountTelling()) sendReadMarksLater(telling.failures++);
  } finally {
    telling.running = null;
  }
}

async function tell(mark: OwnReadMark, checkSignIn: () => void): Promise<void> {
  checkSignIn(); // must not be sent with the next user's token
  try {
    await markConversationRead(mark.conversationId, { sequence: mark.sequence }).finally(checkSignIn);
  } catch (error) {
    if (isRetriableRequestFailure(error)) throw error;
    // The chat no longer exists, or the user has left it: the mark is not needed.
  }
  await advanceOwnReadMarks([mark], { isTold: true }, getAccountDb());
}
