import { Text, View } from 'react-native';
import { badgeCount } from '@/messaging/chat-texts';
import { makeStyles } from './theme/make-styles';

interface CountBadgeProps {
  count: number;
  /** Less prominent, for a chat that is muted or in a folder. */
  quiet?: boolean;
}

export function CountBadge({ count, quiet }: CountBadgeProps) {
  const styles = useStyles();
  return (
    <View
      style={[styles.badge, quiet && styles.quiet]}
      accessible
      accessibilityLabel={`Непрочитанных: ${count}`}
    >
      <Text style={styles.text}>{badgeCount(count)}</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  badge: {
    minWidth: 20,
    height: 20,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 6,
    borderRadius: 10,
    backgroundColor: colors.accent,
  },
  quiet: { backgroundColor: colors.textSecondary },
  text: { color: colors.onAccent, fontSize: 12, lineHeight: 16, fontWeight: '700' },
}));
