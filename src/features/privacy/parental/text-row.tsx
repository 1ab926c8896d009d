import { Text, View } from 'react-native';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { useParentalStyles } from './parental-styles';

/** Text for a card without rows, or a skeleton while the rows are loading. */
export function TextRow({ children }: { children?: string }) {
  const styles = useParentalStyles();
  return (
    <View style={styles.row}>
      {children ? <Text style={styles.rowText}>{children}</Text> : <SkeletonBar width={160} />}
    </View>
  );
}
