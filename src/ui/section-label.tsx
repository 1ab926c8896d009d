import { Text } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

/** The label above a card. */
export function SectionLabel({ accent, children }: { accent?: boolean; children: string }) {
  const styles = useStyles();
  return (
    <Text style={[styles.label, accent && styles.accent]} accessibilityRole="header">
      {children}
    </Text>
  );
}

const useStyles = makeStyles((colors) => ({
  label: {
    marginBottom: 8,
    marginLeft: 4,
    color: colors.textSecondary,
    fontSize: 13,
    fontWeight: '600',
    textTransform: 'uppercase',
  },
  accent: { color: colors.accent },
}));
