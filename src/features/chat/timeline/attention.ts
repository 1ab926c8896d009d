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
  mentionsReader(row: MessageRow): boolean;
  ownId: string | null;
  /** The user has read everything up to here. */
  readTo: bigint;
  /** The user's own messages that received reactions while the chat was closed. */
  unseenReactions: ReadonlySet<string>;
}

/** Votes in a poll do not count as reactions. */
export function reactionsOfOthers(row: MessageRow, ownId: string | null) {
  return row.reactions.filter(({ userId, attachmentId }) => userId !== ownId && !isPollKey(attachmentId));
}

function reactionSignature(row: MessageRow, ownId: string | null): string {
  return reactionsOfOthers(row, ownId)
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

const commentKey = (row: MessageRow) => `${row.messageId}:${row.discussionUnreadCount}`;

/** Finds what needs the user's attention in a chat, and remembers what was seen while the app runs. */
export class ChatAttention {
  private readonly seenReactions = new Map<string, string>();
  private readonly openMentions = new Set<string>();
  private readonly seenMentions = new Set<string>();
  private readonly seenComments = new Set<string>();
  /** The newest message checked so far; null before the first check. */
  private newest: bigint | null = null;

  /** `rows` and the results are newest first. */
  find(
    rows: MessageRow[],
    { mentionsReader, ownId, readTo, unseenReactions }: AttentionInputs,
  ): AttentionRows {
    const found: AttentionRows = { mentions: [], reactions: [], comments: [] };
    const before = this.newest;
    this.newest ??= readTo; // the first check may start far up, and everything after that up to `readTo` has been read
    for (const row of rows) {
      const { messageId } = row;
      if (!messageId) continue;
      const position = BigInt(row.sequence ?? 0);
      if (position > this.newest) this.newest = position;
      if (row.isOwn) {
        const now = reactionSignature(row, ownId);
        const seen = this.seenReactions.get(messageId);
        if (now && seen === undefined && unseenReactions.has(messageId))
          this.seenReactions.set(messageId, '');
        else if (!now || seen === undefined) this.seenReactions.set(messageId, now);
        if (this.seenReactions.get(messageId) !== now) found.reactions.push(row);
        if (row.discussionUnreadCount && !this.seenComments.has(commentKey(row))) found.comments.push(row);
      } else if (!this.seenMentions.has(messageId) && mentionsReader(row)) {
        const isNew = before !== null && position > before;
        const isUnread = position > readTo;
        if (isNew || isUnread || this.openMentions.has(messageId)) {
          this.openMentions.add(messageId);
          found.mentions.push(row);
        } else {
          this.seenMentions.add(messageId);
        }
      }
    }
    return found;
  }

  /** Called when rows come into view. `reacted` lists the user's own messages whose reactions were new. */
  markSeen(rows: MessageRow[], { mentionsReader, ownId, unseenReactions }: AttentionInputs) {
    let changed = false;
    const reacted: string[] = [];
    for (const row of rows) {
      const { messageId } = row;
      if (!messageId) continue;
      if (!row.isOwn) {
        if (this.seenMentions.has(messageId) || !mentionsReader(row)) continue;
        this.seenMentions.add(messageId);
        changed = true;
        continue;
      }
      const now = reactionSignature(row, ownId);
      if (this.seenReactions.get(messageId) === now && !unseenReactions.has(messageId)) continue;
      this.seenReactions.set(messageId, now);
      if (now || unseenReactions.has(messageId)) reacted.push(messageId);
      changed = true;
    }
    return { changed, reacted };
  }

  /** Further comments on the same post count again. */
  markCommentsSeen(row: MessageRow) {
    this.seenComments.add(commentKey(row));
  }

  /** Called when the server reports unseen reactions, whatever was seen before. */
  forgetReactions(messageId: string) {
    this.seenReactions.delete(messageId);
  }
}
