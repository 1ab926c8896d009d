import { Platform, TextInput, type TextInputProps } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';

/**
 * Browsers offer to save the content of password fields, so on the web a plain field masks its characters.
 */
const MASKED =
  Platform.OS === 'web' ? { style: { WebkitTextSecurity: 'disc' } as object } : { secureTextEntry: true };

/** Input for a secret that no password manager should save. */
export function SecretInput(props: TextInputProps) {
  const styles = useStyles();
  const { colors, scheme } = useTheme();
  return (
    <TextInput
      accessibilityLabel={props.placeholder}
      placeholderTextColor={colors.textSecondary}
      selectionColor={colors.accent}
      keyboardAppearance={scheme}
      {...props}
      secureTextEntry={MASKED.secureTextEntry}
      autoCapitalize="none"
      autoCorrect={false}
      autoComplete="off"
      importantForAutofill="no"
      spellCheck={false}
      maxLength={128}
      style={[styles.input, MASKED.style]}
    />
  );
}

const useStyles = makeStyles((colors) => ({
  input: {
    minHeight: 48,
    paddingHorizontal: 14,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.background,
    color: colors.text,
    fontSize: 16,
  },
}));
