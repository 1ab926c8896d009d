import { type StyleProp, Text, type TextStyle } from 'react-native';
import { makeStyles } from './theme/make-styles';

interface ErrorLineProps {
  /** Without one nothing is drawn. */
  text: string | null | undefined | false;
  /** Right below the field or the card that is meant. */
  ofField?: boolean;
  style?: StyleProp<TextStyle>;
}

/** What went wrong. Screen readers tell it as soon as it stands there. */
export function ErrorLine({ text, ofField, style }: ErrorLineProps) {
  const styles = useStyles();
  if (!text) return null;
  return (
    <Text style={[styles.text, ofField && styles.ofField, style]} accessibilityRole="alert">
      {text}
    </Text>
  );
}

const useStyles = makeStyles((colors) => ({
  text: { color: colors.danger, fontSize: 14, lineHeight: 20 },
  ofField: { marginTop: 6, marginLeft: 4, fontSize: 13, lineHeight: 18 },
}));
