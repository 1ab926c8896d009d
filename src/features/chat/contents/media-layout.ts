import {
  getDocumentHeight,
  getImageHeight,
  getVideoHeight,
  VIDEO_NOTE_SIZE,
} from '@/features/media/media-sizes';
import { buildMosaic, getMosaicHeight, MOSAIC_GAP, MOSAIC_MAX_TILES } from '@/features/media/mosaic';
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

/** Gap between images and the edge of their bubble. */
const EDGE = 5;
/** Gap below everything except an image at the end of a message. */
const FILE_GAP = 4;

const SONG_HEIGHT = 56;
const VOICE_HEIGHT = 40;
/** Height reserved for the time, but not needed if the time is on an image or beside a final document. */
const TIME_ON_IMAGE = 22;
const TIME_BESIDE_DOCUMENT = 21;

export interface MediaLayout {
  /** The images displayed together. */
  images: AnyFile[];
  /** Stacked below the images. */
  others: AnyFile[];
  /** Starts with images or videos, at the top edge of the bubble. */
  isAtTop: boolean;
  /** Extends to the sides of the bubble. */
  isAtSides: boolean;
  /** Sets the width of the bubble. */
  isWide: boolean;
  /** Images without text carry the time and ticks. */
  hasTimeOverlay: boolean;
  hasText: boolean;
}

/** For an unsent message, the files being sent. */
const getFiles = (row: MessageRow): AnyFile[] =>
  row.pendingAttachments.length > 0 ? row.pendingAttachments : row.attachments;

export function getMediaLayout(row: MessageRow): MediaLayout {
  const files = getFiles(row);
  const images = files.filter(isImageAttachment);
  const others = files.filter((file) => !isImageAttachment(file));
  const hasText = plainTextOf(row).trim() !== '';
  const isAlbum = images.length > 1;
  const isVisual = images.length > 0 || others.every(isVideoAttachment);
  const isAtTop = isVisual && !row.forwardedFromSenderId && !row.replyToMessageId && !row.feedQuote;
  const isOnlyAlbum = isAlbum && others.length === 0;
  const hasSingleImageAtTop = isAtTop && images.length === 1;
  return {
    images: images.slice(0, MOSAIC_MAX_TILES),
    others,
    isAtTop,
    isAtSides: isAtTop || isAlbum,
    isWide: isAlbum || hasSingleImageAtTop || (isAtTop && others.length === 1),
    hasTimeOverlay: !hasText && (isOnlyAlbum || hasSingleImageAtTop),
    hasText,
  };
}

/** A video note without text needs no bubble. */
export function isLoneVideoNote(row: MessageRow): boolean {
  const [file, ...others] = getFiles(row);
  if (!file || others.length > 0) return false;
  return isVideoNoteAttachment(file) && plainTextOf(row).trim() === '';
}

export const hasVideoNote = (row: MessageRow) => getFiles(row).some(isVideoNoteAttachment);

export const getImageWidth = (mediaWidth: number) => mediaWidth - 2 * EDGE;

/** Rounded so that two tiles and their gap fit in whole points. */
export const getMosaicWidth = (mediaWidth: number) =>
  2 * Math.floor((getImageWidth(mediaWidth) - MOSAIC_GAP) / 2) + MOSAIC_GAP;

/** Returns the height of all files of a message. Images and videos have it before they load. */
export function getFilesHeight(layout: MediaLayout, mediaWidth: number): number {
  const { images, others } = layout;
  const width = getImageWidth(mediaWidth);
  let total = getImagesHeight(images, mediaWidth);
  for (const file of others) total += FILE_GAP + getFileHeight(file, width);
  if (layout.hasTimeOverlay) return total - TIME_ON_IMAGE;
  return hasTimeBesideLastFile(layout) ? total - TIME_BESIDE_DOCUMENT : total;
}

function getImagesHeight(images: AnyFile[], mediaWidth: number): number {
  const [first] = images;
  if (!first) return 0;
  if (images.length === 1) return getImageHeight(getImageWidth(mediaWidth), first);
  return getMosaicHeight(buildMosaic(images.length, getMosaicWidth(mediaWidth)));
}

function hasTimeBesideLastFile({ others, hasText }: MediaLayout): boolean {
  const last = others.at(-1);
  if (!last || hasText) return false;
  return !isVideoAttachment(last) && !isVideoNoteAttachment(last);
}

function getFileHeight(file: AnyFile, width: number): number {
  if (isVideoNoteAttachment(file)) return VIDEO_NOTE_SIZE;
  if (isAudioAttachment(file)) return file.waveform?.length ? VOICE_HEIGHT : SONG_HEIGHT;
  return isVideoAttachment(file) ? getVideoHeight(width, file) : getDocumentHeight(file);
}
