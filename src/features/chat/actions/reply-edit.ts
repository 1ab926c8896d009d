import { previewOf } from '@/model/graphemes';
import { locateQuote, type QuoteRange, sliceQuote, stripQuoteRange } from '@/model/quote-range';
import type { MessageRow } from '@/model/types/timeline';
import type { ChatPeople, ChatView, ReplyTarget } from '../chat-view';
import { focusComposer } from '../focus-composer';
import { getAuthorLabel } from '../rows/reply-quote';
import { quotedTextOf } from '../rows/row-text';
import { splitTextTokens } from '../text/text-tokens';
import { closeMessageMenu } from './open-menu';

const toOneLine = (text: string) => text.replace(/\s+/g, ' ').trim();

/** Describes the message being replied to, or a fragment of it, for the composer. */
export function createReplyTarget(
  view: ChatView,
  row: MessageRow,
  quote: QuoteRange | null,
): ReplyTarget | null {
  if (!row.messageId) return null;
  const { detail, people } = view.store.getState();
  const text = quotedTextOf(row);
  const fragment = sliceQuote(text, quote);
  return {
    messageId: row.messageId,
    preview: toOneLine(previewOf(fragment ?? text)),
    label: getAuthorLabel(row, detail, people),
    quoted: fragment !== null,
    quote: fragment ? quote : null,
  };
}

/** Converts a selected fragment back to the source text: messages display names in place of usernames. */
function toSourceText(fragment: string, text: string, { mentions, names }: ChatPeople): string {
  let source = fragment;
  for (const token of splitTextTokens(text)) {
    if (token.kind !== 'mention') continue;
    const userId = mentions[token.name];
    const displayedName = userId && names[userId];
    if (displayedName) source = source.replace(displayedName, token.text);
  }
  return source;
}

/** Starts a reply to a message, or to the selected fragment of it. */
export function beginReply(view: ChatView, row: MessageRow, fragment: string | null = null) {
  if (!row.messageId) return;
  closeMessageMenu(view);
  const text = quotedTextOf(row);
  const { people } = view.store.getState();
  const quote = fragment
    ? (locateQuote(text, fragment) ?? locateQuote(text, toSourceText(fragment, text, people)))
    : null;
  view.store.setState({ editTarget: null, replyTarget: createReplyTarget(view, row, quote) });
  focusComposer(view);
}

export function beginEdit(view: ChatView, row: MessageRow) {
  if (!row.messageId) return;
  closeMessageMenu(view);
  const originalText = stripQuoteRange(row.renderText ?? '');
  // Leaves the current draft's reply target in place for after the edit.
  view.store.setState({
    editTarget: {
      messageId: row.messageId,
      originalText,
      initialText: originalText,
      existingAttachments: row.attachments,
      staged: [],
    },
  });
  focusComposer(view);
}
