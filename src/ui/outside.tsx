import { Pressable, type StyleProp, StyleSheet, type ViewStyle } from 'react-native';

interface OutsideProps {
  label?: string;
  /** Without it, it lies below the whole window. */
  style?: StyleProp<ViewStyle>;
  onPress(): void;
}

/** All that a window leaves free: a press there closes it. Keyboards have Escape for that. */
export const Outside = ({ label = 'Закрыть', style = styles.outside, onPress }: OutsideProps) => (
  <Pressable
    style={style}
    tabIndex={-1}
    accessibilityRole="button"
    accessibilityLabel={label}
    onPress={onPress}
  />
);

const styles = StyleSheet.create({
  outside: { ...StyleSheet.absoluteFill, width: '100%', height: '100%', cursor: 'auto' }, // some browsers fit buttons to their content
});
