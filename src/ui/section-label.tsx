import { Text } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

/** Above the card it names. */
export function SectionLabel({ children }: { children: string }) {
  return <Text style={useStyles().label}>{children}</Text>;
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
}));
