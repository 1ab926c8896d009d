import Feather from '@expo/vector-icons/Feather';
import { Image } from 'expo-image';
import { Text, View } from 'react-native';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import { IconButton } from '@/ui/icon-button';
import { PillTabsScroller } from '@/ui/pill-tabs-scroller';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { useChatState, useChatView } from '../chat-view';
import { getStagedFiles, unstageFile } from '../sends/staging';

export function StagedFiles() {
  const styles = useStyles();
  const staged = useChatState(getStagedFiles);
  if (staged.length === 0) return null;
  return (
    <PillTabsScroller keyboardShouldPersistTaps="always" contentContainerStyle={styles.row}>
      {staged.map((file) => (
        <Chip key={file.uri} file={file} />
      ))}
    </PillTabsScroller>
  );
}

function Chip({ file }: { file: StagedAttachment }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const view = useChatView();
  const { kind, uri, name } = file;
  return (
    <View style={styles.chip}>
      {kind === 'image' ? (
        <Image source={uri} style={styles.image} contentFit="cover" accessibilityLabel={name} />
      ) : (
        <View style={styles.file}>
          <Feather name={kind === 'audio' ? 'headphones' : 'file'} size={20} color={colors.accent} />
          <Text style={styles.name} numberOfLines={1}>
            {name}
          </Text>
        </View>
      )}
      <IconButton
        icon="x"
        size={12}
        color="#FFFFFF"
        keepsFocus
        hitSlop={8}
        label={`Убрать ${name}`}
        style={styles.remove}
        onPress={() => unstageFile(view, file)}
      />
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', gap: 8, paddingHorizontal: 10, paddingTop: 10 },
  chip: { width: 96, height: 64, borderRadius: 12, backgroundColor: colors.fillSubtle },
  image: { width: '100%', height: '100%', borderRadius: 12 },
  file: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 4, paddingHorizontal: 6 },
  name: { color: colors.text, fontSize: 12, textAlign: 'center' },
  remove: {
    position: 'absolute',
    top: -6,
    right: -6,
    width: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
    backgroundColor: 'rgba(0,0,0,0.6)',
  },
}));
