import { attachmentPreviewText, attachmentsKind, type MessageAttachment } from './contents/attachments';
import { type BotMarkup, botMarkupKind } from './contents/bot-markup';
import { contactKind } from './contents/contact';
import { feedQuoteKind } from './contents/feed-quote';
import { gifLinkKind } from './contents/gif-link';
import type { NotificationTexts, OpenedContent, TaggedKind } from './contents/kind';
import { locationKind } from './contents/location';
import { callKind, noticeKind } from './contents/notice';
import { pollKind } from './contents/poll';
import { stickerKind } from './contents/sticker';
import { textKind } from './contents/text';
import { stripQuoteRange } from './quote-range';

/**
 * What a message can hold besides text, under the name of its field in a row. A new kind is a file in `contents/` and a
 * line here, the same in `features/chat/contents`, and a line in `features/chat/sends/attachables.tsx`.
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
const kindNamed = (name: TaggedName): TaggedKind<unknown> => TAGGED_KINDS[name];

type Values = {
  [Name in TaggedName]: (typeof TAGGED_KINDS)[Name] extends TaggedKind<infer Value> ? Value : never;
};

/** An opened message text; at most one of the optional contents is there. */
export type ParsedMessageContent = {
  /** Markup. */
  caption: string | null;
  attachments: MessageAttachment[];
  bot?: BotMarkup;
} & Partial<Omit<Values, 'attachments' | 'botMarkup'>>;

/** What an opened text puts into the row of its message. */
export type ContentFields = {
  /** Markup. */
  renderText: string | null;
  attachments: MessageAttachment[];
} & { [Name in Exclude<TaggedName, 'attachments'>]?: Values[Name] | null };

interface TaggedContent extends OpenedContent<unknown> {
  name: TaggedName;
  kind: TaggedKind<unknown>;
}

/** Null for a plain text, and for one whose tag or object no kind accepts. */
export function openTagged(text: string | null | undefined): TaggedContent | null {
  // Most messages are plain; every tag begins with a space.
  if (!text?.startsWith(' ')) return null;
  for (const name of TAGGED_NAMES) {
    const kind = kindNamed(name);
    const content = kind.parse(text);
    if (content) return { name, kind, ...content };
  }
  return null;
}

/** Never fails: a text that is nothing else is its own caption. */
export function parseAttachmentMessage(text: string | null | undefined): ParsedMessageContent {
  const content = openTagged(text);
  if (!content) return { caption: text ?? null, attachments: [] };
  const { name, caption, value } = content;
  return { caption, attachments: [], [name === 'botMarkup' ? 'bot' : name]: value };
}

const NO_CONTENTS = Object.fromEntries(TAGGED_NAMES.map((name) => [name, null]));

export function contentFields(text: string | null): ContentFields {
  const content = openTagged(text);
  const fields = { ...NO_CONTENTS, attachments: [], renderText: content ? content.caption : text };
  return content ? { ...fields, [content.name]: content.value } : fields;
}

/** What a message reads like in one line. */
export function messageInOneLine(text: string): string {
  const { caption, attachments } = parseAttachmentMessage(text);
  return attachmentPreviewText(caption, attachments);
}

/** What the notification of a message says. */
export function notificationTexts(text: string): NotificationTexts {
  const content = openTagged(text);
  return content?.kind.notification?.(content) ?? { body: content ? (content.caption ?? '') : text };
}

const isHeld = (value: unknown) => (Array.isArray(value) ? value.length > 0 : Boolean(value));

const heldIn = (row: ContentFields) => TAGGED_NAMES.find((name) => isHeld(row[name]));

/** Of a row, the text that goes on to another chat: a poll or a place whole, of other messages what was typed. */
export function travellingText(row: ContentFields): string {
  const name = heldIn(row);
  const whole = name && kindNamed(name).encode(row[name]);
  return whole ?? stripQuoteRange(row.renderText ?? ''); // the answered message stays behind
}

/** The part of a row that tells its kind. */
type KindOfRow = ContentFields & { systemNoticeType: string | null; pendingAttachments?: unknown[] };

export function messageKind(row: KindOfRow): MessageKind {
  if (row.systemNoticeType) return row.systemNoticeType === 'CALL' ? 'call' : 'notice';
  return heldIn(row) ?? (isHeld(row.pendingAttachments) ? 'attachments' : 'text');
}

/** What the kind of a message allows to do with it. */
export const kindAllows = (row: KindOfRow) => MESSAGE_KINDS[messageKind(row)].can;
