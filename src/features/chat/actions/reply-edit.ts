import type { MessageRow } from '@/messaging/types';
import { authorLabel, plainTextOf } from '../bubble/reply-quote';
import type { ChatView } from '../contract';
import { locateQuote, stripQuoteRange } from '../sends/quote-range';
import { closeMessageMenu } from './open-menu';

const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim();

/** Answers a message, or the fragment of it that was selected. */
export function beginReply(view: ChatView, row: MessageRow, fragment: string | null = null) {
  if (!row.messageId) return;
  const { detail, people } = view.store.getState();
  const text = plainTextOf(row);
  closeMessageMenu(view);
  view.store.setState({
    editTarget: null,
    replyTarget: {
      messageId: row.messageId,
      preview: oneLine(fragment ?? text),
      label: authorLabel(row, detail, people),
      quoted: fragment !== null,
      quote: fragment ? locateQuote(text, fragment) : null,
    },
  });
  view.composer?.focus();
}

export function beginEdit(view: ChatView, row: MessageRow) {
  if (!row.messageId) return;
  closeMessageMenu(view);
  view.store.setState({
    replyTarget: null,
    editTarget: {
      messageId: row.messageId,
      initialText: stripQuoteRange(row.renderText ?? ''),
      existingAttachments: row.attachments,
    },
  });
  view.composer?.focus();
}
