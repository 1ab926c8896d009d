import { Pressable, Text } from 'react-native';
import { pressFade } from '@/ui/press-fill';
import { useParentalStyles } from './parental-styles';

interface SmallButtonProps {
  label: string;
  danger?: boolean;
  disabled?: boolean;
  onPress(): void;
}

export function SmallButton({ label, danger, disabled, onPress }: SmallButtonProps) {
  const styles = useParentalStyles();
  return (
    <Pressable
      accessibilityRole="button"
      disabled={disabled}
      style={pressFade([styles.smallButton, disabled && styles.disabled])}
      onPress={onPress}
    >
      <Text style={[styles.smallButtonText, danger && styles.smallButtonDanger]}>{label}</Text>
    </Pressable>
  );
}
