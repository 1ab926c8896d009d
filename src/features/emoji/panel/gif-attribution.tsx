import { Image } from 'expo-image';
import { Pressable, StyleSheet, Text } from 'react-native';
import { openUrl } from '@/platform/links';
import { settings } from '@/settings';

/** Offset above the panel's tabs, for when they would cover the attribution. */
const TABS_CLEARANCE = 52;
const TABS_AND_PILL_WIDTH = 500;
const PILL_HEIGHT = 24;
/** How far the attribution extends into the system area at the bottom. */
const SYSTEM_AREA_OVERLAP = 10;

interface GifAttributionProps {
  bottomInset: number;
  /** Width of the panel. */
  width: number;
}

/** Attribution that the GIF service requires. */
export function GifAttribution({ bottomInset, width }: GifAttributionProps) {
  const loweredBottom = bottomInset - SYSTEM_AREA_OVERLAP;
  const fitsAtBottom = width > TABS_AND_PILL_WIDTH || loweredBottom >= PILL_HEIGHT;
  const bottom = fitsAtBottom ? Math.max(4, loweredBottom) : bottomInset + TABS_CLEARANCE;
  return (
    <Pressable
      accessibilityRole="link"
      style={[styles.pill, { bottom }]}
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
