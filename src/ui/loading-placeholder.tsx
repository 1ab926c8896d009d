import { ActivityIndicator, type StyleProp, View, type ViewStyle } from 'react-native';
import { Button } from './button';
import { ErrorLine } from './error-line';
import { makeStyles } from './theme/make-styles';
import { useTheme } from './theme/use-theme';
import type { LoadErrorProps } from './use-page-query';

interface Styled {
  style?: StyleProp<ViewStyle>;
}

/** Replaces a page, or a part of it, that is still loading. With a `failure`, it offers another attempt. */
export function LoadingPlaceholder({ style, ...error }: Styled & (LoadErrorProps | { failure?: undefined })) {
  const { colors } = useTheme();
  if (error.failure) return <LoadError {...error} style={style} />;
  return <ActivityIndicator color={colors.accent} accessibilityLabel="Загрузка" style={style} />;
}

/** For pages that already show their frame or earlier content. Renders nothing unless loading has failed. */
export function LoadError({ failure, onRetry, style }: Styled & LoadErrorProps) {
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
