import { type StyleProp, Text, type TextStyle } from 'react-native';
import { makeStyles } from './theme/make-styles';

interface ErrorLineProps {
  /** Nothing is rendered without a text. */
  text: string | null | undefined | false;
  /** Directly below the field or card that it refers to. */
  isBelowField?: boolean;
  style?: StyleProp<TextStyle>;
}

/** An error message. Screen readers announce it as soon as it appears. */
export function ErrorLine({ text, isBelowField, style }: ErrorLineProps) {
  const styles = useStyles();
  if (!text) return null;
  return (
    <Text style={[styles.text, isBelowField && styles.belowField, style]} accessibilityRole="alert">
      {text}
    </Text>
  );
}

const useStyles = makeStyles((colors) => ({
  text: { color: colors.danger, fontSize: 14, lineHeight: 20 },
  belowField: { marginTop: 6, marginLeft: 4, fontSize: 13, lineHeight: 18 },
}));
