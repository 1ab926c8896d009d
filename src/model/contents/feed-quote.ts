import { type MessageAttachment, parseAttachment } from './attachments';
import type { TaggedKind } from './kind';
import { asCaption, asLabel, asObject, asText, parseTagged } from './values';

/** The feed post quoted by a reply. */
export interface FeedQuote {
  conversationId: string;
  messageId: string;
  authorId: string;
  /** One line of the post, at most 140 characters and "…". */
  snippet: string;
  image?: MessageAttachment;
}

const TAG = ' FEEDQ1 ';

/** A reply to a feed post. */
export const feedQuoteKind: TaggedKind<FeedQuote> = {
  tag: TAG,
  parse(text) {
    const reply = parseFeedReplyMessage(text);
    return reply && { caption: asCaption(reply.text), value: reply.quote };
  },
  encode: () => null,
  textKey: 't',
  can: { edit: true, quote: true, forward: true, copy: true },
};

export function encodeFeedReplyMessage(text: string, quote: FeedQuote): string {
  return TAG + JSON.stringify({ t: text, q: quote });
}

function parseFeedReplyMessage(text: string | null | undefined): { text: string; quote: FeedQuote } | null {
  const reply = parseTagged(text, TAG);
  const quote = asObject(reply?.q);
  const messageId = asText(quote?.messageId);
  if (!reply || !quote || messageId === undefined) return null;
  const image = parseAttachment(quote.image);
  return {
    text: asText(reply.t) ?? '',
    quote: {
      conversationId: asText(quote.conversationId) ?? '',
      messageId,
      authorId: asText(quote.authorId) ?? '',
      snippet: asLabel(quote.snippet) ?? '',
      ...(image && { image }),
    },
  };
}
