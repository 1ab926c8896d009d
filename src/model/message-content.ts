import { settings } from '@/settings';
import { parseBotPayload } from './bot-payload';
import { asFilledText, asList, asNumber, asObject, asText, parseTagged } from './content-values';
import { stripMarkup } from './markup';
import { pluralWord } from './plural';
import type {
  AttachmentKind,
  ContactCard,
  FeedQuote,
  GifLink,
  MessageAttachment,
  ParsedMessageContent,
  Poll,
  PollOption,
  SharedLocation,
  StickerLink,
} from './types/contents';

export { flatButtonIndex, parseBotPayload } from './bot-payload';

/*
 * What a message says besides plain markup travels as a tag and a JSON object in the same text.
 * Stored messages and other clients hold these forms: a change here makes them unreadable.
 */
const TAGS = {
  attachments: ' ATT1 ',
  poll: ' POLL1 ',
  feedReply: ' FEEDQ1 ',
  contact: ' CONTACT1 ',
  gifLink: ' GIFLINK1 ',
  sticker: ' STICKER1 ',
  location: ' LOC1 ',
};

export const POLL_MIN_OPTIONS = 2;
export const POLL_MAX_OPTIONS = 12;
export const VIDEO_NOTE_MAX_DURATION_SECONDS = 30;

const ATTACHMENT_KINDS: unknown[] = [
  'image',
  'video',
  'video_note',
  'audio',
  'file',
] satisfies AttachmentKind[];
const AUDIO_EXTENSION = /\.(mp3|m4a|aac|wav|ogg|oga|opus|flac|wma|amr)$/i;

// Files

export function encodeAttachmentMessage(caption: string, attachments: MessageAttachment[]): string {
  return TAGS.attachments + JSON.stringify({ c: caption, a: attachments });
}

function parseAttachment(value: unknown): MessageAttachment | undefined {
  const file = asObject(value);
  const attachmentId = asFilledText(file?.attachmentId);
  const keyB64 = asFilledText(file?.keyB64);
  if (!file || !attachmentId || !keyB64) return undefined;
  const waveform = asList(file.waveform).flatMap((bar) => asNumber(bar) ?? []);
  return withoutAbsent({
    attachmentId,
    keyB64,
    name: asText(file.name) ?? '',
    mime: asText(file.mime) ?? '',
    size: asNumber(file.size) ?? 0,
    plainSize: asNumber(file.plainSize) ?? 0,
    kind: ATTACHMENT_KINDS.includes(file.kind) ? (file.kind as AttachmentKind) : undefined,
    width: asNumber(file.width),
    height: asNumber(file.height),
    durationSeconds: asNumber(file.durationSeconds),
    waveform: waveform.length > 0 ? waveform : undefined,
    thumb: asText(file.thumb),
    poster: asText(file.poster),
    gif: file.gif === true || undefined,
    audioTitle: asText(file.audioTitle),
    audioArtist: asText(file.audioArtist),
    audioCover: asText(file.audioCover),
  });
}

/** Absent fields stay away altogether: parsed records are written into messages again. */
function withoutAbsent<Value extends object>(value: Value): Value {
  return Object.fromEntries(Object.entries(value).filter(([, field]) => field !== undefined)) as Value;
}

/** What tells an attachment's kind, also before it is uploaded. */
type AttachmentLook = Pick<MessageAttachment, 'kind' | 'mime' | 'name'>;

export function isImageAttachment({ kind, mime }: AttachmentLook): boolean {
  return kind ? kind === 'image' : mime.startsWith('image/');
}

export function isVideoAttachment({ kind, mime }: AttachmentLook): boolean {
  return kind ? kind === 'video' : mime.startsWith('video/');
}

export function isVideoNoteAttachment({ kind }: AttachmentLook): boolean {
  return kind === 'video_note';
}

export function isAudioAttachment({ kind, mime, name }: AttachmentLook): boolean {
  if (kind === 'audio') return true;
  const isAudioMime = mime.startsWith('audio/');
  return kind === 'file' ? isAudioMime || hasAudioExtension(name) : !kind && isAudioMime;
}

export function hasAudioExtension(name: string): boolean {
  return AUDIO_EXTENSION.test(name);
}

// Polls

export function encodePollMessage({ question, description, options, multiple, showVoters }: Poll): string {
  return (
    TAGS.poll +
    JSON.stringify({
      q: question,
      d: description ?? undefined,
      o: options.map(({ text, image, hasImage }) => ({ t: text, i: image, h: hasImage ? 1 : undefined })),
      m: multiple ? 1 : 0,
      n: showVoters ? 1 : 0,
    })
  );
}

