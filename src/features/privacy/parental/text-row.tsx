import { Text, View } from 'react-native';
import { SkeletonBar } from '@/ui/skeleton-bar';
import { useParentalStyles } from './parental-styles';

/** In a card that has no rows. Without a text it still waits for them. */
export function TextRow({ children }: { children?: string }) {
  const styles = useParentalStyles();
  return (
    <View style={styles.row}>
      {children ? <Text style={styles.rowText}>{children}</Text> : <SkeletonBar width={160} />}
    </View>
  );
}
