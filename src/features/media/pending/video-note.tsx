import Feather from '@expo/vector-icons/Feather';
import { StyleSheet, View } from 'react-native';
import { CircularProgress } from '../circular-progress';
import { VIDEO_NOTE_SIZE } from '../media-sizes';
import { CANCEL_LABEL, type PreviewProps } from './preview-props';

export function PendingVideoNote({ upload, onCancel }: PreviewProps) {
  return (
    <View style={styles.note}>
      {upload.isStopped ? (
        <Feather name="arrow-up" size={22} color="#FFFFFF" />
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
    borderRadius: VIDEO_NOTE_SIZE / 2,
    backgroundColor: '#000000',
  },
});
