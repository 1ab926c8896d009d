import { Text } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

/** Stands where a list of the panel has nothing to show. */
export function PanelNote({ text, onPress }: { text: string; onPress?(): void }) {
  const styles = useStyles();
  return (
    <Text style={styles.text} onPress={onPress} accessibilityRole={onPress && 'button'}>
      {text}
    </Text>
  );
}

const useStyles = makeStyles((colors) => ({
  text: { padding: 20, color: colors.textSecondary, fontSize: 13, textAlign: 'center' },
}));
