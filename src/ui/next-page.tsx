import { ActivityIndicator } from 'react-native';
import { useTheme } from './theme/use-theme';

/**
 * Below a list that fetches its next page when its end is reached. It keeps its room: after each change of the height the
 * end would count as reached anew, and a list without a line would ask without rest.
 */
export function NextPage({ isLoading }: { isLoading: boolean }) {
  const { colors } = useTheme();
  return <ActivityIndicator animating={isLoading} color={colors.accent} />;
}
