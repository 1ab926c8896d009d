import { StyleSheet } from 'react-native';
import { formatPlaybackTime } from '@/model/playback-time';
import { makeStyles } from '@/ui/theme/make-styles';
import { FILE_UNAVAILABLE, type PreviewProps } from './preview-props';

export const formatStoppedUpload = ({ isStopped, isCancelled, isLost }: PreviewProps['upload']) => {
  if (isLost) return `${FILE_UNAVAILABLE} — прикрепите его заново`;
  if (isCancelled) return 'Отменено — нажмите, чтобы повторить';
  return isStopped ? 'Не удалось загрузить — нажмите, чтобы повторить' : null;
};

export function formatAudioUploadStatus({ upload, attachment: { durationSeconds } }: PreviewProps): string {
  const duration = durationSeconds === undefined ? null : formatPlaybackTime(Math.round(durationSeconds));
  return formatStoppedUpload(upload) ?? upload.sizeText ?? duration ?? 'Загрузка…';
}

/** Shared by the rows of audio and other files. */
export const rowStyles = StyleSheet.create({
  // As high as the card that replaces it after sending.
  row: { flexDirection: 'row', alignItems: 'center', gap: 10, marginBottom: 4 },
  last: { marginBottom: -17 },
  besideTrash: { paddingRight: 26 },
  texts: { flex: 1, gap: 3 },
});

export const useRowTextStyles = makeStyles((colors) => ({
  name: { color: colors.bubbleOwnText, fontSize: 14, fontWeight: '600' },
  subtitle: { color: colors.bubbleOwnMeta, fontSize: 12 },
}));
