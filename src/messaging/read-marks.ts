import { markConversationRead } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import { oncePerBurst } from '@/core/burst';
import { signInGuard } from '@/core/this-account';
import { ApiError, isRetriableRequestFailure } from '@/session/api-client';
import { getAccountDb } from '@/storage/local-db';
import { listUntoldReadMarks, type OwnReadMark, raiseOwnReadMarks } from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { createRetry } from './retry';

/** How far the user has read is kept on the device until the server knows it. */

const log = createDevLogger('read-marks');

export const tellReadMarksSoon = oncePerBurst(() => tellReadMarks());
const tellLater = createRetry(() => tellReadMarks());

const accountTelling = perAccount(() => ({
  running: null as Promise<void> | null,
  isWanted: false,
  /** Turns in a row that broke off. */
  failures: 0,
  /** By chat, how often its mark broke off a turn. */
  failuresOf: new Map<string, number>(),
}));

/** Tells the server all that it has not heard. Ends when it has, or cannot now. */
export function tellReadMarks(): Promise<void> {
  const telling = accountTelling();
  telling.isWanted = true;
  telling.running ??= tellAll(telling);
  return telling.running;
}

/**
 * Until the server seems to be away. It may be the chat's own trouble all the same: so the next turn begins with the chats that
 * have failed least often, like that of waiting changes.
 */
async function tellAll(telling: ReturnType<typeof accountTelling>): Promise<void> {
  const checkSignIn = signInGuard();
  let refused: ApiError | null = null;
  const { failuresOf } = telling;
  const failures = ({ conversationId }: OwnReadMark) => failuresOf.get(conversationId) ?? 0;
  try {
    while (telling.isWanted) {
      telling.isWanted = false;
      const marks = await listUntoldReadMarks();
      for (const mark of marks.sort((one, other) => failures(one) - failures(other))) {
        await tell(mark, checkSignIn).catch((error) => {
          failuresOf.set(mark.conversationId, failures(mark) + 1);
          // The chat's own trouble for sure: it keeps none of the others back.
          if (!(error instanceof ApiError && error.status === 500)) throw error;
          refused = error;
        });
      }
    }
    if (refused) throw refused;
    failuresOf.clear();
    telling.failures = 0;
  } catch (error) {
    log('read marks not told', { error });
    if (telling === accountTelling()) tellLater(telling.failures++);
  } finally {
    telling.running = null;
  }
}

async function tell(mark: OwnReadMark, checkSignIn: () => void): Promise<void> {
  checkSignIn(); // the next person's token must not tell it
  try {
    await markConversationRead(mark.conversationId, { sequence: mark.sequence }).finally(checkSignIn);
  } catch (error) {
    if (isRetriableRequestFailure(error)) throw error;
    // The chat is gone, or the user has left it: nobody needs to know.
  }
  await raiseOwnReadMarks([mark], { isTold: true }, getAccountDb());
}
