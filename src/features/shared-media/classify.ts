import {
  isAudioAttachment,
  isImageAttachment,
  isVideoAttachment,
  isVideoNoteAttachment,
  type MessageAttachment,
} from '@/model/contents/attachments';
import { LINK, linkLength } from '@/model/links';
import { parseMarkup } from '@/model/markup';
import { parseAttachmentMessage } from '@/model/message-content';
import { stripQuoteRange } from '@/model/quote-range';
import type { SharedMediaEntry, SharedMediaTab } from '@/model/types/groups';
import type { MessageText } from '@/storage/messages';

export const SHARED_MEDIA_TABS: { id: SharedMediaTab; label: string }[] = [
  { id: 'media', label: 'Медиа' },
  { id: 'files', label: 'Файлы' },
  { id: 'links', label: 'Ссылки' },
  { id: 'music', label: 'Музыка' },
  { id: 'voice', label: 'Голосовые' },
];

export function classifyAttachment(attachment: MessageAttachment): SharedMediaTab {
  if (isVideoNoteAttachment(attachment)) return 'voice';
  if (isImageAttachment(attachment) || isVideoAttachment(attachment)) return 'media';
  if (isAudioAttachment(attachment)) return attachment.waveform?.length ? 'voice' : 'music';
  return 'files';
}

const LINKS = new RegExp(LINK, 'g');
const MIN_LINK_LENGTH = 5;

/** Returns all links without duplicates, including those whose text is not their URL. */
export function extractLinks(markup: string): string[] {
  const { text, spans } = parseMarkup(markup);
  const links = [
    ...spans.flatMap(({ start, url }) => (url && /^https?:/i.test(url) ? { start, url } : [])),
    ...[...text.matchAll(LINKS)].map(({ 0: link, index }) => ({
      start: index,
      url: link.slice(0, linkLength(link)),
    })),
  ].sort((a, b) => a.start - b.start);
  return [...new Set(links.map(({ url }) => url))].filter((url) => url.length >= MIN_LINK_LENGTH);
}

/** Maximum per message, because each link has its own row. */
const MAX_LINKS = 100;

/** An entry with its position in the history. */
export interface FoundEntry extends SharedMediaEntry {
  sequence: string;
}

export function extractEntries(
  conversationId: string,
  { messageId, senderId, createdAt, sequence, renderText, decodeStatus }: MessageText,
): [SharedMediaTab, FoundEntry][] {
  if (decodeStatus !== 'decoded' || !renderText) return [];
  const { caption, attachments } = parseAttachmentMessage(renderText);
  const message = { messageId, conversationId, senderId, createdAt, sequence };
  const text = stripQuoteRange(caption ?? '');
  return [
    ...attachments.map((attachment): [SharedMediaTab, FoundEntry] => [
      classifyAttachment(attachment),
      { ...message, key: `${messageId}:${attachment.attachmentId}`, attachment },
    ]),
    ...extractLinks(text)
      .slice(0, MAX_LINKS)
      .map((url): [SharedMediaTab, FoundEntry] => [
        'links',
        { ...message, key: `${messageId}:${url}`, url, text },
      ]),
  ];
}
