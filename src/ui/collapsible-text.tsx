import { useState } from 'react';
import { LayoutAnimation, Pressable, Text, View } from 'react-native';
import { makeStyles } from './theme/make-styles';
import { useTruncatedText } from './truncated-text';

const LINES = 3;

/** Displays only the start of a long text until it is expanded. Use another key for another text. */
export function CollapsibleText({ text }: { text: string }) {
  const styles = useStyles();
  const [isOpen, setOpen] = useState(false);
  const { truncated, renderHiddenCopy } = useTruncatedText(text, LINES);
  if (truncated === null) {
    return (
      <View style={styles.box}>
        {renderHiddenCopy(styles.text)}
        <Text style={styles.text}>{text}</Text>
      </View>
    );
  }
  const toggle = () => {
    LayoutAnimation.configureNext(LayoutAnimation.Presets.easeInEaseOut);
    setOpen(!isOpen);
  };
  return (
    <View style={styles.box}>
      {renderHiddenCopy(styles.text)}
      <Pressable onPress={toggle} accessibilityRole="button" aria-expanded={isOpen}>
        <Text style={styles.text}>{isOpen ? text : `${truncated}…`}</Text>
        <Text style={styles.toggle}>{isOpen ? 'свернуть' : 'ещё'}</Text>
      </Pressable>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  box: { alignSelf: 'stretch', marginTop: 8 },
  text: { color: colors.textSecondary, fontSize: 14, lineHeight: 20 },
  toggle: { alignSelf: 'flex-end', color: colors.accent, fontSize: 14, lineHeight: 20 },
}));
