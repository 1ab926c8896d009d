import { Platform, Pressable, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

/** Some browsers shrink a button to its content. On phones, this would ignore the container's padding. */
const FULL_SIZE: ViewStyle | null = Platform.OS === 'web' ? { width: '100%', height: '100%' } : null;
export const BACKDROP_STYLE: ViewStyle = { ...StyleSheet.absoluteFill, ...FULL_SIZE, cursor: 'auto' };

interface BackdropProps {
  label?: string;
  /** By default, it fills the whole window, below the content. */
  style?: StyleProp<ViewStyle>;
  onPress(): void;
}

/** The free area around a window: a tap there closes the window. Keyboard users have Escape for that. */
export const Backdrop = ({ label = 'Закрыть', style = BACKDROP_STYLE, onPress }: BackdropProps) => (
  <Pressable
    style={style}
    tabIndex={-1}
    accessibilityRole="button"
    accessibilityLabel={label}
    onPress={onPress}
  />
);
