/** What the device can show on its own when a chat opens. */
import { findReadMark } from '@/model/unread';
import { readChainLinks, readUnreadState, type UnreadState } from '@/storage/messages';
import { HISTORY_PAGE_SIZE } from '../constants';
import { applyServerReadMark, loadUnreadState } from '../reading/own-read-marks';
import { compareSequences } from '../timeline/chain';
import { buildRowsFromLocal, buildWindowFromLocal } from '../timeline/window';
import type { TimelinePaint } from '../types';

const UNREAD_SCAN_LIMIT = 800;

/**
 * Finds the unread messages from the user's read mark. If the mark is unknown, it is guessed from the unread
 * count in the chat list, which lags behind incoming messages. So a guess is stored as the user's mark only
 * after the mark was requested from the server (`isMarkRequested`), and never at the end of the chat: there
 * it is set once the user has seen the messages.
 */
export async function findUnread(
  conversationId: string,
  userId: string | null,
  { isMarkRequested = false } = {},
): Promise<UnreadState> {
  const unread = await loadUnreadState(conversationId, userId);
  if (unread.readUpTo !== null || unread.lacksNewest) return unread;
  const newest = await readNewestLinks(conversationId);
  const sequence = findReadMark(newest, unread.listedCount, userId, unread.isNoticesChat);
  if (sequence === null) return unread;
  if (!isMarkRequested || unread.listedCount === 0)
    return { ...(await readUnreadState(conversationId, userId, sequence)), readUpTo: null };
  applyServerReadMark(conversationId, sequence);
  return loadUnreadState(conversationId, userId);
}

/** Returns the newest messages on the device, down to the first gap in the history. */
async function readNewestLinks(conversationId: string) {
  const links = await readChainLinks(conversationId, UNREAD_SCAN_LIMIT);
  const gapIndex = links.findIndex(({ prevSequence }, index) => {
    const older = links[index + 1];
    return prevSequence && older && prevSequence !== older.sequence;
  });
  return gapIndex === -1 ? links : links.slice(0, gapIndex + 1);
}

/** Ends the search for older unread messages: the oldest one found counts as the first. */
export async function endSearchForUnread(conversationId: string) {
  const oldest = (await readNewestLinks(conversationId)).at(-1);
  if (oldest) applyServerReadMark(conversationId, String(BigInt(oldest.sequence) - 1n));
}

/**
 * Returns where a chat opens if its unread messages do not arrive in time: at the first one on the device.
 * Earlier ones may be missing (`isAnchorEstimated`), so this does not mean that the user has read up to
 * there.
 */
export async function readFallbackOpenState(conversationId: string, userId: string | null) {
  let unread = await findUnread(conversationId, userId);
  const isAnchorEstimated = unread.readUpTo === null || gapBeforeUnread(unread) !== null;
  if (unread.readUpTo === null) {
    const newest = await readNewestLinks(conversationId);
    const beforeOldest = newest.length > 0 ? String(BigInt(newest.at(-1)!.sequence) - 1n) : null;
    const readMark = findReadMark(newest, unread.listedCount, userId, unread.isNoticesChat) ?? beforeOldest;
    unread = { ...(await readUnreadState(conversationId, userId, readMark)), readUpTo: null };
  }
  const paint = unread.first && (await readUnreadWindow(conversationId, unread.first, unread, userId));
  return paint ? { ...paint, isAnchorEstimated } : null;
}

/** Returns the sequence of a message before which unread ones may be missing. */
export const gapBeforeUnread = ({ first, firstAfterGap }: UnreadState): string | null =>
  firstAfterGap && (!first || compareSequences(firstAfterGap, first) <= 0) ? firstAfterGap : null;

function lacksUnread(unread: UnreadState): boolean {
  const { first, readUpTo, listedCount, lacksNewest } = unread;
  if (gapBeforeUnread(unread)) return true;
  return !first && listedCount > 0 && (lacksNewest || readUpTo === null);
}

/** Returns the number of unread messages, some of which may not have arrived yet. */
function countUnread(unread: UnreadState): number {
  const { count, listedCount, lacksNewest, readUpTo, firstAfterGap } = unread;
  const isIncomplete = lacksNewest || readUpTo === null || firstAfterGap !== null;
  return isIncomplete ? Math.max(count, listedCount) : count;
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
      isAnchorEstimated: unread.readUpTo === null,
      unreadCount: countUnread(unread),
    }
  );
}

/**
 * Returns the chat around its first unread message. If there is none, or with `atEnd`, returns the end of the
 * chat.
 */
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
      unreadCount: countUnread(unread),
    }
  );
}
