import { Pressable, ScrollView, Text } from 'react-native';
import { keepFocusOnPress } from '@/ui/keep-focus';
import { makeStyles } from '@/ui/theme/make-styles';

interface EmojiSuggestionBarProps {
  emojis: string[];
  onChoose(emoji: string): void;
}

export function EmojiSuggestionBar({ emojis, onChoose }: EmojiSuggestionBarProps) {
  const styles = useStyles();
  return (
    <ScrollView
      {...keepFocusOnPress}
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="always"
      style={styles.bar}
      contentContainerStyle={styles.emojis}
    >
      {emojis.map((emoji) => (
        <Pressable
          key={emoji}
          accessibilityRole="button"
          accessibilityLabel={`Отправить ${emoji}`}
          style={({ pressed }) => [styles.button, pressed && styles.pressed]}
          onPress={() => onChoose(emoji)}
        >
          <Text style={styles.emoji} allowFontScaling={false}>
            {emoji}
          </Text>
        </Pressable>
      ))}
    </ScrollView>
  );
}

const useStyles = makeStyles((colors) => ({
  bar: {
    flexGrow: 0,
    alignSelf: 'flex-start',
    maxWidth: '78%',
    height: 52,
    borderRadius: 26,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  emojis: { alignItems: 'center', paddingHorizontal: 8 },
  button: { width: 42, height: 42, alignItems: 'center', justifyContent: 'center', borderRadius: 21 },
  pressed: { backgroundColor: colors.fillSubtle },
  emoji: { fontSize: 26, lineHeight: 34 },
}));
