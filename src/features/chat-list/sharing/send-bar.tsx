import type { ReactNode } from 'react';
import { TextInput, View } from 'react-native';
import { KeyboardStickyView } from 'react-native-keyboard-controller';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useAutoGrowInput } from '@/ui/auto-grow-input';
import { IconButton } from '@/ui/icon-button';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

const MAX_LINES = 5;

interface SendBarProps {
  text: string;
  onChangeText(text: string): void;
  placeholder: string;
  busy: boolean;
  disabled: boolean;
  onSend(): void;
  /** Rendered above the field. */
  children?: ReactNode;
}

/** Sits between the chat list and the keyboard. */
export function SendBar(props: SendBarProps) {
  const { text, onChangeText, placeholder, busy, disabled, onSend, children } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const { ref, style, onContentSizeChange } = useAutoGrowInput(text, 2, MAX_LINES);
  return (
    <KeyboardStickyView offset={{ opened: bottom }}>
      <View style={[styles.bar, { paddingBottom: bottom + 8 }]}>
        {children}
        <View style={styles.row}>
          <TextInput
            ref={ref}
            style={[styles.input, style]}
            value={text}
            onChangeText={onChangeText}
            onContentSizeChange={onContentSizeChange}
            placeholder={placeholder}
            placeholderTextColor={colors.textSecondary}
            accessibilityLabel={placeholder}
            editable={!busy}
            multiline
          />
          <IconButton
            busy={busy}
            icon="send"
            color={colors.onAccent}
            label="Отправить"
            disabled={disabled}
            backgroundSize={44}
            backgroundColor={colors.accent}
            onPress={onSend}
          />
        </View>
      </View>
    </KeyboardStickyView>
  );
}

const useStyles = makeStyles((colors) => ({
  bar: {
    paddingHorizontal: 12,
    paddingTop: 8,
    borderTopWidth: 1,
    borderTopColor: colors.border,
    backgroundColor: colors.surface,
  },
  row: { flexDirection: 'row', alignItems: 'flex-end', gap: 8 },
  input: {
    flex: 1,
    minWidth: 0,
    paddingHorizontal: 14,
    paddingVertical: 11,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 22,
    color: colors.text,
    backgroundColor: colors.searchField,
    fontSize: 15,
    lineHeight: 20,
    outlineWidth: 0,
  },
}));
