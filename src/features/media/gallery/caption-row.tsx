import Feather from '@expo/vector-icons/Feather';
import { Pressable, Text, TextInput, View } from 'react-native';
import { useAutoGrowInput } from '@/ui/auto-grow-input';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

const MAX_LINES = 4;

interface CaptionRowProps {
  caption: string;
  onChange(caption: string): void;
  /** Number of photos sent with the caption. */
  count: number;
  onSend(): void;
}

export function CaptionRow({ caption, onChange, count, onSend }: CaptionRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { ref, style, onContentSizeChange } = useAutoGrowInput(caption, 1, MAX_LINES);
  return (
    <View style={styles.row}>
      <View style={styles.field}>
        <TextInput
          ref={ref}
          style={[styles.input, style]}
          value={caption}
          onChangeText={onChange}
          onContentSizeChange={onContentSizeChange}
          placeholder="Добавить подпись..."
          placeholderTextColor={colors.textSecondary}
          accessibilityLabel="Подпись"
          multiline
        />
      </View>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel="Отправить"
        style={pressFade(styles.send)}
        onPress={onSend}
      >
        <Feather name="send" size={20} color={colors.onAccent} />
        <View style={styles.badge}>
          <Text style={styles.count}>{count}</Text>
        </View>
      </Pressable>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 10, paddingHorizontal: 12, paddingVertical: 8 },
  field: {
    flex: 1,
    paddingHorizontal: 16,
    paddingVertical: 6,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 23,
    backgroundColor: colors.surfaceElevated,
  },
  input: {
    paddingHorizontal: 0,
    paddingVertical: 5,
    color: colors.text,
    fontSize: 15,
    lineHeight: 22,
    outlineWidth: 0,
  },
  send: {
    width: 46,
    height: 46,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 23,
    backgroundColor: colors.accent,
  },
  badge: {
    position: 'absolute',
    top: -4,
    right: -4,
    minWidth: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 4,
    borderWidth: 2,
    borderColor: colors.surface,
    borderRadius: 10,
    backgroundColor: colors.accent,
  },
  count: { color: colors.onAccent, fontSize: 11, lineHeight: 14, fontWeight: '700' },
}));
