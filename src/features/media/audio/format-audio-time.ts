import { formatFileSize, type MessageAttachment } from '@/model/contents/attachments';
import { formatPlaybackTime } from '@/model/playback-time';

/** The player's state for one attachment. All zero while something else is playing. */
export interface Playback {
  isPlaying: boolean;
  /** Seconds, like `duration`, which is 0 until the player knows it. */
  position: number;
  duration: number;
}

const formatTime = (seconds: number) => formatPlaybackTime(Math.round(seconds));

const formatSize = ({ plainSize }: Pick<MessageAttachment, 'plainSize'>) =>
  plainSize ? formatFileSize(plainSize) : null;

/** `total` is 0 while the duration is unknown. */
export function formatVoiceTime(
  { isPlaying, position, duration }: Playback,
  total: number,
  file: Pick<MessageAttachment, 'plainSize'>,
): string {
  if (!total) return formatSize(file) ?? 'Аудио';
  const hasStarted = duration > 0 && (isPlaying || position > 0);
  return formatTime(hasStarted ? position : total);
}

export function formatSongTime(
  { isPlaying, position, duration }: Playback,
  total: number,
  file: Pick<MessageAttachment, 'plainSize'>,
): string {
  const hasStarted = isPlaying || (duration > 0 && position > 0);
  const times = hasStarted ? `${formatTime(position)} / ${formatTime(total)}` : formatTime(total);
  return [total ? times : null, formatSize(file)].filter(Boolean).join(', ') || 'Аудио';
}
