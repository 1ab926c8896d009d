import { stripMarkup } from '@/model/markup';
import { parseAttachmentMessage } from '@/model/message-content';
import type { LocalMessageRecord, MessageView } from '@/storage/types';
import type { HistorySearchMatch } from './types';

function matchText(text: string, query: string) {
  const { caption, attachments } = parseAttachmentMessage(text);
  const snippet = stripMarkup(caption ?? '');
  const matchStart = snippet.toLowerCase().indexOf(query);
  if (matchStart !== -1) return { matchedIn: 'text' as const, snippet, matchStart };
  for (const { name } of attachments) {
    const start = name.toLowerCase().indexOf(query);
    if (start !== -1) return { matchedIn: 'attachment' as const, snippet: name, matchStart: start };
  }
  return null;
}

/** The messages whose text or file name holds the query, in the order given. The query is in lower case. */
export function findSearchMatches(
  records: LocalMessageRecord[],
  views: Map<string, MessageView>,
  query: string,
  ownUserId: string | null,
): HistorySearchMatch[] {
  return records.flatMap((record) => {
    const view = views.get(record.messageId);
    if (record.deletedAt || view?.decodeStatus !== 'decoded' || !view.renderText) return [];
    const match = matchText(view.renderText, query);
    if (!match) return [];
    return {
      messageId: record.messageId,
      sequence: record.sequence,
      createdAt: record.createdAt,
      senderId: record.senderId,
      isOwn: record.senderId !== null && record.senderId === ownUserId,
      ...match,
      matchLength: query.length,
    };
  });
}
