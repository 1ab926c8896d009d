import { ActivityIndicator, Pressable, Text, View } from 'react-native';
import type { MiniAppBottomButton } from '@/model/types/bots';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { isButtonColumn } from './sheet-geometry';

interface BottomButtonsProps {
  main: MiniAppBottomButton;
  secondary: MiniAppBottomButton;
  onMain(): void;
  onSecondary(): void;
}

/** Buttons that the page requests and the client renders. */
export function BottomButtons({ main, secondary, onMain, onSecondary }: BottomButtonsProps) {
  const styles = useStyles();
  const isMainFirst = secondary.position === 'right' || secondary.position === 'bottom';
  const buttons = [
    <BottomButton key="secondary" button={secondary} onPress={onSecondary} />,
    <BottomButton key="main" primary button={main} onPress={onMain} />,
  ];
  return (
    <View style={[styles.buttons, !isButtonColumn({ secondaryButton: secondary }) && styles.row]}>
      {isMainFirst ? buttons.reverse() : buttons}
    </View>
  );
}

interface BottomButtonProps {
  button: MiniAppBottomButton;
  primary?: boolean;
  onPress(): void;
}

function BottomButton({ button, primary = false, onPress }: BottomButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { isVisible, isActive, isProgressVisible, text } = button;
  if (!isVisible) return null;
  const fill = button.color ?? (primary ? colors.accent : colors.surfaceElevated);
  const textColor = button.textColor ?? (primary ? colors.onAccent : colors.accent);
  return (
    <Pressable
      style={({ pressed }) => [
        styles.button,
        { backgroundColor: fill, opacity: isActive ? (pressed ? 0.8 : 1) : 0.5 },
      ]}
      disabled={!isActive || isProgressVisible}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={text}
      aria-busy={isProgressVisible}
    >
      {isProgressVisible ? (
        <ActivityIndicator color={textColor} />
      ) : (
        <Text style={[styles.text, { color: textColor }]} numberOfLines={1}>
          {text}
        </Text>
      )}
    </Pressable>
  );
}

const useStyles = makeStyles(() => ({
  buttons: { gap: 8, paddingTop: 10, paddingHorizontal: 12 },
  row: { flexDirection: 'row' },
  button: {
    // Two buttons share a row equally.
    flexShrink: 1,
    width: '100%',
    height: 48,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 12,
    borderRadius: 12,
  },
  text: { fontSize: 16, lineHeight: 21, fontWeight: '600' },
}));
