import { attachmentPreviewText, attachmentsKind, type MessageAttachment } from './contents/attachments';
import { type BotMarkup, botMarkupKind } from './contents/bot-markup';
import { contactKind } from './contents/contact';
import { feedQuoteKind } from './contents/feed-quote';
import { gifLinkKind } from './contents/gif-link';
import type { NotificationTexts, ParsedContent, TaggedKind } from './contents/kind';
import { locationKind } from './contents/location';
import { callKind, noticeKind } from './contents/notice';
import { pollKind } from './contents/poll';
import { stickerKind } from './contents/sticker';
import { textKind } from './contents/text';
import { stripQuoteRange } from './quote-range';

/**
 * What a message can contain besides text, by field name in a row. A new kind needs a file in `contents/` and
 * a line here, a file in `features/chat/contents` and a line in its `index.ts`, and a line in
 * `features/chat/sends/attachables.tsx`.
 */
const TAGGED_KINDS = {
  attachments: attachmentsKind,
  poll: pollKind,
  feedQuote: feedQuoteKind,
  contact: contactKind,
  gifLink: gifLinkKind,
  sticker: stickerKind,
  location: locationKind,
  botMarkup: botMarkupKind,
};

const MESSAGE_KINDS = { text: textKind, notice: noticeKind, call: callKind, ...TAGGED_KINDS };

export type MessageKind = keyof typeof MESSAGE_KINDS;

export type TaggedName = keyof typeof TAGGED_KINDS;
const TAGGED_NAMES = Object.keys(TAGGED_KINDS) as TaggedName[];
const getKind = (name: TaggedName): TaggedKind<unknown> => TAGGED_KINDS[name];

type Values = {
  [Name in TaggedName]: (typeof TAGGED_KINDS)[Name] extends TaggedKind<infer Value> ? Value : never;
};

/** The parsed text of a message. At most one of the optional contents is present. */
export type ParsedMessageContent = {
  /** Markup. */
  caption: string | null;
  attachments: MessageAttachment[];
  bot?: BotMarkup;
} & Partial<Omit<Values, 'attachments' | 'botMarkup'>>;

/** The fields that a parsed text adds to the row of its message. */
export type ContentFields = {
  /** Markup. */
  renderText: string | null;
  attachments: MessageAttachment[];
} & { [Name in Exclude<TaggedName, 'attachments'>]?: Values[Name] | null };

interface TaggedContent extends ParsedContent<unknown> {
  name: TaggedName;
  kind: TaggedKind<unknown>;
}

/** Returns null for plain text, and if no kind accepts the tag or its object. */
export function parseTaggedContent(text: string | null | undefined): TaggedContent | null {
  // Most messages are plain text; every tag starts with a space.
  if (!text?.startsWith(' ')) return null;
  for (const name of TAGGED_NAMES) {
    const kind = getKind(name);
    const content = kind.parse(text);
    if (content) return { name, kind, ...content };
  }
  return null;
}

/** Returns a text without a valid tag as its own caption. Never throws. */
export function parseAttachmentMessage(text: string | null | undefined): ParsedMessageContent {
  const content = parseTaggedContent(text);
  if (!content) return { caption: text ?? null, attachments: [] };
  const { name, caption, value } = content;
  return { caption, attachments: [], [name === 'botMarkup' ? 'bot' : name]: value };
}

const NO_CONTENTS = Object.fromEntries(TAGGED_NAMES.map((name) => [name, null]));

export function contentFields(text: string | null): ContentFields {
  const content = parseTaggedContent(text);
  const fields = { ...NO_CONTENTS, attachments: [], renderText: content ? content.caption : text };
  return content ? { ...fields, [content.name]: content.value } : fields;
}

/** Summarizes a message in one line. */
export function summarizeMessage(text: string): string {
  const { caption, attachments } = parseAttachmentMessage(text);
  return attachmentPreviewText(caption, attachments);
}

export function notificationTexts(text: string): NotificationTexts {
  const content = parseTaggedContent(text);
  return content?.kind.notification?.(content) ?? { body: content ? (content.caption ?? '') : text };
}

const hasValue = (value: unknown) => (Array.isArray(value) ? value.length > 0 : Boolean(value));

const findContentName = (row: ContentFields) => TAGGED_NAMES.find((name) => hasValue(row[name]));

/** Returns the text of a row to forward: the whole poll or location, or what was typed in other messages. */
export function forwardableText(row: ContentFields): string {
  const name = findContentName(row);
  const encoded = name && getKind(name).encode(row[name]);
  return encoded ?? stripQuoteRange(row.renderText ?? ''); // the quote is not forwarded
}

/** The fields of a row that determine its kind. */
type MessageKindFields = ContentFields & { systemNoticeType: string | null; pendingAttachments?: unknown[] };

export function messageKind(row: MessageKindFields): MessageKind {
  if (row.systemNoticeType) return row.systemNoticeType === 'CALL' ? 'call' : 'notice';
  return findContentName(row) ?? (hasValue(row.pendingAttachments) ? 'attachments' : 'text');
}

export const kindAllows = (row: MessageKindFields) => MESSAGE_KINDS[messageKind(row)].can;
