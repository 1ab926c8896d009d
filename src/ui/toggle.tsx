import { Switch, type SwitchProps } from 'react-native';
import { useTheme } from './theme/use-theme';

type ToggleProps = Pick<SwitchProps, 'accessibilityLabel' | 'disabled' | 'value' | 'onValueChange'>;

/** A switch in the theme's colours. */
export function Toggle(props: ToggleProps) {
  const { colors } = useTheme();
  // Browsers have a separate colour for the thumb of a switch that is on.
  const browserThumb = { activeThumbColor: '#FFFFFF' };
  return (
    <Switch
      {...props}
      {...browserThumb}
      thumbColor="#FFFFFF"
      trackColor={{ true: colors.accent, false: colors.textSecondary }}
    />
  );
}
