import { StyleSheet, View } from 'react-native';
import { MediaBlurPlaceholder } from '@/ui/media-blur-placeholder';
import { CircularProgress } from '../circular-progress';
import { getVideoHeight, VIDEO_WIDTH } from '../media-sizes';
import { DimmedOverlay, StoppedUploadOverlay } from './dimmed-overlay';
import { CANCEL_LABEL, FILE_UNAVAILABLE, type PreviewProps } from './preview-props';

export function PendingVideo({ attachment, upload, onCancel, maxWidth = VIDEO_WIDTH }: PreviewProps) {
  const box = { width: maxWidth, height: getVideoHeight(maxWidth, attachment) };
  const percent = Math.round(upload.progress * 100);
  return (
    <View style={[styles.frame, box]}>
      <MediaBlurPlaceholder seed={attachment.localUri} thumb={attachment.thumb} poster={attachment.poster} />
      {upload.isStopped ? (
        <StoppedUploadOverlay
          iconSize={26}
          text={upload.isLost ? FILE_UNAVAILABLE : upload.isCancelled ? 'Отменено' : 'Не удалось отправить'}
        />
      ) : (
        <DimmedOverlay text={`${upload.isCompressing ? 'Сжатие' : 'Загрузка'} ${percent}%`}>
          <CircularProgress progress={upload.progress} size={44} label={CANCEL_LABEL} onPress={onCancel} />
        </DimmedOverlay>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { maxWidth: '100%', marginBottom: 4, overflow: 'hidden', borderRadius: 12 },
});
