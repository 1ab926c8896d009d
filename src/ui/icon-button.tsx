import type { ReactElement } from 'react';
import {
  ActivityIndicator,
  type GestureResponderEvent,
  type Insets,
  Pressable,
  type StyleProp,
  type ViewStyle,
} from 'react-native';
import { Glyph, type Icon } from './glyph';
import { hitArea } from './hit-area';
import { keepFocusOnPress } from './keep-focus';
import { pressFade } from './press-fill';
import { useTheme } from './theme/use-theme';

export interface IconButtonProps {
  /** An element sets its own size and colour. */
  icon: Icon | ReactElement;
  /** Read by screen readers. */
  label: string;
  onPress: ((event: GestureResponderEvent) => void) | undefined;
  onLongPress?(event: GestureResponderEvent): void;
  /** Size of the icon. */
  size?: number;
  color?: string;
  /** Diameter of the round background. Without it, the icon has none. */
  backgroundSize?: number;
  backgroundColor?: string;
  /** How far the touch area extends beyond the button. */
  hitSlop?: number | Insets;
  /** For a toggle. */
  isOn?: boolean;
  busy?: boolean;
  disabled?: boolean;
  /** Leaves the focus in the text field beside it. */
  keepsFocus?: boolean;
  /** For its position, not its look. */
  style?: StyleProp<ViewStyle>;
}

export function IconButton(props: IconButtonProps) {
  const {
    icon,
    label,
    onPress,
    onLongPress,
    size = 20,
    backgroundSize,
    backgroundColor,
    hitSlop,
    isOn,
  } = props;
  const { busy, disabled, keepsFocus, style } = props;
  const { colors } = useTheme();
  const color = props.color ?? colors.text;
  const shape: ViewStyle | null = backgroundSize
    ? {
        width: backgroundSize,
        height: backgroundSize,
        borderRadius: backgroundSize / 2,
        alignItems: 'center',
        justifyContent: 'center',
      }
    : null;
  return (
    <Pressable
      {...(hitSlop !== undefined && hitArea(hitSlop))}
      {...(keepsFocus && keepFocusOnPress)}
      style={pressFade([shape, { backgroundColor }, disabled && !busy && { opacity: 0.4 }, style])}
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-pressed={isOn}
      aria-busy={busy}
      disabled={disabled || busy}
      onPress={onPress}
      onLongPress={onLongPress}
    >
      {busy ? (
        <ActivityIndicator size="small" color={color} />
      ) : typeof icon === 'object' ? (
        icon
      ) : (
        <Glyph icon={icon} size={size} color={color} />
      )}
    </Pressable>
  );
}
