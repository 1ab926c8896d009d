import { Image } from 'expo-image';
import { Pressable, StyleSheet, Text } from 'react-native';
import { openUrl } from '@/platform/links';
import { settings } from '@/settings';

/** The GIF service wants to be named beside its pictures. */
export function GifAttribution({ bottomInset }: { bottomInset: number }) {
  return (
    <Pressable
      accessibilityRole="link"
      style={[styles.pill, { bottom: Math.max(4, bottomInset - 10) }]}
      onPress={() => void openUrl(settings.gifAttributionUrl)}
    >
      <Image
        source={require('../../../../assets/panel/gifs-logo.png')}
        style={styles.logo}
        accessible={false}
      />
      <Text style={styles.text}>Работает на Gifs</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  pill: {
    position: 'absolute',
    right: 12,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    paddingVertical: 3,
    paddingHorizontal: 7,
    borderRadius: 10,
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
  logo: { width: 14, height: 14, borderRadius: 3 },
  text: { color: '#fff', fontSize: 10, fontWeight: '600' },
});
