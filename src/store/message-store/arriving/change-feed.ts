import { getMessageChanges, getMessages } from '@/api/messages-api';
import { perWorld } from '@/core/account-store';
import { forThisAccount } from '@/core/this-account';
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
import { takePage } from './pages-under-way';
import { mergeMessages, persistReactions, takeInEnvelopes } from './stored-messages';

/** Edits, deletions and reactions that no event told of. */

const log = createDevLogger('message-store');

const CHANGES_PAGE_SIZE = 200;
const CHANGES_MAX_PAGES = 5;

/** Chats whose changes are being taken, and whether somebody has asked again since. */
const worldRuns = perWorld(() => new Map<string, boolean>());
/** Old servers have no change feed; one refusal ends the asking. */
let changesSupported = true;

/** Only a 404 of this request means an old server: pages of messages are answered with one, too, once their chat is gone. */
const askForChanges: typeof getMessageChanges = (...question) =>
  forThisAccount(getMessageChanges(...question)).catch((error) => {
    if (error instanceof ApiError && error.status === 404) changesSupported = false;
    throw error;
  });

/** Takes over what the server says of messages that are stored here; others are left out. */
export async function applyMessageChanges(
  conversationId: string,
  envelopes: MessageEnvelope[],
): Promise<void> {
  const stored = await readStoredMessages(envelopes.map((envelope) => envelope.id));
  const known = envelopes.filter((envelope) => stored.has(envelope.id));
  if (known.length === 0) return;
  for (const { id: messageId, deletedAt, editedAt, ciphertext } of known) {
    const before = stored.get(messageId)!;
    if (deletedAt) {
      if (!before.deletedAt) await handleIncomingDeleted({ conversationId, messageId, deletedAt });
    } else if (ciphertext && editedAt && editedAt !== before.editedAt) {
      await handleIncomingEdited({ conversationId, messageId, ciphertext, editedAt });
    }
  }
  await mergeMessages(takeInEnvelopes(known));
  await persistReactions(known);
}

/**
 * Without a revision that the server can begin from, as at the first question, stored messages may have changed at any time, and
 * are fetched again. When the chat is being opened, its newest page has just come.
 */
async function renewMessages(conversationId: string, isOpened: boolean): Promise<void> {
  const stored = await readChainLinks(conversationId, -1);
  const oldest = stored.at(-1)?.sequence;
  let edge = isOpened ? stored[HISTORY_PAGE_SIZE - 1]?.sequence : stored[0] && next(stored[0].sequence);
  for (let page = 0; page < GAP_FILL_MAX_PAGES; page++) {
    if (!edge || !oldest || compareSequences(edge, oldest) <= 0) return;
    const query = { beforeSequence: edge, limit: HISTORY_PAGE_MAX };
    const { messages } = await forThisAccount(getMessages(conversationId, query));
    await applyMessageChanges(conversationId, messages);
    edge = lowestSequence(messages.map((message) => message.sequence)) ?? undefined;
  }
}

const next = (sequence: string) => String(BigInt(sequence) + 1n);

/** This notice changes the auto-delete time of older messages, too. No event tells that of each of them. */
export const tellsNewTime = ({ systemNoticePayload }: MessageEnvelope): boolean =>
  systemNoticePayload?.type === 'AUTO_DELETE_CHANGED';

/** Whoever asks during a run is answered by one more: what he has heard of may be missing in this one. */
export async function syncMessageChanges(conversationId: string, { isOpened = true } = {}): Promise<void> {
  if (!changesSupported) return;
  const runs = worldRuns();
  const isRunning = runs.has(conversationId);
  runs.set(conversationId, isRunning);
  if (isRunning) return;
  let hasMore = false;
  try {
    hasMore = await takePage(conversationId, () => takeChanges(conversationId, isOpened));
  } catch (error) {
    log('syncMessageChanges failed (non-fatal)', { conversationId, error });
  }
  const isWanted = hasMore || runs.get(conversationId);
  runs.delete(conversationId);
  if (isWanted && runs === worldRuns()) await syncMessageChanges(conversationId, { isOpened: false });
}

/** Answers whether more are waiting. */
async function takeChanges(conversationId: string, isOpened: boolean): Promise<boolean> {
  const baseline = await getChangeRevision(conversationId);
  if (baseline === null) {
    const { revision } = await askForChanges(conversationId);
    await renewMessages(conversationId, isOpened);
    await setChangeRevision(conversationId, revision);
    return false;
  }
  // Up to the newest stored message, however it came: what the server leaves out now it never tells again.
  const upToSequence = (await readChainDesc(conversationId, null, 1))[0]?.sequence;
  let since = baseline;
  for (let page = 0; page < CHANGES_MAX_PAGES; page++) {
    const changes: MessageChangesPage = await askForChanges(conversationId, {
      since,
      upToSequence,
      limit: CHANGES_PAGE_SIZE,
    });
    if (changes.reset) await renewMessages(conversationId, false);
    else await applyMessageChanges(conversationId, changes.messages);
    await setChangeRevision(conversationId, changes.revision);
    if (changes.reset || !changes.hasMore || changes.revision === since) return false;
    since = changes.revision;
  }
  return true;
}

/** After a pause of the connection: what was written and what was changed meanwhile. */
export async function resyncActiveConversation(context: ConversationContext): Promise<void> {
  if (await catchUp(context)) void syncMessageChanges(context.conversationId);
}
