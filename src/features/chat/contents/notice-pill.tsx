import { Text, View } from 'react-native';
import { ErrorLine } from '@/ui/error-line';
import { makeStyles } from '@/ui/theme/make-styles';

interface NoticePillProps {
  text: string;
  isFailure?: boolean;
}

/** A line between the messages, or instead of them. Has its own background: wallpapers vary in colour. */
export function NoticePill({ text, isFailure = false }: NoticePillProps) {
  const styles = useStyles();
  return (
    <View style={styles.pill}>
      {isFailure ? <ErrorLine text={text} style={styles.text} /> : <Text style={styles.text}>{text}</Text>}
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  pill: {
    alignSelf: 'center',
    maxWidth: '92%',
    marginVertical: 6,
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderRadius: 14,
    backgroundColor: colors.chatChrome,
  },
  text: { color: colors.text, fontSize: 13, textAlign: 'center' },
}));
