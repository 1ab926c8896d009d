/**
 * How far the user has read each chat. Only this module raises these read marks: in memory immediately, in
 * the database afterwards. What is unread follows from them.
 */
import { markConversationRead } from '@/api/messages-api';
import { perAccount, perAccountAndMode } from '@/core/account-store';
import { ownUserId } from '@/core/current-account';
import { debouncePerAccount } from '@/core/debounce';
import { sendReadMarksDebounced } from '@/messaging/read-marks';
import { dismissNotificationsWhere } from '@/session/notifications';
import { isDeviceFullError } from '@/storage/db-errors';
import { advanceOwnReadMarks, type OwnReadMark, readUnreadState, type UnreadState } from '@/storage/messages';
import { useBotThreadReadStore } from '@/store/thread-read-store';
import { createDevLogger } from '@/tools/dev-logger';
import { parseSequence } from '../timeline/chain';
import { timelineOf, updateTimeline } from '../timeline/timelines';
import { ReadProgress } from './read-progress';

const log = createDevLogger('message-store');

const SAVE_DELAY_MS = 300;

const ownReadMarks = perAccount(() => new Map<string, bigint>());

/** Returns null while the read mark is unknown. */
export const ownReadMark = (conversationId: string): bigint | null =>
  ownReadMarks().get(conversationId) ?? null;

/** Returns whether the user has read this message, as far as the device knows. */
export function isOwnReadEcho(conversationId: string, sequence: string): boolean {
  const position = parseSequence(sequence);
  return position !== null && position <= (ownReadMark(conversationId) ?? -1n);
}

/** Returns true if the user has read further than was known. */
export function noteOwnRead(conversationId: string, sequence: string): boolean {
  const position = parseSequence(sequence);
  if (position === null || isOwnReadEcho(conversationId, sequence)) return false;
  ownReadMarks().set(conversationId, position);
  useBotThreadReadStore.getState().updateReadTo(conversationId, position);
  return true;
}

/** Returns what is unread on the device, based on the user's read mark. */
export async function loadUnreadState(conversationId: string, userId: string | null): Promise<UnreadState> {
  const mark = ownReadMark(conversationId);
  const unread = await readUnreadState(conversationId, userId, mark === null ? null : String(mark));
  if (unread.readUpTo !== null) noteOwnRead(conversationId, unread.readUpTo);
  return unread;
}

/** Stores how far the user has read here, and reports it to the server. */
export async function saveOwnReadMark(mark: OwnReadMark): Promise<void> {
  const { conversationId, sequence } = mark;
  noteOwnRead(conversationId, sequence);
  try {
    await advanceOwnReadMarks([mark], { isSent: false });
    sendReadMarksDebounced();
  } catch (error) {
    if (!isDeviceFullError(error)) throw error;
    await markConversationRead(conversationId, { sequence }); // a full device cannot store the mark for later
  }
}

/** Read marks to be written together: after a sign-in the server sends one for every chat. */
const serverReadMarks = perAccountAndMode((): OwnReadMark[] => []);

const saveServerReadMarks = debouncePerAccount(() => {
  advanceOwnReadMarks(serverReadMarks().splice(0), { isSent: true }).catch(
    // The server sends them again after the next start.
    (error) => log('storing read marks failed', { error }),
  );
}, SAVE_DELAY_MS);

/**
 * Removes notifications of messages that were read on another device while this one was offline. No event
 * reports those.
 */
const dismissReadNotifications = debouncePerAccount(() =>
  dismissNotificationsWhere(
    ({ senderId, conversationId, sequence }) =>
      senderId !== null && senderId !== ownUserId() && isOwnReadEcho(conversationId, sequence),
  ).catch((error) => log('removing notifications of read messages failed', { error })),
);

/** Applies a read mark from the server, set here or on another device. */
export function applyServerReadMark(conversationId: string, sequence: string): void {
  if (!noteOwnRead(conversationId, sequence)) return;
  serverReadMarks().push({ conversationId, sequence });
  saveServerReadMarks();
  dismissReadNotifications();
  showReadElsewhere(conversationId, sequence);
  const readTo = findFurtherRead(conversationId, sequence);
  if (readTo === null) return;
  showReadElsewhere(conversationId, readTo);
  saveOwnReadMark({ conversationId, sequence: readTo }).catch(
    (error) => log('storing a read mark failed', { error }), // set again when the chat is opened
  );
}

/**
 * Returns a later read mark if the user has already seen the messages that follow this one, which happens
 * when they read single topics. Otherwise returns null.
 */
function findFurtherRead(conversationId: string, mark: string): string | null {
  const marks = useBotThreadReadStore.getState().byChat[conversationId];
  const timeline = timelineOf(conversationId);
  if (!marks?.seen.size || !timeline) return null;
  const progress = new ReadProgress(BigInt(mark), 0, { seen: new Set(marks.seen) });
  progress.load(timeline.rows, { reachesStart: !timeline.hasMoreOlder, reachesEnd: !timeline.hasMoreNewer });
  return progress.readTo > BigInt(mark) ? String(progress.readTo) : null;
}

/**
 * Notifies the chat's own view of what was read outside it: on another device, from a notification or in the
 * list's menu.
 */
export const showReadElsewhere = (conversationId: string, readElsewhere: string): void =>
  updateTimeline(conversationId, () => ({ readElsewhere }));
