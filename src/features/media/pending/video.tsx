import { StyleSheet, View } from 'react-native';
import { MediaBlurPlaceholder } from '@/ui/placeholder';
import { CircularProgress } from '../circular-progress';
import { VIDEO_WIDTH, videoHeight } from '../media-sizes';
import { CANCEL, LOST, type PreviewProps } from './preview-props';
import { StoppedVeil, Veil } from './veil';

export function PendingVideo({ attachment, upload, onCancel, maxWidth = VIDEO_WIDTH }: PreviewProps) {
  const box = { width: maxWidth, height: videoHeight(maxWidth, attachment) };
  const percent = Math.round(upload.progress * 100);
  return (
    <View style={[styles.frame, box]}>
      <MediaBlurPlaceholder seed={attachment.localUri} thumb={attachment.thumb} poster={attachment.poster} />
      {upload.isStopped ? (
        <StoppedVeil
          iconSize={26}
          text={upload.isLost ? LOST : upload.isCancelled ? 'Отменено' : 'Не удалось отправить'}
        />
      ) : (
        <Veil text={`${upload.isCompressing ? 'Сжатие' : 'Загрузка'} ${percent}%`}>
          <CircularProgress progress={upload.progress} size={44} label={CANCEL} onPress={onCancel} />
        </Veil>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { maxWidth: '100%', marginBottom: 4, overflow: 'hidden', borderRadius: 12 },
});
