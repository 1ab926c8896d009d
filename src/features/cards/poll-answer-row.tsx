import Feather from '@expo/vector-icons/Feather';
import { Image } from 'expo-image';
import { Pressable, View } from 'react-native';
import { pickImages } from '@/platform/pickers';
import { isDrawable } from '@/platform/pickers-types';
import { appAlert } from '@/store/alert-store';
import { CardTextInput } from '@/ui/cards';
import { hitArea } from '@/ui/hit-area';
import { IconButton } from '@/ui/icon-button';
import { pressFade } from '@/ui/press-fill';
import { ReorderableRow } from '@/ui/reorderable-row';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import type { PollAnswer } from './poll-draft';

const ROW_HEIGHT = 56;
const MAX_ANSWER_LENGTH = 100;

interface PollAnswerRowProps {
  answer: PollAnswer;
  index: number;
  count: number;
  /** Just added: takes the focus. */
  isNew: boolean;
  onMove(from: number, to: number): void;
  onChange(changes: Partial<PollAnswer>): void;
  /** Absent while the poll has the minimum number of answers. */
  onRemove?(): void;
}

/** Answer row of the poll editor. */
export function PollAnswerRow(props: PollAnswerRowProps) {
  const { answer, index, count, isNew, onMove, onChange, onRemove } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const position = index + 1;
  const pickImage = async () => {
    try {
      const [image] = await pickImages(1);
      if (!image) return;
      if (!isDrawable(image)) return appAlert('Не удалось загрузить изображение');
      const { uri, mime, name, width, height } = image;
      const file = { uri, mime: mime || 'image/jpeg', name: name || 'poll-option.jpg', width, height };
      onChange({ image: { ...file, kind: 'image' } });
    } catch {
      appAlert('Не удалось выбрать фото');
    }
  };
  return (
    <ReorderableRow
      index={index}
      count={count}
      rowHeight={ROW_HEIGHT}
      style={styles.row}
      onMove={onMove}
      onDragEnd={() => {}}
    >
      <View style={styles.content}>
        <View style={styles.text}>
          <CardTextInput
            autoFocus={isNew}
            placeholder="Ответ"
            accessibilityLabel={`Ответ ${position}`}
            maxLength={MAX_ANSWER_LENGTH}
            value={answer.text}
            onChangeText={(text) => onChange({ text })}
          />
        </View>
        {answer.image ? (
          <Thumbnail
            uri={answer.image.uri}
            label={`Убрать фото ответа ${position}`}
            onPress={() => onChange({ image: null })}
          />
        ) : (
          <IconButton
            icon="image"
            color={colors.textSecondary}
            hitSlop={8}
            label={`Фото к ответу ${position}`}
            onPress={() => void pickImage()}
          />
        )}
        {onRemove ? (
          <IconButton
            icon="x"
            color={colors.textSecondary}
            hitSlop={8}
            label={`Удалить ответ ${position}`}
            onPress={onRemove}
          />
        ) : null}
      </View>
    </ReorderableRow>
  );
}

interface ThumbnailProps {
  uri: string;
  label: string;
  onPress(): void;
}

/** Tapping it removes the image. */
function Thumbnail({ uri, label, onPress }: ThumbnailProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      {...hitArea(8)}
      style={pressFade(null)}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={label}
    >
      <Image source={uri} style={styles.thumbnail} contentFit="cover" accessible={false} />
      <View style={styles.cross}>
        <Feather name="x" size={10} color={colors.onAccent} />
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { height: ROW_HEIGHT, backgroundColor: colors.surfaceElevated },
  content: { flexDirection: 'row', alignItems: 'center', gap: 16, paddingRight: 16 },
  text: { flex: 1, minWidth: 0, marginLeft: -16 },
  thumbnail: { width: 34, height: 34, borderRadius: 8 },
  cross: {
    position: 'absolute',
    top: -5,
    right: -5,
    width: 16,
    height: 16,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 8,
    backgroundColor: colors.accent,
  },
}));
