import Feather from '@expo/vector-icons/Feather';
import { type ComponentRef, type ReactNode, type Ref, useImperativeHandle, useRef, useState } from 'react';
import { Platform, type StyleProp, TextInput, View, type ViewStyle } from 'react-native';
import { IconButton } from './icon-button';
import { isMouseDevice } from './pointer';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

type TextField = ComponentRef<typeof TextInput>;

interface ListSearchFieldProps {
  ref?: Ref<TextField>;
  value: string;
  onChangeText(text: string): void;
  placeholder: string;
  /** Displayed before the field. */
  leading?: ReactNode;
  /** Inside the field, instead of the magnifier. */
  icon?: ReactNode;
  /** Inside the field, after the text. */
  trailing?: ReactNode;
  /** While there is a text, a button that clears it replaces `trailing`. */
  onClear?: () => void;
  /** Stands out from a surface in the background colour. */
  raised?: boolean;
  /** For a small card, which positions it with `style`. */
  small?: boolean;
  style?: StyleProp<ViewStyle>;
  /** Read by screen readers instead of the placeholder. */
  label?: string;
  /** "none" keeps the device's keyboard closed: the screen has its own keys. */
  inputMode?: 'none';
  onFocus?: () => void;
  onBlur?: () => void;
  /** Called on Enter, or its equivalent on a phone. */
  onSubmit?: () => void;
}

/**
 * Props of the list below the field. Dragging it hides the keyboard, except in browsers, where any scrolling
 * would.
 */
export const SEARCHABLE_LIST_PROPS = {
  keyboardShouldPersistTaps: 'handled',
  keyboardDismissMode: Platform.OS === 'web' ? 'none' : 'on-drag',
} as const;

export function ListSearchField(props: ListSearchFieldProps) {
  const {
    ref,
    value,
    onChangeText,
    placeholder,
    leading,
    icon,
    trailing,
    onClear,
    raised,
    small,
    style,
    label = placeholder,
    inputMode,
    onFocus,
    onBlur,
    onSubmit,
  } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const field = useRef<TextField>(null);
  useImperativeHandle(ref, () => field.current!);
  const [hasMouse] = useState(isMouseDevice);
  const isCompact = hasMouse && !small;
  const clear = () => {
    onClear?.();
    if (hasMouse) field.current?.focus(); // the button disappears with the text
  };
  return (
    <View style={[small ? styles.smallRow : styles.row, isCompact && styles.compactRow, style]}>
      {leading}
      <View
        style={[
          styles.pill,
          isCompact && styles.compactPill,
          small && styles.smallPill,
          raised && styles.raisedPill,
        ]}
      >
        {icon ?? <Feather name="search" size={small ? 15 : 16} color={colors.textSecondary} />}
        <TextInput
          ref={field}
          style={[styles.input, isCompact && styles.compactInput, small && styles.smallInput]}
          value={value}
          onChangeText={onChangeText}
          placeholder={placeholder}
          placeholderTextColor={colors.textSecondary}
          accessibilityLabel={label}
          autoCapitalize="none"
          autoCorrect={false}
          inputMode={inputMode}
          returnKeyType="search"
          onFocus={onFocus}
          onBlur={onBlur}
          onSubmitEditing={onSubmit}
        />
        {value && onClear ? <ClearSearchButton onPress={clear} /> : trailing}
      </View>
    </View>
  );
}

export function ClearSearchButton({ onPress, label = 'Очистить' }: { onPress(): void; label?: string }) {
  const { colors } = useTheme();
  return (
    <IconButton
      icon="x"
      size={18}
      color={colors.textSecondary}
      hitSlop={10}
      onPress={onPress}
      label={label}
    />
  );
}

/** Returns a function that focuses the field once it is visible. */
export function useSearchFieldFocus() {
  const ref = useRef<TextField>(null);
  const focusSoon = () => requestAnimationFrame(() => ref.current?.focus());
  return { ref, focusSoon };
}

const useStyles = makeStyles((colors) => ({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 12,
    paddingTop: 10,
    paddingBottom: 2,
  },
  compactRow: { paddingTop: 6 },
  smallRow: { flexDirection: 'row', marginHorizontal: 16 },
  pill: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: 22,
    backgroundColor: colors.searchField,
  },
  compactPill: { borderRadius: 18 },
  smallPill: { paddingHorizontal: 12, borderWidth: 0 },
  raisedPill: { backgroundColor: colors.surfaceElevated },
  input: {
    flex: 1,
    minWidth: 0,
    paddingVertical: 12,
    color: colors.text,
    fontSize: 15,
    outlineWidth: 0,
  },
  compactInput: { paddingVertical: 5, fontSize: 14 },
  smallInput: { paddingVertical: 8, fontSize: 14 },
}));
