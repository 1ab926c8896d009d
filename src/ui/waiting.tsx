import { ActivityIndicator, type StyleProp, View, type ViewStyle } from 'react-native';
import { Button } from './button';
import { ErrorLine } from './error-line';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';
import type { Missing } from './use-contents';

interface Styled {
  style?: StyleProp<ViewStyle>;
}

/** In place of a page, or of a part of it, that is still being fetched. Who names a failure offers another try. */
export function Waiting({ style, ...missing }: Styled & (Missing | { failure?: undefined })) {
  const { colors } = useTheme();
  if (missing.failure) return <NotLoaded {...missing} style={style} />;
  return <ActivityIndicator color={colors.accent} accessibilityLabel="Загрузка" style={style} />;
}

/** Above a page that shows its frame, or what it knew before, without the contents. Nothing while nothing has failed. */
export function NotLoaded({ failure, onRetry, style }: Styled & Missing) {
  const styles = useStyles();
  if (!failure) return null;
  return (
    <View style={[styles.failure, style]}>
      <ErrorLine text={failure} style={styles.text} />
      <Button label="Повторить" style={styles.button} onPress={onRetry} />
    </View>
  );
}

const useStyles = makeStyles(() => ({
  failure: { alignItems: 'center', gap: 12 },
  text: { fontSize: 15, lineHeight: 21, textAlign: 'center' },
  button: { alignSelf: 'center', paddingHorizontal: 32 },
}));
