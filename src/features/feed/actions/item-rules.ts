import { attachmentPreviewText } from '@/model/contents/attachments';
import { graphemeStart } from '@/model/graphemes';
import { contentFields, forwardableText } from '@/model/message-content';
import type { FeedItem, FeedSource } from '@/model/types/feed';

/** Where a reply goes: to the entry's chat, its comments or its author. Null when there can be no reply. */
export type FeedReplyRoute = 'conversation' | 'comments' | 'author';

const SNIPPET_LENGTH = 140;

export function feedReplyRoute(
  item: FeedItem,
  source: FeedSource | undefined,
  myUserId: string | null | undefined,
): FeedReplyRoute | null {
  if (!source) return null;
  const author = item.senderId && item.senderId !== myUserId ? 'author' : null;
  switch (item.kind) {
    case 'channel':
      return source.discussionsEnabled || item.discussionConversationId ? 'comments' : null;
    case 'bot':
      return 'conversation';
    case 'contacts':
      return author;
    case 'group':
      return source.isMember ? 'conversation' : author;
    default:
      return null;
  }
}

export function feedHasComments(item: FeedItem, source: FeedSource | undefined): boolean {
  if (!source) return false;
  if (item.discussionConversationId || item.discussionCommentCount) return true;
  return item.kind === 'channel' && source.discussionsEnabled;
}

/** Returns a one-line preview of the entry. */
export function feedSnippet({ poll, text, attachments }: FeedItem): string {
  const preview = poll ? `📊 ${poll.question}` : attachmentPreviewText(text, attachments);
  return preview.length > SNIPPET_LENGTH
    ? `${preview.slice(0, graphemeStart(preview, SNIPPET_LENGTH))}…`
    : preview;
}

/** An entry has only the text of a location or a contact card; the decrypted message has the rest. */
export function getForwardedText({ poll, text }: FeedItem, decryptedText: string | null | undefined): string {
  const content = contentFields(decryptedText ?? null);
  return forwardableText({ ...content, renderText: text, poll: poll ?? content.poll });
}