export function parsePollMessage(text: string | null | undefined): Poll | null {
  const poll = parseTagged(text, TAGS.poll);
  const question = asText(poll?.q);
  if (!poll || !question || !Array.isArray(poll.o)) return null;
  return {
    question,
    description: asFilledText(poll.d) ? asText(poll.d)! : null,
    options: poll.o.flatMap((value): PollOption[] => {
      const option = asObject(value);
      if (!option) return [];
      const image = parseAttachment(option.i);
      return [
        { text: asText(option.t) ?? '', ...(image && { image }), ...(option.h ? { hasImage: true } : null) },
      ];
    }),
    multiple: poll.m === 1,
    showVoters: poll.n === 1,
  };
}

// Replies to feed posts

export function encodeFeedReplyMessage(text: string, quote: FeedQuote): string {
  return TAGS.feedReply + JSON.stringify({ t: text, q: quote });
}

export function parseFeedReplyMessage(
  text: string | null | undefined,
): { text: string; quote: FeedQuote } | null {
  const reply = parseTagged(text, TAGS.feedReply);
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
      snippet: asText(quote.snippet) ?? '',
      ...(image && { image }),
    },
  };
}

// Contact cards

export function encodeContactMessage(card: ContactCard): string {
  return (
    TAGS.contact +
    JSON.stringify({
      n: card.name,
      f: card.firstName || undefined,
      l: card.lastName || undefined,
      p: card.phones.length > 0 ? card.phones : undefined,
      e: card.emails.length > 0 ? card.emails : undefined,
      o: card.organization || undefined,
      u: card.userId || undefined,
      un: card.username || undefined,
    })
  );
}

export function parseContactMessage(text: string | null | undefined): ContactCard | null {
  const card = parseTagged(text, TAGS.contact);
  const name = asFilledText(card?.n);
  if (!card || !name) return null;
  return withoutAbsent({
    name,
    firstName: asFilledText(card.f),
    lastName: asFilledText(card.l),
    phones: filledTexts(card.p),
    emails: filledTexts(card.e),
    organization: asFilledText(card.o),
    userId: asFilledText(card.u),
    username: asFilledText(card.un),
  });
}

function filledTexts(value: unknown): string[] {
  return asList(value).filter((entry): entry is string => Boolean(asFilledText(entry)));
}

// GIFs and stickers

export function encodeGifLinkMessage({ id, url, width, height, title }: GifLink): string {
  return TAGS.gifLink + JSON.stringify({ i: id, u: url, w: width, h: height, t: title || undefined });
}

export function parseGifLinkMessage(text: string | null | undefined): GifLink | null {
  const gif = parseTagged(text, TAGS.gifLink);
  const url = asFilledText(gif?.u);
  const size = parseSize(gif);
  if (!gif || !url || !size || !isHttps(url)) return null;
  return withoutAbsent({ id: asFilledText(gif.i) ?? url, url, ...size, title: asFilledText(gif.t) });
}

export function encodeStickerMessage(sticker: StickerLink): string {
  const { id, url, width, height, emojis, packId, mime } = sticker;
  return (
    TAGS.sticker +
    JSON.stringify({
      i: id,
      u: url,
      w: width,
      h: height,
      e: emojis || undefined,
      p: packId || undefined,
      m: mime || undefined,
    })
  );
}

export function parseStickerMessage(text: string | null | undefined): StickerLink | null {
  const sticker = parseTagged(text, TAGS.sticker);
  const url = asFilledText(sticker?.u);
  const size = parseSize(sticker);
  if (!sticker || !url || !size) return null;
  const id = asFilledText(sticker.i) ?? url;
  const isGif = id.startsWith('gifs:') && isHttps(url);
  if (!isGif && !isAllowedStickerUrl(url)) return null;
  return withoutAbsent({
    id,
    url,
    ...size,
    emojis: asFilledText(sticker.e),
    packId: asFilledText(sticker.p),
    mime: asFilledText(sticker.m),
  });
}

function parseSize(picture: Record<string, unknown> | null): { width: number; height: number } | null {
  const width = asNumber(picture?.w) ?? 0;
  const height = asNumber(picture?.h) ?? 0;
  return width > 0 && height > 0 ? { width, height } : null;
}

function isHttps(url: string): boolean {
  return /^https:\/\//i.test(url);
}

function parseUrl(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}

function isGifHost(hostname: string): boolean {
  return settings.gifHosts.some((host) => hostname === host || hostname.endsWith(`.${host}`));
}

