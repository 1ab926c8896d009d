import { type StyleProp, Text, type ViewStyle } from 'react-native';
import { type AnswerStatus, SEARCH_FAILED } from './answer-status';
import { makeStyles } from './theme/make-styles';
import { Waiting } from './waiting';

interface ListNoticeProps {
  /** Of what would fill the list. */
  status?: AnswerStatus | 'idle';
  failure?: string;
  /** Where the user has come for the list, not for a search in it. */
  onRetry?(): void;
  /** Said once it is known that there is nothing. */
  children?: string;
  style?: StyleProp<ViewStyle>;
}

/** Where a list would stand if there were anything in it. */
export function ListNotice({ status, failure = SEARCH_FAILED, onRetry, children, style }: ListNoticeProps) {
  const styles = useStyles();
  const place = [styles.place, style];
  if (status === 'loading') return <Waiting style={place} />;
  const hasFailed = status === 'error';
  if (hasFailed && onRetry) return <Waiting failure={failure} onRetry={onRetry} style={place} />;
  return (
    <Text style={[styles.text, place]} accessibilityRole={hasFailed ? 'alert' : undefined}>
      {hasFailed ? failure : children}
    </Text>
  );
}

const useStyles = makeStyles((colors) => ({
  place: { paddingHorizontal: 32, paddingVertical: 48 },
  text: { color: colors.textSecondary, fontSize: 15, lineHeight: 22, textAlign: 'center' },
}));
