import { Pressable, StyleSheet, Text, View } from 'react-native';
import { pressFade } from '@/ui/press-fill';

interface MediaErrorProps {
  /** What went wrong. */
  text: string;
  onDownload?(): void;
}

/** Replaces an image or video that was deleted, or that only another app may be able to display. */
export function MediaError({ text, onDownload }: MediaErrorProps) {
  return (
    <View style={styles.container}>
      <Text style={styles.text}>{text}</Text>
      {onDownload ? (
        <Pressable style={pressFade(styles.button)} accessibilityRole="button" onPress={onDownload}>
          <Text style={styles.label}>Скачать</Text>
        </Pressable>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  container: { maxWidth: 280, alignItems: 'center', gap: 16, padding: 16 },
  text: { color: '#FFFFFF', fontSize: 15, lineHeight: 20, textAlign: 'center' },
  button: {
    height: 44,
    justifyContent: 'center',
    paddingHorizontal: 20,
    borderRadius: 22,
    backgroundColor: 'rgba(255,255,255,0.14)',
  },
  label: { color: '#FFFFFF', fontSize: 15, fontWeight: '600' },
});
