import { Platform, Pressable, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

/** Some browsers fit a button to its content. Phones would leave out the padding of what is around it. */
const WHOLE: ViewStyle | null = Platform.OS === 'web' ? { width: '100%', height: '100%' } : null;
export const OUTSIDE: ViewStyle = { ...StyleSheet.absoluteFill, ...WHOLE, cursor: 'auto' };

interface OutsideProps {
  label?: string;
  /** Without it, it lies below the whole window. */
  style?: StyleProp<ViewStyle>;
  onPress(): void;
}

/** All that a window leaves free: a press there closes it. Keyboards have Escape for that. */
export const Outside = ({ label = 'Закрыть', style = OUTSIDE, onPress }: OutsideProps) => (
  <Pressable
    style={style}
    tabIndex={-1}
    accessibilityRole="button"
    accessibilityLabel={label}
    onPress={onPress}
  />
);
