import { isPollKey } from '@/model/poll-results';
import type { MessageRow } from '@/model/types/timeline';
import { mentionedUserIds } from '../rows/receipt';

export interface AttentionRows {
  /** Messages of others that name the reader. */
  mentions: MessageRow[];
  /** Own messages with reactions he has not seen. */
  reactions: MessageRow[];
  /** Own posts with unread comments. */
  comments: MessageRow[];
}

export interface AttentionInputs {
  mentionsReader(row: MessageRow): boolean;
  ownId: string | null;
  /** Up to here the reader has read. */
  readTo: bigint;
  /** Own messages that got reactions while the chat was closed. */
  unseenReactions: ReadonlySet<string>;
}

/** Votes of a poll are no reactions. */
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
  return Boolean(userId && text && mentionedUserIds(text, mentions).has(userId));
}

const commentKey = (row: MessageRow) => `${row.messageId}:${row.discussionUnreadCount}`;

/** What in one chat deserves the reader's attention, and what of it he has seen, for as long as the app runs. */
export class ChatAttention {
  private readonly seenReactions = new Map<string, string>();
  private readonly openMentions = new Set<string>();
  private readonly seenMentions = new Set<string>();
  private readonly seenComments = new Set<string>();
  /** The newest message looked at so far; null before the first look. */
  private newest: bigint | null = null;

  /** The rows run from the newest to the oldest, and so do the results. */
  find(
    rows: MessageRow[],
    { mentionsReader, ownId, readTo, unseenReactions }: AttentionInputs,
  ): AttentionRows {
    const found: AttentionRows = { mentions: [], reactions: [], comments: [] };
    const before = this.newest;
    this.newest ??= readTo; // a first look may begin far up, and what follows below was read before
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

  /** The rows came into view. Answers the own messages whose reactions were new to the reader. */
  see(rows: MessageRow[], { mentionsReader, ownId, unseenReactions }: AttentionInputs) {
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

  /** More comments on the same post count anew. */
  seeComments(row: MessageRow) {
    this.seenComments.add(commentKey(row));
  }

  /** The server knows of reactions the reader has not seen, whatever was seen before. */
  forgetReactions(messageId: string) {
    this.seenReactions.delete(messageId);
  }
}
