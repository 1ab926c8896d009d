/** What a message says once it is opened. */

export type AttachmentKind = 'image' | 'video' | 'video_note' | 'audio' | 'file';

/** One uploaded file, as the text of its message describes it. */
export interface MessageAttachment {
  attachmentId: string;
  /** The file's own key: 32 bytes in base64. */
  keyB64: string;
  name: string;
  mime: string;
  /** Bytes as stored, encrypted. */
  size: number;
  /** Bytes of the file itself. */
  plainSize: number;
  /** Without it the MIME type decides. */
  kind?: AttachmentKind;
  width?: number;
  height?: number;
  durationSeconds?: number;
  /** Bar heights from 0 to 1; an audio file with them is a voice message. */
  waveform?: number[];
  /** A JPEG 16 pixels wide in base64, shown blurred while the file loads. */
  thumb?: string;
  /** A still frame of a video: a JPEG in base64. */
  poster?: string;
  /** A short video without sound, shown like a GIF. */
  gif?: boolean;
  audioTitle?: string;
  audioArtist?: string;
  /** A small JPEG in base64. */
  audioCover?: string;
}

/** A file before its upload. */
export interface OutgoingAttachment {
  localUri: string;
  name: string;
  mime: string;
  kind: AttachmentKind;
  width: number | null;
  height: number | null;
  /** Compress the video first. */
  compress?: boolean;
  thumb?: string;
  poster?: string;
  waveform?: number[];
  durationSeconds?: number;
  gif?: boolean;
  audioTitle?: string;
  audioArtist?: string;
  audioCover?: string;
}

export interface PollOption {
  text: string;
  image?: MessageAttachment;
  /** The option has an image that is still to be uploaded. */
  hasImage?: boolean;
}

export interface Poll {
  question: string;
  description: string | null;
  options: PollOption[];
  multiple: boolean;
  showVoters: boolean;
}

/** The feed post that a reply quotes. */
export interface FeedQuote {
  conversationId: string;
  messageId: string;
  authorId: string;
  /** One line of the post, at most 140 characters and "…". */
  snippet: string;
  image?: MessageAttachment;
}

export interface ContactCard {
  name: string;
  firstName?: string | null;
  lastName?: string | null;
  phones: string[];
  emails: string[];
  organization?: string | null;
  /** Of an account of this service. */
  userId?: string | null;
  username?: string | null;
}

export interface GifLink {
  id: string;
  url: string;
  width: number;
  height: number;
  title?: string | null;
}

export interface StickerLink {
  id: string;
  url: string;
  width: number;
  height: number;
  emojis?: string | null;
  packId?: string | null;
  mime?: string | null;
}

export interface SharedLocation {
  latitude: number;
  longitude: number;
  address?: string | null;
}

/** A button under a bot's message. */
export type InlineButton =
  | { kind: 'feed_share'; text: string; shareText: string; includeMedia: boolean }
  | { kind: 'chat_share'; text: string; shareText: string }
  | { kind: 'web_app'; text: string; webApp: string }
  | { kind: 'url'; text: string; url: string }
  | { kind: 'callback'; text: string; data: string };

/** A button of the keyboard that a bot puts in place of the typed answer. */
export interface ReplyButton {
  text: string;
  webApp: string | null;
  /** Asks for the user's own contact card, or for one he picks. */
  requestContact?: 'own' | 'shared' | null;
}

export interface ReplyKeyboard {
  rows: ReplyButton[][];
  resize: boolean;
  /** Hides after one use. */
  oneTime: boolean;
  placeholder: string | null;
}

export interface BotMarkup {
  inline: InlineButton[][] | null;
  reply: ReplyKeyboard | null;
  /** Takes away a reply keyboard shown earlier. */
  removeReply: boolean;
}

/** An opened message text; at most one of the optional contents is there. */
export interface ParsedMessageContent {
  /** Markup. */
  caption: string | null;
  attachments: MessageAttachment[];
  contact?: ContactCard;
  location?: SharedLocation;
  gifLink?: GifLink;
  sticker?: StickerLink;
  feedQuote?: FeedQuote;
  poll?: Poll;
  bot?: BotMarkup;
}
