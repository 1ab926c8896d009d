import { isPollKey } from '@/model/poll-results';
import type { MessageRow } from '@/model/types/timeline';
import { findMentionedUserIds } from '../rows/receipt';

export interface AttentionRows {
  /** Messages from others that mention the user. */
  mentions: MessageRow[];
  /** The user's own messages with unseen reactions. */
  reactions: MessageRow[];
  /** The user's own posts with unread comments. */
  comments: MessageRow[];
}

export interface AttentionInputs {
  isMention(row: MessageRow): boolean;
  ownId: string | null;
  /** The user has read everything up to here. */
  readTo: bigint;
  /** The user's own messages that received reactions while the chat was closed. */
  unseenReactions: ReadonlySet<string>;
}

/** Votes in a poll do not count as reactions. */
export function getReactionsOfOthers(row: MessageRow, ownId: string | null) {
  return row.reactions.filter(({ userId, attachmentId }) => userId !== ownId && !isPollKey(attachmentId));
}

function reactionSignature(row: MessageRow, ownId: string | null): string {
  return getReactionsOfOthers(row, ownId)
    .map(({ userId, emoji }) => userId + emoji)
    .sort()
    .join(',');
}

export function mentionsUser(
  text: string | null,
  mentions: Readonly<Record<string, string>>,
  userId: string | null,
): boolean {
  return Boolean(userId && text && findMentionedUserIds(text, mentions).has(userId));
}

const getCommentKey = (row: MessageRow) => `${row.messageId}:${row.discussionUnreadCount}`;

/** Finds what needs the user's attention in a chat, and remembers what was seen while the app runs. */
export class ChatAttention {
  private readonly seenReactions = new Map<string, string>();
  private readonly unseenMentions = new Set<string>();
  private readonly seenMentions = new Set<string>();
  private readonly seenComments = new Set<string>();
  /** The newest message checked so far; null before the first check. */
  private newest: bigint | null = null;

  /** `rows` and the results are newest first. */
  find(rows: MessageRow[], { isMention, ownId, readTo, unseenReactions }: AttentionInputs): AttentionRows {
    const found: AttentionRows = { mentions: [], reactions: [], comments: [] };
    const previousNewest = this.newest;
    // The first check may happen far up in the history. The messages from there to `readTo` have been read.
    this.newest ??= readTo;
    for (const row of rows) {
      const { messageId } = row;
      if (!messageId) continue;
      const position = BigInt(row.sequence ?? 0);
      if (position > this.newest) this.newest = position;
      if (row.isOwn) {
        const reactions = reactionSignature(row, ownId);
        if (this.hasNewReactions(messageId, reactions, unseenReactions)) found.reactions.push(row);
        if (row.discussionUnreadCount && !this.seenComments.has(getCommentKey(row))) found.comments.push(row);
      } else if (!this.seenMentions.has(messageId) && isMention(row)) {
        const isNew = previousNewest !== null && position > previousNewest;
        const isUnread = position > readTo;
        if (isNew || isUnread || this.unseenMentions.has(messageId)) {
          this.unseenMentions.add(messageId);
          found.mentions.push(row);
        } else {
          this.seenMentions.add(messageId);
        }
      }
    }
    return found;
  }

  /**
   * Returns whether a message has reactions that the user has not seen. Those it has at its first check are
   * recorded as seen, unless the server reports them as unseen.
   */
  private hasNewReactions(
    messageId: string,
    reactions: string,
    unseenReactions: ReadonlySet<string>,
  ): boolean {
    let seen = this.seenReactions.get(messageId);
    if (seen === undefined) seen = unseenReactions.has(messageId) ? '' : reactions;
    if (reactions === '') seen = ''; // all of them were removed
    this.seenReactions.set(messageId, seen);
    return seen !== reactions;
  }

  /** Called when rows come into view. `reacted` lists the user's own messages whose reactions were new. */
  markSeen(rows: MessageRow[], { isMention, ownId, unseenReactions }: AttentionInputs) {
    let changed = false;
    const reacted: string[] = [];
    for (const row of rows) {
      const { messageId } = row;
      if (!messageId) continue;
      if (row.isOwn) {
        const reactions = reactionSignature(row, ownId);
        const isReportedUnseen = unseenReactions.has(messageId);
        if (this.seenReactions.get(messageId) === reactions && !isReportedUnseen) continue;
        this.seenReactions.set(messageId, reactions);
        if (reactions || isReportedUnseen) reacted.push(messageId);
        changed = true;
      } else if (!this.seenMentions.has(messageId) && isMention(row)) {
        this.seenMentions.add(messageId);
        changed = true;
      }
    }
    return { changed, reacted };
  }

  /** Further comments on the same post count again. */
  markCommentsSeen(row: MessageRow) {
    this.seenComments.add(getCommentKey(row));
  }

  /** Called when the server reports unseen reactions, whatever was seen before. */
  forgetReactions(messageId: string) {
    this.seenReactions.delete(messageId);
  }
}
