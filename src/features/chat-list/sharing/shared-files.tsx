import Feather from '@expo/vector-icons/Feather';
import { Image } from 'expo-image';
import { Text, View } from 'react-native';
import { getAttachmentKind } from '@/features/media/picking/staged-files';
import { pluralizeFiles } from '@/model/contents/attachments';
import type { SharedMediaItem } from '@/platform/share-intent-types';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

const TITLES = {
  image: 'Отправить фотографию',
  video: 'Отправить видео',
  audio: 'Отправить аудио',
  file: 'Отправить файл',
};

/** Preview of the files to send, above the caption field. */
export function SharedFiles({ items }: { items: readonly SharedMediaItem[] }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [first] = items;
  if (!first) return null;
  const kind = getAttachmentKind(first.mimeType, first.name);
  const count = items.length;
  return (
    <View style={styles.row}>
      <View style={styles.square}>
        {kind === 'image' || kind === 'video' ? (
          <Image source={first.uri} style={styles.image} contentFit="cover" />
        ) : (
          <Feather name={kind === 'audio' ? 'music' : 'file-text'} size={20} color={colors.accent} />
        )}
      </View>
      <View style={styles.texts}>
        <Text style={styles.title}>
          {count === 1 ? TITLES[kind] : `Отправить ${count} ${pluralizeFiles(count)}`}
        </Text>
        <Text style={styles.names} numberOfLines={1}>
          {items.map(({ name }) => name).join(', ')}
        </Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 10, paddingBottom: 8 },
  square: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
    borderRadius: 8,
    backgroundColor: colors.fillSubtle,
  },
  image: { width: 40, height: 40 },
  texts: { flex: 1, minWidth: 0 },
  title: { color: colors.text, fontSize: 14, lineHeight: 19, fontWeight: '600' },
  names: { color: colors.textSecondary, fontSize: 13, lineHeight: 18 },
}));
