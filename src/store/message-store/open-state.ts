import { getLocalConversation } from '@/storage/conversations';
import { readChainLinks, type StoredLink } from '@/storage/messages';
import { compareSequences, parseSequence } from './chain';
import { HISTORY_PAGE_SIZE, UNREAD_ANCHOR_MAX, UNREAD_SCAN_LIMIT } from './constants';
import { ownReadMark } from './read';
import { messageState } from './state';
import type { TimelinePaint } from './types';
import { buildRowsFromLocal, buildWindowFromLocal } from './window';

export const wantedUnread = (unreadCount = 0) =>
  Math.min(Math.max(Math.trunc(unreadCount) || 0, 0), UNREAD_ANCHOR_MAX);

const isFromOthers = (record: StoredLink, userId: string | null) =>
  !record.hiddenLocally && record.senderId !== userId;

/** The oldest unread message above the own read mark; null when the stored chain breaks before the mark. */
function anchorAboveMark(records: StoredLink[], readUpTo: bigint, userId: string | null): string | null {
  let candidate: string | null = null;
  for (const [index, record] of records.entries()) {
    if (BigInt(record.sequence) <= readUpTo) return candidate;
    if (isFromOthers(record, userId) && !record.deletedAt) candidate = record.sequence;
    const older = records[index + 1];
    if (!record.prevSequence || !older || record.prevSequence !== older.sequence) return null;
  }
  return null;
}

/** From the newest message down to the first hole: what lies below it was read long ago, or never counted. */
function unbroken(records: StoredLink[]): StoredLink[] {
  const last = records.findIndex((record, index) => {
    const older = records[index + 1];
    return record.prevSequence && older && record.prevSequence !== older.sequence;
  });
  return last === -1 ? records : records.slice(0, last + 1);
}

function anchorByCount(records: StoredLink[], wanted: number, userId: string | null): string | null {
  const others = unbroken(records).filter((record) => isFromOthers(record, userId));
  return others[wanted - 1]?.sequence ?? null;
}

export async function findUnreadAnchorInCache(
  conversationId: string,
  wanted: number,
  userId: string | null,
  mustReachTail: boolean,
): Promise<string | null> {
  if (wanted <= 0) return null;
  const records = await readChainLinks(conversationId, UNREAD_SCAN_LIMIT);
  if (mustReachTail) {
    const last = (await getLocalConversation(conversationId))?.lastMessageSequence;
    const newest = records[0]?.sequence;
    if (last && (!newest || compareSequences(newest, last) < 0)) return null;
  }
  const mark = userId
    ? messageState.getState().readCursorsByConversation[conversationId]?.[userId]
    : undefined;
  // The server's mark is from the last time it was asked for.
  const told = parseSequence(mark?.lastReadSeq);
  const sent = ownReadMark(conversationId);
  const readUpTo = told === null || (sent !== null && sent > told) ? sent : told;
  const aboveMark = readUpTo === null ? null : anchorAboveMark(records, readUpTo, userId);
  return aboveMark ?? anchorByCount(records, wanted, userId);
}

/** When nothing tells where the unread messages begin, the oldest one of somebody else that is stored. */
export async function findOldestFromOthers(
  conversationId: string,
  userId: string | null,
): Promise<string | null> {
  const records = await readChainLinks(conversationId, UNREAD_SCAN_LIMIT);
  return unbroken(records).findLast((record) => isFromOthers(record, userId))?.sequence ?? null;
}

export interface LocalOpenState {
  paint: TimelinePaint;
  openedOnUnread: boolean;
  localAnchor: string | null;
}

export async function readUnreadWindow(
  conversationId: string,
  anchor: string,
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
    }
  );
}

/** What the device can show of a chat by itself: its first unread message, else its end. */
export async function readLocalOpenState(
  conversationId: string,
  wanted: number,
  userId: string | null,
): Promise<LocalOpenState> {
  const localAnchor = await findUnreadAnchorInCache(conversationId, wanted, userId, true);
  const window = localAnchor ? await readUnreadWindow(conversationId, localAnchor, userId) : null;
  if (window) {
    return { paint: window, openedOnUnread: true, localAnchor };
  }
  return {
    paint: {
      rows: await buildRowsFromLocal(conversationId, HISTORY_PAGE_SIZE, userId),
      hasMoreOlder: true,
      hasMoreNewer: false,
      unreadAnchorSequence: null,
      unreadAnchorPending: wanted > 0,
    },
    openedOnUnread: false,
    localAnchor,
  };
}
