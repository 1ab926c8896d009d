import { foldForSearch } from '@/model/graphemes';
import { type MessageMatch, matchMessage } from '@/model/message-match';
import type { DecodedMessageText } from '@/storage/types';

/** A message whose text or file name contains the query. */
export interface MessageTextMatch extends MessageMatch {
  messageId: string;
  conversationId: string;
  createdAt: string;
  senderId: string | null;
}

/** Finds messages that match a query, in the order of `texts`. */
export function matchMessageTexts(
  texts: DecodedMessageText[],
  query: string,
  limit: number,
): MessageTextMatch[] {
  const foldedQuery = foldForSearch(query.trim());
  const matches: MessageTextMatch[] = [];
  if (!foldedQuery) return matches;
  for (const text of texts) {
    const match = matchMessage(text.renderText, foldedQuery);
    if (!match) continue;
    const { messageId, conversationId, createdAt, senderId } = text;
    matches.push({ messageId, conversationId, createdAt, senderId, ...match });
    if (matches.length === limit) break;
  }
  return matches;
}
