import Feather from '@expo/vector-icons/Feather';
import { type ComponentRef, type ReactNode, type Ref, useRef, useState } from 'react';
import { Platform, TextInput, View } from 'react-native';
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
  /** Before the field. */
  leading?: ReactNode;
  /** Within the field, in place of the magnifier. */
  icon?: ReactNode;
  /** Within the field, after the text: a way to clear it, or a sign that something is going on. */
  trailing?: ReactNode;
  /** Stands out from a ground in the background's colour. */
  raised?: boolean;
  /** "none" keeps the keyboard of the device away: the screen has keys of its own. */
  inputMode?: 'none';
  onFocus?: () => void;
  onBlur?: () => void;
  /** By Enter, or its like on a phone. */
  onSubmit?: () => void;
}

/** For the list below the field: dragging it sends the keyboard away. Browsers would do so at each scroll. */
export const SEARCHED_LIST = {
  keyboardShouldPersistTaps: 'handled',
  keyboardDismissMode: Platform.OS === 'web' ? 'none' : 'on-drag',
} as const;

/** The pill above a list in which one looks for something. */
export function ListSearchField(props: ListSearchFieldProps) {
  const {
    ref,
    value,
    onChangeText,
    placeholder,
    leading,
    icon,
    trailing,
    raised,
    inputMode,
    onFocus,
    onBlur,
    onSubmit,
  } = props;
  const styles = useStyles();
  const { colors } = useTheme();
  const [compact] = useState(isMouseDevice);
  return (
    <View style={[styles.row, compact && styles.compactRow]}>
      {leading}
      <View style={[styles.pill, compact && styles.compactPill, raised && styles.raisedPill]}>
        {icon ?? <Feather name="search" size={16} color={colors.textSecondary} />}
        <TextInput
          ref={ref}
          style={[styles.input, compact && styles.compactInput]}
          value={value}
          onChangeText={onChangeText}
          placeholder={placeholder}
          placeholderTextColor={colors.textSecondary}
          accessibilityLabel={placeholder}
          autoCapitalize="none"
          autoCorrect={false}
          inputMode={inputMode}
          returnKeyType="search"
          onFocus={onFocus}
          onBlur={onBlur}
          onSubmitEditing={onSubmit}
        />
        {trailing}
      </View>
    </View>
  );
}

export function ClearSearchButton({ onPress, label = 'Очистить' }: { onPress(): void; label?: string }) {
  const { colors } = useTheme();
  return (
    <IconButton icon="x" size={18} color={colors.textSecondary} room={10} onPress={onPress} label={label} />
  );
}

/** Gives the field the focus once it stands where it can be seen. */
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
}));
