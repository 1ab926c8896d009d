import { ActivityIndicator } from 'react-native';
import { useTheme } from './theme/use-theme';

/**
 * Displayed below a list that loads its next page when its end is reached. Always keeps its height: otherwise
 * the end would count as reached again after each change, and an offline list would send requests endlessly.
 */
export function NextPageSpinner({ isLoading }: { isLoading: boolean }) {
  const { colors } = useTheme();
  return <ActivityIndicator animating={isLoading} color={colors.accent} />;
}
