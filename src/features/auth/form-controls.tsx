import Feather from '@expo/vector-icons/Feather';
import { type ComponentProps, type ComponentRef, type ReactNode, type Ref, useState } from 'react';
import { ActivityIndicator, Pressable, Text, TextInput, type TextInputProps, View } from 'react-native';
import { ErrorLine } from '@/ui/error-line';
import { hitArea } from '@/ui/hit-area';
import { IconButton } from '@/ui/icon-button';
import { hasLongPlaceholder } from '@/ui/long-placeholder';
import { nextFieldProps } from '@/ui/next-field-props';
import { keepNumberCaret } from '@/ui/number-caret';
import { makeStyles } from '@/ui/theme/make-styles';
import { useTheme } from '@/ui/theme/use-theme';
import { BrandLockup } from './brand-lockup';

type IconName = ComponentProps<typeof Feather>['name'];

export function AuthScreenHeader({ title, subtitle }: { title: string; subtitle: string }) {
  const styles = useStyles();
  return (
    <View style={styles.header}>
      <BrandLockup />
      <Text style={styles.title} accessibilityRole="header">
        {title}
      </Text>
      <Text style={styles.subtitle}>{subtitle}</Text>
    </View>
  );
}

export function AuthErrorBanner({ message }: { message: string | null }) {
  const styles = useStyles();
  if (!message) return null;
  return (
    <View style={styles.banner} accessibilityRole="alert">
      <Text style={styles.bannerText}>{message}</Text>
    </View>
  );
}

export function AuthFieldCard({ children }: { children: ReactNode }) {
  const styles = useStyles();
  return <View style={styles.card}>{children}</View>;
}

interface AuthTextFieldProps extends TextInputProps {
  icon: IconName;
  /** Masks the text and adds a button to reveal it. */
  secureToggle?: boolean;
  rightAccessory?: ReactNode;
  error?: string | null;
  divider?: boolean;
  ref?: Ref<ComponentRef<typeof TextInput>>;
}

export function AuthTextField({
  icon,
  secureToggle,
  rightAccessory,
  error,
  divider,
  onFocus,
  onBlur,
  ...input
}: AuthTextFieldProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [focused, setFocused] = useState(false);
  const [hidden, setHidden] = useState(true);
  const isLongHint = hasLongPlaceholder(input);
  const underlineColor = error ? colors.danger : focused ? colors.accent : 'transparent';

  return (
    <View>
      <View style={[styles.fieldRow, input.multiline && styles.tallRow]}>
        <Feather name={icon} size={18} color={colors.textSecondary} />
        <TextInput
          accessibilityLabel={input.placeholder}
          placeholderTextColor={colors.textSecondary}
          {...(input.multiline || input.onSubmitEditing ? null : nextFieldProps)}
          {...input}
          onChangeText={(text) => {
            keepNumberCaret(input.keyboardType);
            input.onChangeText?.(text);
          }}
          secureTextEntry={secureToggle ? hidden : input.secureTextEntry}
          style={[
            styles.input,
            isLongHint && styles.longHint,
            input.multiline && styles.tallInput,
            { borderBottomColor: underlineColor },
            input.style,
          ]}
          onFocus={(event) => {
            setFocused(true);
            onFocus?.(event);
          }}
          onBlur={(event) => {
            setFocused(false);
            onBlur?.(event);
          }}
        />
        {secureToggle ? (
          <IconButton
            icon={hidden ? 'eye-off' : 'eye'}
            size={18}
            color={colors.textSecondary}
            hitSlop={10}
            label={hidden ? 'Показать пароль' : 'Скрыть пароль'}
            onPress={() => setHidden(!hidden)}
          />
        ) : (
          rightAccessory
        )}
      </View>
      <ErrorLine text={error} style={styles.fieldError} />
      {divider ? <View style={styles.divider} /> : null}
    </View>
  );
}

interface AuthButtonProps {
  label: string;
  busy?: boolean;
  disabled?: boolean;
  onPress(): void;
}

/** Primary button of the signed-out screens. */
export function AuthButton({ label, busy, disabled, onPress }: AuthButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      aria-busy={busy}
      disabled={busy || disabled}
      style={({ pressed }) => [styles.button, (disabled || pressed) && styles.buttonDim]}
      onPress={onPress}
    >
      {busy ? <ActivityIndicator color={colors.onAccent} /> : <Text style={styles.buttonText}>{label}</Text>}
    </Pressable>
  );
}

export function AuthLink({ label, onPress }: { label: string; onPress(): void }) {
  const styles = useStyles();
  return (
    <Pressable accessibilityRole="link" {...hitArea(8)} onPress={onPress}>
      <Text style={styles.link}>{label}</Text>
    </Pressable>
  );
}

const useStyles = makeStyles((colors) => ({
  header: { alignItems: 'center', marginBottom: 24 },
  title: { marginTop: 24, color: colors.text, fontSize: 22, fontWeight: '700', textAlign: 'center' },
  subtitle: { marginTop: 8, color: colors.textSecondary, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  banner: {
    marginBottom: 16,
    padding: 12,
    borderRadius: 12,
    borderWidth: 1,
    borderColor: colors.danger,
    backgroundColor: 'rgba(240, 82, 82, 0.12)',
  },
  bannerText: { color: colors.danger, fontSize: 13, lineHeight: 18, textAlign: 'center' },
  card: {
    overflow: 'hidden',
    borderRadius: 14,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceElevated,
  },
  fieldRow: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 8,
  },
  tallRow: { alignItems: 'flex-start', paddingTop: 16 },
  input: {
    flex: 1,
    minWidth: 0,
    paddingHorizontal: 0,
    paddingVertical: 8,
    borderBottomWidth: 1.5,
    color: colors.text,
    fontSize: 16,
    outlineWidth: 0, // the underline indicates focus
  },
  tallInput: { paddingTop: 0 }, // starts beside the icon
  longHint: { paddingVertical: 9, fontSize: 14 }, // keeps the field height when the user starts typing
  fieldError: { paddingHorizontal: 16, paddingBottom: 8, fontSize: 12, lineHeight: 16 },
  divider: { height: 1, marginLeft: 16, backgroundColor: colors.border },
  button: {
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: 50,
    borderRadius: 14,
    backgroundColor: colors.accent,
  },
  buttonDim: { opacity: 0.6 },
  buttonText: { color: colors.onAccent, fontSize: 16, fontWeight: '600' },
  link: { color: colors.accent, fontSize: 15, fontWeight: '600', textAlign: 'center' },
}));
