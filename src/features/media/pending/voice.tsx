import Feather from '@expo/vector-icons/Feather';
import { Text, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { Waveform } from '../audio/waveform';
import { CircularProgress } from '../circular-progress';
import { CANCEL_LABEL, type PreviewProps } from './preview-props';
import { rowStyles, useRowTextStyles } from './row-styles';
import { formatAudioUploadStatus } from './upload-status';

export function PendingVoice(props: PreviewProps) {
  const styles = useStyles();
  const texts = useRowTextStyles();
  const { colors } = useTheme();
  const { attachment, upload, last, onCancel } = props;
  return (
    <View style={[rowStyles.row, upload.isStopped ? rowStyles.besideTrash : last && rowStyles.last]}>
      <View style={styles.button}>
        {upload.isStopped ? (
          <Feather name="arrow-up" size={20} color={colors.bubbleOwnAccent} />
        ) : (
          <CircularProgress
            progress={upload.progress}
            color={colors.bubbleOwnAccent}
            trackColor={colors.bubbleOwnTrack}
            label={CANCEL_LABEL}
            onPress={onCancel}
          />
        )}
      </View>
      <View style={rowStyles.texts}>
        <Waveform
          values={attachment.waveform ?? []}
          playedFraction={0}
          color={colors.bubbleOwnAccent}
          unplayedColor={colors.bubbleOwnTrack}
        />
        <Text style={texts.subtitle} numberOfLines={1}>
          {formatAudioUploadStatus(props)}
        </Text>
      </View>
      {upload.isStopped ? null : (
        <View style={styles.transcription}>
          <Text style={styles.transcriptionText}>→T</Text>
        </View>
      )}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  button: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center' },
  transcription: {
    width: 34,
    height: 24,
    alignSelf: 'flex-start',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 8,
    backgroundColor: colors.bubbleOwnFill,
    opacity: 0.5,
  },
  transcriptionText: { color: colors.bubbleOwnAccent, fontSize: 12, fontWeight: '700' },
}));
