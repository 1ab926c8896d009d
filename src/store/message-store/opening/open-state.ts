import { markFromCount } from '@/model/unread';
import { readChainLinks, readUnreadState, type UnreadState } from '@/storage/messages';
import { HISTORY_PAGE_SIZE } from '../constants';
import { learnOwnRead, readUnread } from '../reading/own-marks';
import { compareSequences } from '../timeline/chain';
import { buildRowsFromLocal, buildWindowFromLocal } from '../timeline/window';
import type { TimelinePaint } from '../types';

/** What the device can show by itself of a chat that opens. */

const UNREAD_SCAN_LIMIT = 800;

/**
 * What is unread follows from how far the user has read. Where nobody has told that, it is guessed from the number of unread
 * messages in the chat list, which lags behind messages that are coming in. So a guess is kept as the user's mark only once the
 * server was asked (`isAsked`), and never at the chat's end: there a mark is set when the user has looked.
 */
export async function findUnread(
  conversationId: string,
  userId: string | null,
  { isAsked = false } = {},
): Promise<UnreadState> {
  const unread = await readUnread(conversationId, userId);
  if (unread.readUpTo !== null || unread.lacksNewest) return unread;
  const newest = await readNewestLinks(conversationId);
  const sequence = markFromCount(newest, unread.toldCount, userId, unread.isNoticesChat);
  if (sequence === null) return unread;
  if (!isAsked || unread.toldCount === 0)
    return { ...(await readUnreadState(conversationId, userId, sequence)), readUpTo: null };
  learnOwnRead(conversationId, sequence);
  return readUnread(conversationId, userId);
}

/** Down to the first hole. */
async function readNewestLinks(conversationId: string) {
  const links = await readChainLinks(conversationId, UNREAD_SCAN_LIMIT);
  const hole = links.findIndex(({ prevSequence }, index) => {
    const older = links[index + 1];
    return prevSequence && older && prevSequence !== older.sequence;
  });
  return hole === -1 ? links : links.slice(0, hole + 1);
}

/** Nobody looks further up for unread messages: the oldest one that was found counts as the first. */
export async function endSearchForUnread(conversationId: string) {
  const oldest = (await readNewestLinks(conversationId)).at(-1);
  if (oldest) learnOwnRead(conversationId, String(BigInt(oldest.sequence) - 1n));
}

/**
 * Where a chat opens when its unread messages do not come in time: at the first of those that the device has. Others may be
 * missing before it (`isPlaceGuessed`), so this does not mean that the user has read up to there.
 */
export async function readPlaceToBegin(conversationId: string, userId: string | null) {
  let unread = await findUnread(conversationId, userId);
  const isPlaceGuessed = unread.readUpTo === null || holeAtUnread(unread) !== null;
  if (unread.readUpTo === null) {
    const newest = await readNewestLinks(conversationId);
    const belowAll = newest.length > 0 ? String(BigInt(newest.at(-1)!.sequence) - 1n) : null;
    const place = markFromCount(newest, unread.toldCount, userId, unread.isNoticesChat) ?? belowAll;
    unread = { ...(await readUnreadState(conversationId, userId, place)), readUpTo: null };
  }
  const paint = unread.first && (await readUnreadWindow(conversationId, unread.first, unread, userId));
  return paint ? { ...paint, isPlaceGuessed } : null;
}

/** A message before which others are missing that may be unread. */
export const holeAtUnread = ({ first, firstBehindHole }: UnreadState): string | null =>
  firstBehindHole && (!first || compareSequences(firstBehindHole, first) <= 0) ? firstBehindHole : null;

function lacksUnread(unread: UnreadState): boolean {
  const { first, readUpTo, toldCount, lacksNewest } = unread;
  if (holeAtUnread(unread)) return true;
  return !first && toldCount > 0 && (lacksNewest || readUpTo === null);
}

/** The number of unread messages, some of which may still have to come. */
function countOf(unread: UnreadState): number {
  const { count, toldCount, lacksNewest, readUpTo, firstBehindHole } = unread;
  const isPart = lacksNewest || readUpTo === null || firstBehindHole !== null;
  return isPart ? Math.max(count, toldCount) : count;
}

async function readUnreadWindow(
  conversationId: string,
  anchor: string,
  unread: UnreadState,
  userId: string | null,
): Promise<TimelinePaint | null> {
  const window = await buildWindowFromLocal(conversationId, anchor, userId);
  return (
    window && {
      rows: window.rows,
      hasMoreOlder: true,
      hasMoreNewer: window.hasMoreNewer,
      unreadAnchorSequence: anchor,
      unreadAnchorPending: false,
      isPlaceGuessed: unread.readUpTo === null,
      unreadCount: countOf(unread),
    }
  );
}

/** The chat around its first unread message, else, or when it is to open there, its end. */
export async function readLocalOpenState(
  conversationId: string,
  userId: string | null,
  atEnd = false,
): Promise<TimelinePaint> {
  const unread = await findUnread(conversationId, userId);
  const isMissing = lacksUnread(unread);
  const anchor = atEnd || isMissing ? null : unread.first;
  const window = anchor ? await readUnreadWindow(conversationId, anchor, unread, userId) : null;
  return (
    window ?? {
      rows: await buildRowsFromLocal(conversationId, HISTORY_PAGE_SIZE, userId),
      hasMoreOlder: true,
      hasMoreNewer: false,
      unreadAnchorSequence: null,
      unreadAnchorPending: isMissing && !atEnd,
      unreadCount: countOf(unread),
    }
  );
}
