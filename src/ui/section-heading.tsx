import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

/** The heading of a card or list, with its actions at the right end. */
export function SectionHeading({ text, children }: { text: string; children?: ReactNode }) {
  const styles = useStyles();
  return (
    <View style={styles.row}>
      <Text style={styles.text} accessibilityRole="header">
        {text}
      </Text>
      {children}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  row: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    paddingHorizontal: 16,
    paddingTop: 18,
    paddingBottom: 8,
  },
  text: { color: colors.textSecondary, fontSize: 14, lineHeight: 20, fontWeight: '600' },
}));
