import { documentHeight, pictureHeight, VIDEO_NOTE_SIZE, videoHeight } from '@/features/media/media-sizes';
import { buildMosaic, MOSAIC_GAP, MOSAIC_MAX_TILES, mosaicHeight } from '@/features/media/mosaic';
import {
  isAudioAttachment,
  isImageAttachment,
  isVideoAttachment,
  isVideoNoteAttachment,
  type MessageAttachment,
  type OutgoingAttachment,
} from '@/model/contents/attachments';
import type { MessageRow } from '@/model/types/timeline';
import { plainTextOf } from '../rows/row-text';

export type AnyFile = MessageAttachment | OutgoingAttachment;

/** Between pictures and the edge of their bubble. */
const EDGE = 5;
/** Below everything but a picture that closes its message. */
const FILE_GAP = 4;

const SONG_HEIGHT = 56;
const VOICE_HEIGHT = 40;
/** What a bubble keeps for the time is not needed where pictures carry it, or a closing document has it beside itself. */
const TIME_ON_PICTURE = 22;
const TIME_BESIDE_DOCUMENT = 21;

export interface MediaLayout {
  /** As many as are shown together. */
  images: AnyFile[];
  /** One under another, after the images. */
  others: AnyFile[];
  /** Begins with pictures or videos, at the bubble's upper edge. */
  isAtTop: boolean;
  /** Reaches to its sides. */
  isAtSides: boolean;
  /** Gives the bubble its width. */
  isWide: boolean;
  /** Pictures without a word carry time and ticks. */
  isUnderTime: boolean;
  hasText: boolean;
}

/** Of an unsent message those on their way. */
const filesOf = (row: MessageRow): AnyFile[] =>
  row.pendingAttachments.length > 0 ? row.pendingAttachments : row.attachments;

export function mediaLayout(row: MessageRow): MediaLayout {
  const files = filesOf(row);
  const images = files.filter(isImageAttachment);
  const others = files.filter((file) => !isImageAttachment(file));
  const hasText = plainTextOf(row).trim() !== '';
  const isAlbum = images.length > 1;
  const isVisual = images.length > 0 || others.every(isVideoAttachment);
  const isAtTop = isVisual && !row.forwardedFromSenderId && !row.replyToMessageId && !row.feedQuote;
  return {
    images: images.slice(0, MOSAIC_MAX_TILES),
    others,
    isAtTop,
    isAtSides: isAtTop || isAlbum,
    isWide: isAlbum || (isAtTop && (images.length === 1 || others.length === 1)),
    isUnderTime: !hasText && (isAlbum ? others.length === 0 : isAtTop && images.length === 1),
    hasText,
  };
}

/** A video note without a word needs no bubble. */
export function isLoneVideoNote(row: MessageRow): boolean {
  const [file, ...others] = filesOf(row);
  if (!file || others.length > 0) return false;
  return isVideoNoteAttachment(file) && plainTextOf(row).trim() === '';
}

export const holdsVideoNote = (row: MessageRow) => filesOf(row).some(isVideoNoteAttachment);

export const pictureWidth = (mediaWidth: number) => mediaWidth - 2 * EDGE;

/** Two tiles and their gap fit in whole points. */
export const mosaicWidth = (mediaWidth: number) =>
  2 * Math.floor((pictureWidth(mediaWidth) - MOSAIC_GAP) / 2) + MOSAIC_GAP;

/** Of all files of a message. Pictures and videos are as high as this from the first moment. */
export function filesHeight(layout: MediaLayout, mediaWidth: number): number {
  const { images, others } = layout;
  const width = pictureWidth(mediaWidth);
  const [picture, second] = images;
  const pictures = second
    ? mosaicHeight(buildMosaic(images.length, mosaicWidth(mediaWidth)))
    : picture
      ? pictureHeight(width, picture)
      : 0;
  const all = others.reduce((sum, file) => sum + FILE_GAP + fileHeight(file, width), pictures);
  return all - (layout.isUnderTime ? TIME_ON_PICTURE : hasTimeBeside(layout) ? TIME_BESIDE_DOCUMENT : 0);
}

function hasTimeBeside({ others, hasText }: MediaLayout): boolean {
  const last = others.at(-1);
  if (!last || hasText) return false;
  return !isVideoAttachment(last) && !isVideoNoteAttachment(last);
}

function fileHeight(file: AnyFile, width: number): number {
  if (isVideoNoteAttachment(file)) return VIDEO_NOTE_SIZE;
  if (isAudioAttachment(file)) return file.waveform?.length ? VOICE_HEIGHT : SONG_HEIGHT;
  return isVideoAttachment(file) ? videoHeight(width, file) : documentHeight(file);
}
