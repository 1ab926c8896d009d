import { type StyleProp, Text, type ViewStyle } from 'react-native';
import { LoadingPlaceholder } from './loading-placeholder';
import { type QueryStatus, SEARCH_FAILED } from './query-status';
import { makeStyles } from './theme/make-styles';

interface ListNoticeProps {
  /** Status of the list's content. */
  status?: QueryStatus | 'idle';
  failure?: string;
  /** For a list that the user has opened, not for search results. */
  onRetry?(): void;
  /** Displayed once the list is known to be empty. */
  children?: string;
  style?: StyleProp<ViewStyle>;
}

/** Displayed in place of an empty list. */
export function ListNotice({ status, failure = SEARCH_FAILED, onRetry, children, style }: ListNoticeProps) {
  const styles = useStyles();
  const containerStyle = [styles.container, style];
  if (status === 'loading') return <LoadingPlaceholder style={containerStyle} />;
  const hasFailed = status === 'error';
  if (hasFailed && onRetry)
    return <LoadingPlaceholder failure={failure} onRetry={onRetry} style={containerStyle} />;
  return (
    <Text style={[styles.text, containerStyle]} accessibilityRole={hasFailed ? 'alert' : undefined}>
      {hasFailed ? failure : children}
    </Text>
  );
}

const useStyles = makeStyles((colors) => ({
  container: { paddingHorizontal: 32, paddingVertical: 48 },
  text: { color: colors.textSecondary, fontSize: 15, lineHeight: 22, textAlign: 'center' },
}));