/** The sender checks it before a GIF goes out as a link. */
export function isAllowedGifLinkUrl(text: string): boolean {
  const url = parseUrl(text);
  return url?.protocol === 'https:' && isGifHost(url.hostname);
}

/** Stickers come from the GIF service, or from the sticker files of our own server. */
export function isAllowedStickerUrl(text: string): boolean {
  const url = parseUrl(text);
  if (!url) return false;
  if (url.protocol === 'https:' && isGifHost(url.hostname)) return true;
  const server = parseUrl(settings.apiBaseUrl);
  return (
    (url.protocol === 'https:' || url.protocol === 'http:') &&
    url.protocol === server?.protocol &&
    url.host === server.host &&
    url.pathname.includes('/stickers/file/')
  );
}

// Locations

export function encodeLocationMessage({ latitude, longitude, address }: SharedLocation): string {
  const sixPlaces = (degrees: number) => Number(degrees.toFixed(6));
  return (
    TAGS.location +
    JSON.stringify({ la: sixPlaces(latitude), lo: sixPlaces(longitude), a: address || undefined })
  );
}

export function parseLocationMessage(text: string | null | undefined): SharedLocation | null {
  const location = parseTagged(text, TAGS.location);
  const latitude = asNumber(location?.la);
  const longitude = asNumber(location?.lo);
  if (!location || latitude === undefined || longitude === undefined) return null;
  if (Math.abs(latitude) > 90 || Math.abs(longitude) > 180) return null;
  return withoutAbsent({ latitude, longitude, address: asFilledText(location.a) });
}

// Any message

/** Never fails: a text that is nothing else is its own caption. */
export function parseAttachmentMessage(text: string | null | undefined): ParsedMessageContent {
  return parseStructured(text) ?? { caption: text ?? null, attachments: [] };
}

function parseStructured(text: string | null | undefined): ParsedMessageContent | null {
  // Most messages are plain; every tag begins with a space.
  if (!text?.startsWith(' ')) return null;
  const attachments: MessageAttachment[] = [];

  const contact = parseContactMessage(text);
  if (contact) return { caption: `👤 ${contact.name}`, attachments, contact };

  const location = parseLocationMessage(text);
  if (location) return { caption: `📍 ${location.address ?? 'Геопозиция'}`, attachments, location };

  const gifLink = parseGifLinkMessage(text);
  if (gifLink) return { caption: '🎞 GIF', attachments, gifLink };

  const sticker = parseStickerMessage(text);
  if (sticker) {
    const [emoji] = sticker.emojis ?? '';
    return { caption: emoji ? `${emoji} Стикер` : 'Стикер', attachments, sticker };
  }

  const reply = parseFeedReplyMessage(text);
  if (reply) return { caption: filled(reply.text), attachments, feedQuote: reply.quote };

  const poll = parsePollMessage(text);
  if (poll) return { caption: `📊 ${poll.question}`, attachments, poll };

  const bot = parseBotPayload(text);
  if (bot) return { caption: filled(bot.text), attachments, bot: bot.markup };

  const files = parseTagged(text, TAGS.attachments);
  if (!files) return null;
  const list = Array.isArray(files.a) ? files.a : [files.a];
  return {
    caption: filled(asText(files.c) ?? ''),
    attachments: list.flatMap((file) => parseAttachment(file) ?? []),
  };
}

function filled(text: string): string | null {
  return text.trim() ? text : null;
}

// One line for lists and notifications

export function attachmentPreviewText(
  caption: string | null | undefined,
  attachments: readonly AttachmentLook[],
): string {
  if (caption?.trim()) return stripMarkup(caption);
  const [file, ...others] = attachments;
  if (!file) return '';
  if (others.length > 0) {
    const count = attachments.length;
    return attachments.every(isImageAttachment) ? `📷 ${count} фото` : `📎 ${count} ${pluralizeFiles(count)}`;
  }
  if (isAudioAttachment(file)) return '🎵 Аудио';
  if (isVideoNoteAttachment(file)) return '📹 Видеосообщение';
  if (isVideoAttachment(file)) return '🎬 Видео';
  if (!isImageAttachment(file)) return `📎 ${file.name}`;
  return file.mime === 'image/gif' || file.name.startsWith('gif-') ? '🎞 GIF' : '📷 Фото';
}

export function pluralizeFiles(count: number): string {
  return pluralWord(count, 'файл', 'файла', 'файлов');
}

export function formatFileSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} Б`;
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} КБ`;
  return `${(bytes / (1024 * 1024)).toFixed(1)} МБ`;
}
