import { StyleSheet, Text, View } from 'react-native';
import { makeStyles } from '@/ui/theme/make-styles';

/** Displayed over the chat while a file is dragged above it. */
export function DropHint() {
  const styles = useStyles();
  return (
    <View style={styles.layer}>
      <Text style={styles.text}>Отпустите, чтобы отправить файл</Text>
    </View>
  );
}

const useStyles = makeStyles((colors) => ({
  layer: {
    ...StyleSheet.absoluteFill,
    zIndex: 50,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 24,
    borderWidth: 3,
    borderStyle: 'dashed',
    borderColor: colors.accent,
    backgroundColor: 'rgba(0,0,0,0.45)',
    pointerEvents: 'none',
  },
  // May overlap the text of a message.
  text: {
    paddingHorizontal: 20,
    paddingVertical: 14,
    overflow: 'hidden',
    borderRadius: 16,
    backgroundColor: 'rgba(0,0,0,0.45)',
    color: '#FFFFFF',
    fontSize: 16,
    fontWeight: '600',
    textAlign: 'center',
  },
}));
