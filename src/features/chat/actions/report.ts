import { openReportSheet } from '@/features/people/report-store';
import type { MessageRow } from '@/model/types/timeline';
import type { ChatView } from '../chat-view';
import { getTextOrTranscript } from './copy';
import { closeMessageMenu } from './open-menu';

/** The server's limit. */
const MAX_EXCERPT_LENGTH = 10_000;

/** Reports a message. Moderators cannot decrypt it, so the report includes what the user sees. */
export function reportMessage(view: ChatView, row: MessageRow) {
  if (!row.messageId) return;
  closeMessageMenu(view);
  const files = row.attachments.length > 0 ? `[вложений: ${row.attachments.length}]` : '';
  openReportSheet('message', {
    conversationId: view.chatId,
    messageId: row.messageId,
    messageExcerpt:
      [getTextOrTranscript(row), files].filter(Boolean).join(' ').slice(0, MAX_EXCERPT_LENGTH) || undefined,
  });
}
