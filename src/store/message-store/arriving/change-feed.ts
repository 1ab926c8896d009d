/** Edits, deletions and reactions that no event reported. */
import { getMessageChanges, getMessages } from '@/api/messages-api';
import { perAccountAndMode } from '@/core/account-store';
import { rejectIfAccountChanged } from '@/core/current-account';
import type { MessageChangesPage, MessageEnvelope } from '@/model/types/messages';
import type { ConversationContext } from '@/model/types/timeline';
import { ApiError } from '@/session/api-client';
import {
  getChangeRevision,
  readChainDesc,
  readChainLinks,
  readStoredMessages,
  setChangeRevision,
} from '@/storage/messages';
import { createDevLogger } from '@/tools/dev-logger';
import { GAP_FILL_MAX_PAGES, HISTORY_PAGE_MAX, HISTORY_PAGE_SIZE } from '../constants';
import { catchUp } from '../history/catch-up';
import { compareSequences, lowestSequence } from '../timeline/chain';
import { handleIncomingDeleted, handleIncomingEdited } from './incoming-changes';
import { loadPage } from './pages-in-flight';
import { mergeEnvelopes } from './stored-messages';

const log = createDevLogger('message-store');

const CHANGES_PAGE_SIZE = 200;
const CHANGES_MAX_PAGES = 5;

/** Chats with a running sync, and whether another one was requested since it started. */
const getRuns = perAccountAndMode(() => new Map<string, boolean>());
/** Old servers have no change feed; after one refusal it is not requested again. */
let changesSupported = true;

/**
 * Only a 404 for this request means an old server: requests for message pages also return 404 if their chat
 * no longer exists.
 */
const fetchChanges: typeof getMessageChanges = (...parameters) =>
  rejectIfAccountChanged(getMessageChanges(...parameters)).catch((error) => {
    if (error instanceof ApiError && error.status === 404) changesSupported = false;
    throw error;
  });

/** Applies what the server reports about messages that are stored here; ignores others. */
export async function applyMessageChanges(
  conversationId: string,
  envelopes: MessageEnvelope[],
): Promise<void> {
  const stored = await readStoredMessages(envelopes.map((envelope) => envelope.id));
  const storedEnvelopes = envelopes.filter((envelope) => stored.has(envelope.id));
  if (storedEnvelopes.length === 0) return;
  for (const { id: messageId, deletedAt, editedAt, ciphertext } of storedEnvelopes) {
    const storedMessage = stored.get(messageId)!;
    if (deletedAt) {
      if (!storedMessage.deletedAt) await handleIncomingDeleted({ conversationId, messageId, deletedAt });
    } else if (ciphertext && editedAt && editedAt !== storedMessage.editedAt) {
      await handleIncomingEdited({ conversationId, messageId, ciphertext, editedAt });
    }
  }
  await mergeEnvelopes(storedEnvelopes);
}

/**
 * Fetches stored messages again when there is no revision that the server can continue from, as at the first
 * request: any of them may have changed. With `hasNewestPage`, skips the newest page, which has just arrived.
 */
async function refetchMessages(
  conversationId: string,
  { hasNewestPage }: { hasNewestPage: boolean },
): Promise<void> {
  const stored = await readChainLinks(conversationId, -1); // newest first
  const oldest = stored.at(-1)?.sequence;
  let beforeSequence = hasNewestPage
    ? stored[HISTORY_PAGE_SIZE - 1]?.sequence
    : stored[0] && sequenceAfter(stored[0].sequence);
  for (let page = 0; page < GAP_FILL_MAX_PAGES; page++) {
    if (!beforeSequence || !oldest || compareSequences(beforeSequence, oldest) <= 0) return;
    const query = { beforeSequence, limit: HISTORY_PAGE_MAX };
    const { messages } = await rejectIfAccountChanged(getMessages(conversationId, query));
    await applyMessageChanges(conversationId, messages);
    beforeSequence = lowestSequence(messages.map((message) => message.sequence)) ?? undefined;
  }
}

const sequenceAfter = (sequence: string) => String(BigInt(sequence) + 1n);

/**
 * Returns whether a notice changes the auto-delete time. The new time also applies to older messages, and no
 * event reports that for each of them.
 */
export const changesAutoDeleteTime = ({ systemNoticePayload }: MessageEnvelope): boolean =>
  systemNoticePayload?.type === 'AUTO_DELETE_CHANGED';

/**
 * Applies the changes that this device has missed. A call during a run triggers another one: the change it is
 * about may be missing from the current run.
 */
export async function syncMessageChanges(
  conversationId: string,
  { hasNewestPage = true } = {},
): Promise<void> {
  if (!changesSupported) return;
  const runs = getRuns();
  if (runs.has(conversationId)) {
    runs.set(conversationId, true);
    return;
  }
  runs.set(conversationId, false);
  let hasMore = false;
  try {
    hasMore = await loadPage(conversationId, () => fetchAndApplyChanges(conversationId, hasNewestPage));
  } catch (error) {
    log('syncMessageChanges failed (non-fatal)', { conversationId, error });
  }
  const shouldRunAgain = hasMore || runs.get(conversationId);
  runs.delete(conversationId);
  if (shouldRunAgain && runs === getRuns())
    await syncMessageChanges(conversationId, { hasNewestPage: false });
}

/** Returns whether there are more changes. */
async function fetchAndApplyChanges(conversationId: string, hasNewestPage: boolean): Promise<boolean> {
  const baseline = await getChangeRevision(conversationId);
  if (baseline === null) {
    const { revision } = await fetchChanges(conversationId);
    await refetchMessages(conversationId, { hasNewestPage });
    await setChangeRevision(conversationId, revision);
    return false;
  }
  // The server never reports changes to later messages again, so this must be the newest message stored here,
  // even if some before it are missing.
  const upToSequence = (await readChainDesc(conversationId, null, 1))[0]?.sequence;
  let since = baseline;
  for (let page = 0; page < CHANGES_MAX_PAGES; page++) {
    const changes: MessageChangesPage = await fetchChanges(conversationId, {
      since,
      upToSequence,
      limit: CHANGES_PAGE_SIZE,
    });
    if (changes.reset) await refetchMessages(conversationId, { hasNewestPage: false });
    else await applyMessageChanges(conversationId, changes.messages);
    await setChangeRevision(conversationId, changes.revision);
    if (changes.reset || !changes.hasMore || changes.revision === since) return false;
    since = changes.revision;
  }
  return true;
}

/** Fetches the messages and changes that were missed while the connection was down. */
export async function resyncActiveConversation(context: ConversationContext): Promise<void> {
  if (await catchUp(context)) void syncMessageChanges(context.conversationId);
}
