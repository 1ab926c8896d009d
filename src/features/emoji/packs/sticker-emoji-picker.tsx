import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { pressFill } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { MORE_EMOJIS, QUICK_EMOJIS } from './sticker-emojis';

interface StickerEmojiPickerProps {
  selected: string[];
  onToggle(emoji: string): void;
}

/** A row of common emoji, and a grid of more on request. */
export function StickerEmojiPicker({ selected, onToggle }: StickerEmojiPickerProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [isOpen, setOpen] = useState(false);
  const renderButtons = (emojis: string[]) =>
    emojis.map((emoji) => (
      <View key={emoji} style={styles.cell}>
        <Pressable
          style={pressFill([styles.button, selected.includes(emoji) && styles.selected], colors.fillSubtle)}
          onPress={() => onToggle(emoji)}
          accessibilityRole="button"
          aria-pressed={selected.includes(emoji)}
          accessibilityLabel={emoji}
        >
          <Text style={styles.emoji}>{emoji}</Text>
        </Pressable>
      </View>
    ));
  return (
    <View style={styles.grid}>
      {renderButtons(QUICK_EMOJIS)}
      <View style={styles.cell}>
        <Pressable
          style={pressFill(styles.button, colors.fillSubtle)}
          onPress={() => setOpen(!isOpen)}
          accessibilityRole="button"
          accessibilityLabel="Ещё эмодзи"
          aria-expanded={isOpen}
        >
          <Feather name={isOpen ? 'chevron-up' : 'chevron-down'} size={22} color={colors.textSecondary} />
        </Pressable>
      </View>
      {isOpen ? renderButtons(MORE_EMOJIS) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  grid: { flexDirection: 'row', flexWrap: 'wrap' },
  cell: { width: '12.5%', alignItems: 'center', paddingVertical: 2 },
  button: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center', borderRadius: 20 },
  selected: { backgroundColor: colors.fillSubtle },
  emoji: { fontSize: 26, lineHeight: 34 },
}));
