import { markConversationRead } from '@/api/messages-api';
import { perAccount, perWorld } from '@/core/account-store';
import { oncePerBurst } from '@/core/burst';
import { ownUserId } from '@/core/this-account';
import { tellReadMarksSoon } from '@/messaging/read-marks';
import { dismissNotificationsWhere } from '@/session/notifications';
import { isDeviceFull } from '@/storage/db-errors';
import { type OwnReadMark, raiseOwnReadMarks, readUnreadState, type UnreadState } from '@/storage/messages';
import { useBotThreadReadStore } from '@/store/thread-read-store';
import { createDevLogger } from '@/tools/dev-logger';
import { parseSequence } from '../timeline/chain';
import { timelineOf, updateTimeline } from '../timeline/timelines';
import { ReadProgress } from './read-progress';

/**
 * How far the user has read each chat. Only this module raises these marks: in memory at once, on the device behind. What
 * is unread follows from them.
 */

const log = createDevLogger('message-store');

const KEEPING_DELAY_MS = 300;

const ownReadMarks = perAccount(() => new Map<string, bigint>());

/** Null as long as nobody has told it. */
export const ownReadMark = (conversationId: string): bigint | null =>
  ownReadMarks().get(conversationId) ?? null;

export function isOwnReadEcho(conversationId: string, sequence: string): boolean {
  const position = parseSequence(sequence);
  return position !== null && position <= (ownReadMark(conversationId) ?? -1n);
}

/** True when that is further than the user was known to have read. */
export function noteOwnRead(conversationId: string, sequence: string): boolean {
  const position = parseSequence(sequence);
  if (position === null || isOwnReadEcho(conversationId, sequence)) return false;
  ownReadMarks().set(conversationId, position);
  useBotThreadReadStore.getState().cover(conversationId, position);
  return true;
}

/** What the device has above the user's mark. */
export async function readUnread(conversationId: string, userId: string | null): Promise<UnreadState> {
  const mark = ownReadMark(conversationId);
  const unread = await readUnreadState(conversationId, userId, mark === null ? null : String(mark));
  if (unread.readUpTo !== null) noteOwnRead(conversationId, unread.readUpTo);
  return unread;
}

/** The user has read here: the server has to hear of it. */
export async function keepOwnRead(mark: OwnReadMark): Promise<void> {
  const { conversationId, sequence } = mark;
  noteOwnRead(conversationId, sequence);
  try {
    await raiseOwnReadMarks([mark], { isTold: false });
    tellReadMarksSoon();
  } catch (error) {
    if (!isDeviceFull(error)) throw error;
    await markConversationRead(conversationId, { sequence }); // a full device keeps no mark that could be told later
  }
}

/** Marks that are written together in a moment: after a sign-in the server tells one for every chat. */
const learnedMarks = perWorld((): OwnReadMark[] => []);

const keepLearnedMarks = oncePerBurst(() => {
  raiseOwnReadMarks(learnedMarks().splice(0), { isTold: true }).catch(
    (error) => log('read marks not kept', { error }), // after the next start the server tells them again
  );
}, KEEPING_DELAY_MS);

/** No event tells of what was read on another device while there was no line. */
const takeBackReadSoon = oncePerBurst(() =>
  dismissNotificationsWhere(
    ({ senderId, conversationId, sequence }) =>
      senderId !== null && senderId !== ownUserId() && isOwnReadEcho(conversationId, sequence),
  ).catch((error) => log('notifications of read messages stay', { error })),
);

/** The server tells how far the user has read, here or on another device. */
export function learnOwnRead(conversationId: string, sequence: string): void {
  if (!noteOwnRead(conversationId, sequence)) return;
  learnedMarks().push({ conversationId, sequence });
  keepLearnedMarks();
  takeBackReadSoon();
  showReadElsewhere(conversationId, sequence);
  const further = readFurther(conversationId, sequence);
  if (further === null) return;
  showReadElsewhere(conversationId, further);
  keepOwnRead({ conversationId, sequence: further }).catch(
    (error) => log('read mark not kept', { error }), // it follows when the chat is opened
  );
}

/** Topics are read one by one: with those that were read here, the mark may move on. */
function readFurther(conversationId: string, mark: string): string | null {
  const marks = useBotThreadReadStore.getState().byChat[conversationId];
  const timeline = timelineOf(conversationId);
  if (!marks?.seen.size || !timeline) return null;
  const progress = new ReadProgress(BigInt(mark), 0, new Set(marks.seen));
  progress.load(timeline.rows, { toStart: !timeline.hasMoreOlder, toEnd: !timeline.hasMoreNewer });
  return progress.readTo > BigInt(mark) ? String(progress.readTo) : null;
}

/** Tells the chat's own view what was read outside it: on another device, from a notification or in the list's menu. */
export const showReadElsewhere = (conversationId: string, readElsewhere: string): void =>
  updateTimeline(conversationId, () => ({ readElsewhere }));
