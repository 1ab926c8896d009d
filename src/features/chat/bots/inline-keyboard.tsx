import Feather from '@expo/vector-icons/Feather';
import { useState } from 'react';
import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import { flatButtonIndex, type InlineButton } from '@/model/contents/bot-markup';
import type { GlyphName } from '@/ui/glyphs';
import { pressFade } from '@/ui/press-fill';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

export const INLINE_BUTTON_HEIGHT = 40;
export const INLINE_BUTTON_GAP = 4;

const KIND_ICONS: Record<InlineButton['kind'], GlyphName | null> = {
  web_app: 'grid',
  feed_share: 'share-2',
  chat_share: 'share-2',
  url: 'arrow-up-right',
  callback: null,
};

interface BotInlineKeyboardProps {
  rows: InlineButton[][];
  maxWidth: number;
  disabled: boolean;
  /** `index` counts across all rows. The button appears busy until the promise settles. */
  onPress(button: InlineButton, index: number): Promise<void>;
}

/** The buttons below a bot's message. Handles one tap at a time. */
export function BotInlineKeyboard({ rows, maxWidth, disabled, onPress }: BotInlineKeyboardProps) {
  const styles = useStyles();
  const [runningIndex, setRunningIndex] = useState<number | null>(null);
  const press = (button: InlineButton, index: number) => {
    if (runningIndex !== null) return;
    setRunningIndex(index);
    const finish = () => setRunningIndex(null);
    onPress(button, index).then(finish, finish);
  };
  return (
    <View style={[styles.keyboard, { width: maxWidth }]} pointerEvents={disabled ? 'none' : 'auto'}>
      {rows.map((row, rowIndex) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: buttons have no ids
        <View key={rowIndex} style={styles.row}>
          {row.map((button, columnIndex) => {
            const index = flatButtonIndex(rows, rowIndex, columnIndex);
            return (
              <Button
                key={index}
                button={button}
                isRunning={runningIndex === index}
                onPress={() => press(button, index)}
              />
            );
          })}
        </View>
      ))}
    </View>
  );
}

interface ButtonProps {
  button: InlineButton;
  isRunning: boolean;
  onPress(): void;
}

function Button({ button: { kind, text }, isRunning, onPress }: ButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const icon = KIND_ICONS[kind];
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={text}
      aria-busy={isRunning}
      style={pressFade(styles.button)}
      onPress={onPress}
    >
      {isRunning ? (
        <ActivityIndicator size="small" color={colors.accent} />
      ) : (
        <>
          <Text style={styles.label} numberOfLines={1}>
            {text}
          </Text>
          {icon ? <Feather name={icon} size={10} color={colors.textSecondary} style={styles.icon} /> : null}
        </>
      )}
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  keyboard: { maxWidth: '100%', gap: INLINE_BUTTON_GAP, marginTop: INLINE_BUTTON_GAP },
  row: { flexDirection: 'row', gap: INLINE_BUTTON_GAP },
  button: {
    flex: 1,
    minWidth: 0,
    minHeight: INLINE_BUTTON_HEIGHT,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: 10,
    backgroundColor: colors.bubbleOther,
  },
  label: { maxWidth: '100%', color: colors.bubbleOtherText, fontSize: 14, fontWeight: '600' },
  icon: { position: 'absolute', top: 4, right: 5 },
}));
