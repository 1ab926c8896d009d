/** Stores how far the user has read until the server knows it. */
import { markConversationRead } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { createSignInGuard } from '@/core/current-account';
import { debouncePerAccount } from '@/core/debounce';
import { ApiError, isRetriableRequestFailure } from '@/session/api-client';
import { getAccountDb } from '@/storage/local-db';
import { advanceOwnReadMarks, listUnsentReadMarks, type OwnReadMark } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { createRetry } from './retry';

const log = createDevLogger('read-marks');

export const sendReadMarksDebounced = debouncePerAccount(() => sendReadMarks());
const sendReadMarksLater = createRetry(() => sendReadMarks());

const accountSending = perAccount(() => ({
  running: null as Promise<void> | null,
  isRequested: false,
  /** Consecutive failed attempts. */
  failures: 0,
  /** By chat, how often sending its mark has failed. */
  failuresByChat: new Map<string, number>(),
}));

/**
 * Sends all read marks that the server does not have yet. Resolves when it has them, or cannot accept them
 * now.
 */
export function sendReadMarks(): Promise<void> {
  const sending = accountSending();
  sending.isRequested = true;
  sending.running ??= sendAll(sending);
  return sending.running;
}

/**
 * Continues until the server seems to be down. The cause may still be a single chat, so the next attempt
 * starts with the chats that have failed least often, as with pending changes.
 */
async function sendAll(sending: ReturnType<typeof accountSending>): Promise<void> {
  const checkSignIn = createSignInGuard();
  let chatError: ApiError | null = null;
  const { failuresByChat } = sending;
  const countFailures = ({ conversationId }: OwnReadMark) => failuresByChat.get(conversationId) ?? 0;
  try {
    while (sending.isRequested) {
      sending.isRequested = false;
      const marks = await listUnsentReadMarks();
      for (const mark of marks.sort((one, other) => countFailures(one) - countFailures(other))) {
        await sendMark(mark, checkSignIn).catch((error) => {
          failuresByChat.set(mark.conversationId, countFailures(mark) + 1);
          const isCausedByChat = error instanceof ApiError && error.status === 500;
          if (!isCausedByChat) throw error;
          chatError = error; // thrown after the other chats were tried
        });
      }
    }
    if (chatError) throw chatError;
    failuresByChat.clear();
    sending.failures = 0;
  } catch (error) {
    log('sending read marks failed', { error });
    if (sending === accountSending()) sendReadMarksLater(sending.failures++);
  } finally {
    sending.running = null;
  }
}

async function sendMark(mark: OwnReadMark, checkSignIn: () => void): Promise<void> {
  checkSignIn(); // must not be sent with the next user's token
  try {
    await markConversationRead(mark.conversationId, { sequence: mark.sequence });
  } catch (error) {
    if (isRetriableRequestFailure(error)) throw error;
    // The chat no longer exists, or the user has left it: the mark is not needed.
  }
  checkSignIn(); // the next user's database may contain the same chat
  await advanceOwnReadMarks([mark], { isSent: true }, getAccountDb());
}
