import { StyleSheet, View } from 'react-native';
import { CircularProgress } from '../circular-progress';
import { VIDEO_NOTE_SIZE } from '../media-sizes';
import { StoppedUploadOverlay } from './dimmed-overlay';
import { CANCEL_LABEL, FILE_UNAVAILABLE, type PreviewProps } from './preview-props';

export function PendingVideoNote({ upload, onCancel }: PreviewProps) {
  return (
    <View style={styles.note}>
      {upload.isStopped ? (
        <StoppedUploadOverlay iconSize={22} text={upload.isLost ? FILE_UNAVAILABLE : undefined} />
      ) : (
        <CircularProgress progress={upload.progress} size={44} label={CANCEL_LABEL} onPress={onCancel} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  note: {
    width: VIDEO_NOTE_SIZE,
    height: VIDEO_NOTE_SIZE,
    marginBottom: 4,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: VIDEO_NOTE_SIZE / 2,
    backgroundColor: '#000000',
  },
});
