import { Text, View } from 'react-native';
import type { NotBuilt } from '@/core/not-built';
import { makeStyles } from './theme/make-styles';

/** Stands where a screen will be, so that its address already leads somewhere. The compiler asks for its area. */
export function UnbuiltScreen({ title }: { area: NotBuilt; title: string }) {
  const styles = useStyles();
  return (
    <View style={styles.screen}>
      <Text style={styles.title} accessibilityRole="header">
        {title}
      </Text>
      <Text style={styles.text}>Этот раздел ещё не готов</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 8,
    padding: 24,
    backgroundColor: colors.background,
  },
  title: { color: colors.text, fontSize: 20, fontWeight: '600', textAlign: 'center' },
  text: { color: colors.textSecondary, fontSize: 15, textAlign: 'center' },
}));
