import { Children, type ReactNode, useState } from 'react';
import { StyleSheet, TextInput, type TextInputProps, View } from 'react-native';
import { useAutoGrowInput } from './auto-grow-input';
import { IconButton } from './icon-button';
import { hasLongPlaceholder } from './long-placeholder';
import { keepNumberCaret } from './number-caret';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

export interface CardProps {
  /** Pass null for a row that is not displayed, not a component that renders nothing. */
  children: ReactNode;
  /** Each child is a row, separated from the next one by a line. */
  divided?: boolean;
  invalid?: boolean;
  /** The content was verified, such as a phone number. */
  confirmed?: boolean;
}

/** A rounded box around the rows of a form or a settings page. */
export function Card({ children, divided, invalid, confirmed }: CardProps) {
  const styles = useStyles();
  return (
    <View style={[styles.card, invalid && styles.invalid, confirmed && styles.confirmed]}>
      {divided
        ? Children.toArray(children).flatMap((row, index) =>
            // biome-ignore lint/suspicious/noArrayIndexKey: a divider is only defined by its position
            index > 0 ? [<CardDivider key={index} />, row] : [row],
          )
        : children}
    </View>
  );
}

export function CardDivider() {
  return <View style={useStyles().divider} />;
}

export interface CardTextInputProps
  extends Pick<
    TextInputProps,
    | 'keyboardType'
    | 'autoCapitalize'
    | 'autoCorrect'
    | 'autoFocus'
    | 'maxLength'
    | 'placeholder'
    | 'accessibilityLabel'
    | 'onSubmitEditing'
  > {
  value: string;
  onChangeText: (text: string) => void;
  /** The field grows with its text, starting at `minLines`. */
  multiline?: boolean;
  minLines?: number;
  /** A password: hidden until the eye is tapped. */
  secureTextEntry?: boolean;
  onBlur?: () => void;
}

/** A text field that is a row of a card. */
export function CardTextInput(props: CardTextInputProps) {
  const { value, multiline, minLines = 3, secureTextEntry, onBlur, accessibilityLabel, ...field } = props;
  const styles = useStyles();
  const { colors, scheme } = useTheme();
  const [focused, setFocused] = useState(false);
  const [isRevealed, setRevealed] = useState(false);
  const grow = useAutoGrowInput(value, minLines);

  return (
    <View style={styles.inputRow}>
      <TextInput
        {...field}
        {...(multiline ? { ref: grow.ref, onContentSizeChange: grow.onContentSizeChange } : null)}
        onChangeText={(text) => {
          keepNumberCaret(field.keyboardType);
          field.onChangeText(text);
        }}
        value={value}
        multiline={multiline}
        secureTextEntry={secureTextEntry && !isRevealed}
        accessibilityLabel={accessibilityLabel ?? field.placeholder}
        placeholderTextColor={colors.textSecondary}
        selectionColor={colors.accent}
        keyboardAppearance={scheme}
        onFocus={() => setFocused(true)}
        onBlur={() => {
          setFocused(false);
          onBlur?.();
        }}
        style={[
          styles.input,
          hasLongPlaceholder(props) && styles.longPlaceholder,
          multiline && grow.style,
          focused && styles.inputFocused,
        ]}
      />
      {secureTextEntry ? (
        <IconButton
          icon={isRevealed ? 'eye-off' : 'eye'}
          size={18}
          color={colors.textSecondary}
          style={styles.eye}
          hitSlop={10}
          onPress={() => setRevealed(!isRevealed)}
          label={isRevealed ? 'Скрыть пароль' : 'Показать пароль'}
        />
      ) : null}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  card: {
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 14,
    backgroundColor: colors.surfaceElevated,
  },
  invalid: { borderColor: colors.danger },
  confirmed: { borderColor: colors.online },
  divider: { height: StyleSheet.hairlineWidth, marginLeft: 16, backgroundColor: colors.border },
  inputRow: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: 16, paddingVertical: 12 },
  input: {
    flex: 1,
    minWidth: 0,
    margin: 0,
    paddingHorizontal: 0,
    paddingVertical: 2,
    color: colors.text,
    fontSize: 16,
    lineHeight: 22,
    borderBottomWidth: 1.5,
    borderBottomColor: 'transparent',
    outlineWidth: 0, // the underline shows the focus
  },
  longPlaceholder: { fontSize: 14 },
  inputFocused: { borderBottomColor: colors.accent },
  eye: { marginLeft: 8, borderRadius: 4 },
}));
