import Feather from '@expo/vector-icons/Feather';
import { StyleSheet, Text, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CircularProgress } from '../circular-progress';
import { songTitleOf } from '../playback/tracks';
import { CANCEL_LABEL, type PreviewProps } from './preview-props';
import { rowStyles, useRowTextStyles } from './row-styles';
import { formatAudioUploadStatus } from './upload-status';

export function PendingMusic(props: PreviewProps) {
  const styles = useStyles();
  const texts = useRowTextStyles();
  const { colors } = useTheme();
  const { attachment, upload, last, onCancel } = props;
  return (
    <View style={[rowStyles.row, upload.isStopped ? rowStyles.besideTrash : last && rowStyles.last]}>
      <View style={styles.cover}>
        <Feather name="music" size={24} color={colors.bubbleOwnAccent} style={styles.faint} />
        <View style={styles.overCover}>
          <View style={styles.darkCircle}>
            {upload.isStopped ? (
              <Feather name="arrow-up" size={20} color="#FFFFFF" />
            ) : (
              <CircularProgress
                progress={upload.progress}
                trackColor="rgba(255,255,255,0.35)"
                label={CANCEL_LABEL}
                onPress={onCancel}
              />
            )}
          </View>
        </View>
      </View>
      <View style={rowStyles.texts}>
        <Text style={texts.name} numberOfLines={1}>
          {songTitleOf(attachment)}
        </Text>
        <Text style={texts.subtitle} numberOfLines={1}>
          {formatAudioUploadStatus(props)}
        </Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  cover: {
    width: 56,
    height: 56,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 14,
    backgroundColor: colors.bubbleOwnFill,
  },
  faint: { opacity: 0.4 },
  overCover: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  darkCircle: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 20,
    backgroundColor: 'rgba(0,0,0,0.45)',
  },
}));
