import { formatPlaybackTime } from '@/model/playback-time';
import { FILE_UNAVAILABLE, type PreviewProps } from './preview-props';

/** Returns null while the upload is running. */
export function formatStoppedUpload({
  isStopped,
  isCancelled,
  isLost,
}: PreviewProps['upload']): string | null {
  if (isLost) return `${FILE_UNAVAILABLE} — прикрепите его заново`;
  if (isCancelled) return 'Отменено — нажмите, чтобы повторить';
  return isStopped ? 'Не удалось загрузить — нажмите, чтобы повторить' : null;
}

export function formatAudioUploadStatus({ upload, attachment: { durationSeconds } }: PreviewProps): string {
  const duration = durationSeconds === undefined ? null : formatPlaybackTime(Math.round(durationSeconds));
  return formatStoppedUpload(upload) ?? upload.sizeText ?? duration ?? 'Загрузка…';
}
