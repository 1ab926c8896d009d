import { formatFileSize, type MessageAttachment } from '@/model/contents/attachments';
import { formatPlaybackTime } from '@/model/playback-time';

/** Where the player is with a sound. All zero while something else plays. */
export interface Playback {
  isPlaying: boolean;
  /** Seconds, like `duration`, which is 0 until the player knows it. */
  position: number;
  duration: number;
}

const timeText = (seconds: number) => formatPlaybackTime(Math.round(seconds));

const sizeText = ({ plainSize }: Pick<MessageAttachment, 'plainSize'>) =>
  plainSize ? formatFileSize(plainSize) : null;

/** `total` is 0 while nobody knows how long it is. */
export function voiceText(
  { isPlaying, position, duration }: Playback,
  total: number,
  file: Pick<MessageAttachment, 'plainSize'>,
): string {
  if (!total) return sizeText(file) ?? 'Аудио';
  return timeText(duration > 0 && (isPlaying || position > 0) ? position : total);
}

export function songText(
  { isPlaying, position, duration }: Playback,
  total: number,
  file: Pick<MessageAttachment, 'plainSize'>,
): string {
  const isBegun = isPlaying || (duration > 0 && position > 0);
  const time = total ? `${isBegun ? `${timeText(position)} / ` : ''}${timeText(total)}` : null;
  return [time, sizeText(file)].filter(Boolean).join(', ') || 'Аудио';
}
