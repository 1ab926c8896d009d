import { graphemeEnd, previewOf, toSingleLine } from '../graphemes';
import { isDrawable, MAX_PREVIEW_PIXELS } from '../image-info';
import { stripMarkup } from '../markup';
import { pluralWord } from '../plural';
import { stripQuoteRange } from '../quote-range';
import type { TaggedKind } from './kind';
import {
  asCaption,
  asLabel,
  asList,
  asNonEmptyText,
  asNumber,
  asObject,
  asSize,
  asText,
  MAX_LABEL_LENGTH,
  omitUndefined,
  parseTagged,
  stripBidiControls,
} from './values';

export type AttachmentKind = 'image' | 'video' | 'video_note' | 'audio' | 'file';

/** Ids become parts of URLs and file names. A message with any other id is forged. */
export const isAttachmentId = (id: string): boolean => /^[A-Za-z0-9_-]{1,128}$/.test(id);

/** An uploaded file, as described in the text of its message. */
export interface MessageAttachment {
  attachmentId: string;
  /** The file's own key: 32 bytes in base64. */
  keyB64: string;
  name: string;
  mime: string;
  /** Size in bytes as stored, encrypted. */
  size: number;
  /** Size in bytes of the original file. */
  plainSize: number;
  /** If absent, the MIME type decides. */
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

/** A file that has not been uploaded yet. */
export interface OutgoingAttachment {
  localUri: string;
  name: string;
  mime: string;
  kind: AttachmentKind;
  width: number | null;
  height: number | null;
  /** Compress the video before uploading it. */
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

export const VIDEO_NOTE_MAX_DURATION_SECONDS = 30;

const TAG = ' ATT1 ';
const KINDS: unknown[] = ['image', 'video', 'video_note', 'audio', 'file'] satisfies AttachmentKind[];
const MAX_WAVEFORM_BARS = 200;
const MAX_DURATION_SECONDS = 1_000_000;
/** In base64 characters. */
const MAX_PREVIEW_LENGTH = 200_000;
/** Largest size accepted from a message: a download in chunks allocates a list of them all. */
const MAX_FILE_BYTES = 2 ** 40;
const AUDIO_EXTENSION = /\.(mp3|m4a|aac|wav|ogg|oga|opus|flac|wma|amr)$/i;

export const attachmentsKind: TaggedKind<MessageAttachment[]> = {
  tag: TAG,
  parse(text) {
    const payload = parseTagged(text, TAG);
    if (!payload) return null;
    const files = Array.isArray(payload.a) ? asList(payload.a) : [payload.a];
    return {
      caption: asCaption(asText(payload.c) ?? ''),
      value: files.flatMap((file) => parseAttachment(file) ?? []),
    };
  },
  encode: () => null, // files are sent alongside their caption
  notification: ({ caption, value }) => ({
    body: stripQuoteRange(caption ?? '') || sentFilesText(value.length),
  }),
  can: { edit: true, quote: true, forward: true, copy: true },
};

export function encodeAttachmentMessage(caption: string, attachments: MessageAttachment[]): string {
  return TAG + JSON.stringify({ c: caption, a: attachments });
}

function sentFilesText(count: number): string {
  if (count === 0) return '';
  return count === 1 ? 'Прислал файл' : `Прислал ${count} ${pluralizeFiles(count)}`;
}

/** Also used for the image of a poll or quote. */
export function parseAttachment(value: unknown): MessageAttachment | undefined {
  const file = asObject(value);
  const attachmentId = asNonEmptyText(file?.attachmentId);
  const keyB64 = asNonEmptyText(file?.keyB64);
  if (!file || !attachmentId || !keyB64) return undefined;
  const waveform = asList(file.waveform, MAX_WAVEFORM_BARS).flatMap((bar) => asNumber(bar) ?? []);
  return omitUndefined({
    attachmentId,
    keyB64,
    name: readableFileName(asText(file.name) ?? ''),
    mime: asText(file.mime) ?? '',
    size: asBytes(file.size),
    plainSize: asBytes(file.plainSize),
    kind: KINDS.includes(file.kind) ? (file.kind as AttachmentKind) : undefined,
    ...asSize(file.width, file.height),
    durationSeconds: asDuration(file.durationSeconds),
    waveform: waveform.length > 0 ? waveform : undefined,
    thumb: asPreview(file.thumb),
    poster: asPreview(file.poster),
    gif: file.gif === true || undefined,
    audioTitle: asLabel(file.audioTitle),
    audioArtist: asLabel(file.audioArtist),
    audioCover: asPreview(file.audioCover),
  });
}

/** Accepts only small embedded images: they are decoded as soon as the message is displayed. */
function asPreview(value: unknown): string | undefined {
  const image = asText(value);
  if (!image || image.length > MAX_PREVIEW_LENGTH) return undefined;
  return isDrawable(image, MAX_PREVIEW_PIXELS) ? image : undefined;
}

function asDuration(value: unknown): number | undefined {
  const seconds = asNumber(value);
  return seconds !== undefined && seconds >= 0 && seconds <= MAX_DURATION_SECONDS ? seconds : undefined;
}

function asBytes(value: unknown): number {
  const bytes = asNumber(value) ?? 0;
  return bytes >= 0 && bytes <= MAX_FILE_BYTES ? bytes : 0;
}

/** Keeps the end of an overlong name, which shows the file type. */
export function readableFileName(name: string): string {
  const readable = stripBidiControls(toSingleLine(name));
  return readable.slice(graphemeEnd(readable, Math.max(0, readable.length - MAX_LABEL_LENGTH)));
}

/** The fields that determine an attachment's kind, even before the upload. */
type AttachmentTypeFields = Pick<MessageAttachment, 'kind' | 'mime' | 'name'>;

export function isImageAttachment({ kind, mime }: AttachmentTypeFields): boolean {
  return kind ? kind === 'image' : mime.startsWith('image/');
}

export function isVideoAttachment({ kind, mime }: AttachmentTypeFields): boolean {
  return kind ? kind === 'video' : mime.startsWith('video/');
}

export function isVideoNoteAttachment({ kind }: AttachmentTypeFields): boolean {
  return kind === 'video_note';
}

export function isAudioAttachment({ kind, mime, name }: AttachmentTypeFields): boolean {
  if (kind === 'audio') return true;
  if (kind && kind !== 'file') return false;
  return mime.startsWith('audio/') || (kind === 'file' && hasAudioExtension(name));
}

export function hasAudioExtension(name: string): boolean {
  return AUDIO_EXTENSION.test(name);
}

/** Summarizes attachments in one line for lists and notifications. */
export function attachmentPreviewText(
  caption: string | null | undefined,
  attachments: readonly AttachmentTypeFields[],
): string {
  const text = stripQuoteRange(caption ?? '');
  if (text.trim()) return previewOf(stripMarkup(text));
  const [file, ...others] = attachments;
  if (!file) return '';
  if (others.length > 0) {
    const count = attachments.length;
    return attachments.every(isImageAttachment) ? `📷 ${count} фото` : `📎 ${count} ${pluralizeFiles(count)}`;
  }
  if (isAudioAttachment(file)) return '🎵 Аудио';
  if (isVideoNoteAttachment(file)) return '📹 Видеосообщение';
  if (isVideoAttachment(file)) return '🎬 Видео';
  if (!isImageAttachment(file)) return previewOf(`📎 ${file.name}`);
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
