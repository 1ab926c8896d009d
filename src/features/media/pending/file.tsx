import Feather from '@expo/vector-icons/Feather';
import { Text, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { CircularProgress } from '../circular-progress';
import { getDocumentHeight } from '../media-sizes';
import { CANCEL_LABEL, type PreviewProps } from './preview-props';
import { rowStyles, useRowTextStyles } from './row-styles';
import { formatStoppedUpload } from './upload-status';

export function PendingFile({ attachment, upload, last, onCancel }: PreviewProps) {
  const styles = useStyles();
  const texts = useRowTextStyles();
  const { colors } = useTheme();
  return (
    <View
      style={[
        rowStyles.row,
        { minHeight: getDocumentHeight(attachment) },
        last && rowStyles.last,
        upload.isStopped && rowStyles.besideTrash,
      ]}
    >
      <View style={styles.iconBox}>
        {upload.isStopped ? (
          <Feather name="arrow-up" size={24} color={colors.bubbleOwnAccent} />
        ) : (
          <CircularProgress
            progress={upload.progress}
            size={52}
            color={colors.bubbleOwnAccent}
            trackColor={colors.bubbleOwnTrack}
            label={CANCEL_LABEL}
            onPress={onCancel}
          />
        )}
      </View>
      <View style={rowStyles.texts}>
        <Text style={texts.name} numberOfLines={2}>
          {attachment.name}
        </Text>
        <Text style={texts.subtitle} numberOfLines={2}>
          {formatStoppedUpload(upload) ?? upload.sizeText ?? 'Загрузка…'}
        </Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  iconBox: {
    width: 64,
    height: 64,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: colors.bubbleOwnFill,
  },
}));
