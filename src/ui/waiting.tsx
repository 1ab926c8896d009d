import { ActivityIndicator, type StyleProp, View, type ViewStyle } from 'react-native';
import { Button } from './button';
import { ErrorLine } from './error-line';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';

interface WaitingProps {
  /** Why it will not come. */
  failure?: string | null;
  onRetry?(): void;
  style?: StyleProp<ViewStyle>;
}

/** In place of a page, or of a part of it, that is still being fetched. */
export function Waiting({ failure, onRetry, style }: WaitingProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  if (!failure)
    return <ActivityIndicator color={colors.accent} accessibilityLabel="Загрузка" style={style} />;
  return (
    <View style={[styles.failure, style]}>
      <ErrorLine text={failure} style={styles.text} />
      {onRetry ? <Button label="Повторить" style={styles.button} onPress={onRetry} /> : null}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  failure: { alignItems: 'center', gap: 12 },
  text: { fontSize: 15, lineHeight: 21, textAlign: 'center' },
  button: { paddingHorizontal: 32 },
}));
