import Feather from '@expo/vector-icons/Feather';
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';

/** Covers an image that is being sent. */
export function DimmedOverlay({ text, children }: { text?: string | null; children: ReactNode }) {
  return (
    <View style={styles.overlay}>
      {children}
      {text ? (
        <Text style={styles.text} numberOfLines={1}>
          {text}
        </Text>
      ) : null}
    </View>
  );
}

export function StoppedUploadOverlay({ iconSize, text }: { iconSize: number; text?: string }) {
  return (
    <DimmedOverlay text={text}>
      <Feather name="arrow-up" size={iconSize} color="#FFFFFF" />
    </DimmedOverlay>
  );
}

const styles = StyleSheet.create({
  overlay: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    padding: 6,
    backgroundColor: 'rgba(0,0,0,0.35)',
  },
  text: { color: '#FFFFFF', fontSize: 12 },
});
