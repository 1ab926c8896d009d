import { Text } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

/** Placeholder for an empty list in the panel. */
export function PanelPlaceholder({ text, onPress }: { text: string; onPress?(): void }) {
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
