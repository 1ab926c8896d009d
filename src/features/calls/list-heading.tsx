import { Text } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

/** Above a part of a list. */
export function ListHeading({ children }: { children: string }) {
  return (
    <Text style={useStyles().heading} accessibilityRole="header">
      {children}
    </Text>
  );
}

const useStyles = makeStyles((colors) => ({
  heading: {
    paddingHorizontal: 16,
    paddingTop: 14,
    paddingBottom: 6,
    color: colors.textSecondary,
    fontSize: 13,
    lineHeight: 18,
    fontWeight: '600',
  },
}));
